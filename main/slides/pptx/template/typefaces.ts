import {
  allInside,
  attributeOf,
  childOf,
  elementsOf,
  parseXml,
  textInside,
  type XmlElement,
} from '../../../../shared/office/xml'
import type { TemplateDesign, TemplateParts } from '../../../../shared/slides/template'

/** Each as "<East Asian face> / <Latin face>", or what there is of that. */
export function typefacesIn({ theme, master, layouts, slides }: TemplateDesign & Pick<TemplateParts, 'slides'>): {
  head: string
  body: string
} {
  const runs = slides.flatMap(({ xml }) => allInside(parseXml(xml), 'a:r'))
  const words = [master, ...layouts, ...slides].flatMap(({ xml }) => xml.match(/(?<=<a:t>)[^<]+/g) ?? []).join(' ')
  const script = scriptOf(words)
  const [own] = allInside(parseXml(theme), 'a:themeElements')
  const written = { latin: mostWritten(runs, 'a:latin'), ea: script && mostWritten(runs, 'a:ea') }
  const inTheme = (role: string) => {
    const font = childOf(own, 'a:fontScheme', role)
    const ofScript = elementsOf(font).find(({ attributes }) => attributeOf(attributes, 'script') === script)
    const ea = script && (written.ea || faceOf(childOf(font, 'a:ea')) || faceOf(ofScript))
    return [...new Set([ea, written.latin || faceOf(childOf(font, 'a:latin'))])].filter(Boolean).join(' / ')
  }
  return { head: inTheme('a:majorFont'), body: inTheme('a:minorFont') }
}

const faceOf = (face: XmlElement | undefined) => face && attributeOf(face.attributes, 'typeface')

/** As themes name it. One that a template doesn't write in has its typeface from the program alone. */
function scriptOf(words: string): string | undefined {
  if (/[\u3040-\u30ff]/.test(words)) return 'Jpan'
  if (/\p{Script=Hangul}/u.test(words)) return 'Hang'
  return /\p{Script=Han}/u.test(words) ? 'Hans' : undefined
}

/** What people set on most of their words, whatever the theme says. */
function mostWritten(runs: XmlElement[], script: string): string | undefined {
  const letters = new Map<string, number>()
  for (const run of runs) {
    const face = faceOf(childOf(run, 'a:rPr', script)) ?? ''
    letters.set(face, (letters.get(face) ?? 0) + textInside(run).trim().length)
  }
  const all = [...letters.values()].reduce((sum, count) => sum + count, 0)
  const [most] = [...letters].filter(([face, count]) => face && !face.startsWith('+') && count > all / 2)
  return most?.[0]
}
