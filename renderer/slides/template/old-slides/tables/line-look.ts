import { commonest } from '../../../../../shared/basics/commonest'
import type { Box } from '../../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../../shared/slides/template-designs'
import { liesInside } from '../../../layouts/pieces/geometry'
import type { ExampleSlide } from '../example-slide'
import type { SlideLook } from '../slide-look'
import type { SlideWord } from '../slide-word'

/** What the line under their titles looks like on most slides that have one `at` this place, in EMU. `k`: our points in one of these. */
export function lineLook(at: Box, slides: ExampleSlide[], k: number): PlaceLook | undefined {
  const place = { x: k * at.x, y: k * at.y, w: k * at.w, h: k * at.h }
  const looks = slides.flatMap(({ pieces }) =>
    pieces.flatMap(({ words: [word, ...more], look, whole }): PlaceLook[] => {
      const isThere = !!whole && liesInside(whole.box, place, 5) && liesInside(place, whole.box, 5)
      if (!word || word.ph || more.length > 0 || !isThere) return []
      return [looseLook('Message', word, look, place)]
    }),
  )
  return commonest(looks, styleOf)[0]
}

/** What words look like that stand in a box of their own, with that. */
export function looseLook(name: string, word: SlideWord, look: SlideLook | undefined, outer: Box): PlaceLook {
  const { size, color, bold, italic, face = {}, align } = word.box
  const caps = word.box.caps ?? (isInCapitals(word.text) || undefined)
  const letters = { size: size ?? word.size, color, bold, italic, caps, letter: word.letter, face, align }
  return {
    kind: 'text',
    name,
    mark: {},
    isLoose: true,
    box: word.box,
    outer,
    levels: [{ ...letters, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 }],
    plate: look?.els[0] && { ...look.els[0], tpl: undefined, name: `${name} Box` },
    sample: '',
  }
}

const isInCapitals = (text: string) => /\p{Lu}{2}/u.test(text) && !/\p{Ll}/u.test(text)

const styleOf = ({ levels, plate }: PlaceLook) =>
  JSON.stringify([levels, plate && { ...plate, x: 0, y: 0, w: 0, h: 0 }])
