import type { GenInputs } from '../../../shared/chat/generation'
import type { BuiltinTemplate } from '../../../shared/media/builtin-templates'
import { placeholderPattern } from '../../../shared/media/template-body'

export type Places = Required<Record<keyof GenInputs, number>>

/** Where a service takes a list, and doesn't say how long a one. */
export const roomInLists: Places = { images: 4, videos: 3, audios: 3 }

/** How many pictures, videos and sounds have a place in a template's requests. */
export function placesIn({ url, body = '', framed = body, referring = framed }: BuiltinTemplate): Places {
  const count = (kind: keyof Places, text: string) => {
    const names = [...`${text} ${url}`.matchAll(placeholderPattern)].flatMap(([, name = '']) =>
      name.startsWith(kind.slice(0, -1)) ? name : [],
    )
    return Math.max(0, ...names.map(name => (name === kind ? roomInLists[kind] : Number(/\d+$/.exec(name) ?? 1))))
  }
  return {
    images: Math.max(count('images', framed), count('images', referring)),
    videos: count('videos', referring),
    audios: count('audios', referring),
  }
}
