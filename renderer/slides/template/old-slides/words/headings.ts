import { contrast } from '../../../../../shared/slides/colors'
import { footTypes, titleTypes } from '../../../../../shared/slides/own-layouts'
import type { FrameBox, TitleStyle } from '../../../../../shared/slides/template-frames'
import { middleDown, sum } from '../../../layouts/pieces/geometry'
import { forLargeWords } from '../../../look/colors-on'
import { pageColors } from '../../drawing/text'
import type { TemplateLayout } from '../../layouts'
import type { DesignedSlide } from '../designed-slide'
import type { SlideWord } from '../slide-word'
import { sectionNumber } from './old-words'

/** The title of a content page is in its upper part. */
export function headingOf({ words, alike, layout }: DesignedSlide): SlideWord | undefined {
  const lowest = 0.3 * layout.context.page.h
  const own = biggest(words.filter(({ ph }) => titleTypes.includes(ph)))
  return own ?? titleWord(alike, lowest) ?? titleWord(words, lowest)
}

/** How the slides write what isn't their heading. */
export function usualText(slides: DesignedSlide[]): FrameBox | undefined {
  return longest(slides.flatMap(slide => slide.words.filter(word => word !== headingOf(slide))))?.box
}

/** The colour of most letters on them that aren't in their headings. */
export function usualInk(slides: DesignedSlide[]): string | undefined {
  const words = slides.flatMap(slide => {
    const { text } = pageColors(slide.layout.context)
    // What says nothing in a text box has the colour of the page's words, also below a bright heading.
    const inkIn = ({ ink, ph, box }: SlideWord) => ink ?? (ph ? box.color : text)
    return slide.words
      .filter(word => word !== headingOf(slide) && !footTypes.includes(word.ph))
      .map(word => ({ ...word, box: { ...word.box, color: inkIn(word) } }))
  })
  return inkOf(words)
}

/** The same, without what can only stand in boxes of another colour than the page has. */
export function inkOnPage(slides: DesignedSlide[]): string | undefined {
  const words = slides.flatMap(slide => {
    const { background = '#FFFFFF' } = pageColors(slide.layout.context)
    const isOnPage = ({ ink }: SlideWord) => !!ink && contrast(ink, background) >= forLargeWords
    return slide.words
      .filter(word => word !== headingOf(slide) && !footTypes.includes(word.ph) && isOnPage(word))
      .map(word => ({ ...word, box: { ...word.box, color: word.ink } }))
  })
  return inkOf(words)
}

function inkOf(words: SlideWord[], least = 0.4): string | undefined {
  const lettersIn = (color: string) => sum(words.map(({ box, text }) => (box.color === color ? text.length : 0)))
  const colors = [...new Set(words.flatMap(({ box }) => box.color ?? []))]
  const [most] = colors.toSorted((one, other) => lettersIn(other) - lettersIn(one))
  return most && lettersIn(most) > least * sum(words.map(({ text }) => text.length)) ? most : undefined
}

/** That of a layout's slides for all but titles, where it has another. Two slides are too few to tell. */
export function inkBeside({ part, body }: TemplateLayout, slides: DesignedSlide[]): string | undefined {
  const ofLayout = slides.filter(({ layout }) => layout.part === part)
  const text = ofLayout.length < 3 ? undefined : usualInk(ofLayout)
  return text === body?.color ? undefined : text
}

/** Where people make each title bold or slanted by hand, or give it another colour. */
export function titlesStyle(layout: TemplateLayout, slides: DesignedSlide[]): TitleStyle {
  const { title } = layout
  const titles = slides.flatMap(slide => headingOf(slide) ?? [])
  const areMost = (style: 'bold' | 'italic') =>
    !title?.[style] && titles.length >= 3 && titles.filter(({ box }) => box[style]).length >= 0.8 * titles.length
  const color = titles.length >= 3 ? inkOf(titles, 0.7) : undefined
  return {
    ...(areMost('bold') && { bold: true }),
    ...(areMost('italic') && { italic: true }),
    ...(color !== title?.color && { color }),
    ...lookBeside(layout, slides),
  }
}

/** Where no slide has its title in the layout's place, new ones stand in the middle as most of the slides' own do, in their ink. */
function lookBeside({ part, title }: TemplateLayout, slides: DesignedSlide[]): TitleStyle {
  const titles = slides.flatMap(slide => headingOf(slide) ?? [])
  const isInPlace = ({ layout, words }: DesignedSlide) =>
    layout.part === part && words.some(({ ph }) => titleTypes.includes(ph))
  const centred = titles.filter(({ box }) => box.align === 'c')
  const isBeside = titles.length >= 5 && centred.length >= 0.7 * titles.length && !slides.some(isInPlace)
  return isBeside && title?.align !== 'c' ? { align: 'c', color: inkOf(titles) } : {}
}

export function longest(words: SlideWord[]): SlideWord | undefined {
  return words.filter(({ size }) => size >= 12).toSorted((a, b) => b.text.length - a.text.length)[0]
}

/** What a slide says first: its title, or else its largest words. */
export function firstWord(words: SlideWord[]): SlideWord | undefined {
  const largest = titleWord(words) ?? biggest(words)
  if (!largest || !yearAlone.test(largest.text)) return largest
  // The year of a report is often larger than its title, and in another colour.
  const title = firstWord(words.filter(word => word !== largest))
  return title && title.size >= 0.5 * largest.size ? title : largest
}

const yearAlone = /^(19|20)\d\d\s*(年度?)?$/

function titleWord(words: SlideWord[], lowest = Infinity): SlideWord | undefined {
  const likely = words.filter(({ size, box }) => size >= 14 && middleDown(box) < lowest)
  const titles = words.filter(({ ph }) => titleTypes.includes(ph))
  // The number of a chapter stands before its title, as large as that.
  const isNumber = ({ text }: SlideWord) => Number(sectionNumber.test(text))
  return biggest(titles) ?? biggest(likely.sort((a, b) => isNumber(a) - isNumber(b) || a.box.y - b.box.y))
}

/** The first of equal ones. */
export function biggest(words: SlideWord[]): SlideWord | undefined {
  return words.toSorted((a, b) => b.size - a.size)[0]
}

/** Most of the titles are typed in capitals. */
export function usesCapitals(slides: DesignedSlide[]): boolean {
  const titles = slides.flatMap(slide => headingOf(slide)?.text ?? [])
  const inCapitals = titles.filter(text => (/^\P{Ll}+/u.exec(text)?.[0].match(/\p{Lu}/gu)?.length ?? 0) >= 6)
  return inCapitals.length >= 2 && inCapitals.length >= 0.6 * titles.length
}
