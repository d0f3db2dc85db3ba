import { commonest } from '../../../../shared/basics/commonest'
import { elementPattern, escapeXml } from '../../../../shared/office/write-xml'
import type { LaidSlide } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { DeckWriteInput } from '../deck-write-input'
import type { OfficePackage } from '../package/office-package'
import { withFixedWords } from './fixed-words'

/**
 * As "Apply to all" does: a slide that is added later would have the title and the day of the old talk at its foot, and so
 * would its notes.
 */
export async function renewFeet(file: OfficePackage, { slides, fixedWords }: DeckWriteInput): Promise<void> {
  const words = { ftr: mostUsed('Footer', slides), dt: mostUsed('Date', slides), hdr: '' }
  for (const part of file.names.filter(name => /\/(slide|notes|handout)(Master|Layout)s\/[^/]+\.xml$/.test(name))) {
    const xml = await file.text(part)
    const renewed = withFixedWords(xml, fixedWords).replace(elementPattern('p:sp'), shape => {
      const [, type] = /<p:ph\b[^>]*\stype="(ftr|dt|hdr)"/.exec(shape) ?? []
      return type ? withWords(words[type as keyof typeof words], type, shape) : shape
    })
    if (renewed !== xml) file.putXml(part, renewed)
  }
}

/** What most slides say there. */
function mostUsed(place: 'Footer' | 'Date', slides: LaidSlide[]): string {
  const texts = slides.flatMap(({ els }) => els.filter(one => one.t === 'text'))
  const said = texts.flatMap(({ name, paras }) => (name === place ? paras.map(({ runs }) => runsText(runs)) : []))
  return escapeXml(commonest(said)[0] ?? '')
}

const wordsOfRun = /(?<=<a:t>)[^<]+(?=<\/a:t>)/g

/** Puts a footer's new words into its first run, and empties the others. */
function withWords(words: string, type: string, shape: string): string {
  const old = shape.match(wordsOfRun)?.join('') ?? ''
  // Programs keep a date up to date themselves, and a word without a number only tells what is to stand there.
  const isStandingDate = type === 'dt' && (/<a:fld\b/.test(shape) || !/\p{Nd}/u.test(old))
  const isOwner = type !== 'dt' && !words && /^(©|\(c\))/i.test(old)
  if (isStandingDate || isOwner) return shape
  let left = words
  return shape.replace(wordsOfRun, () => {
    const text = left
    left = ''
    return text
  })
}
