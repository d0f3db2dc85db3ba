import { commonest } from '../../../../shared/basics/commonest'
import { isOfficeBlue } from '../../../../shared/slides/colors'
import { manySlides } from '../../../../shared/slides/old-pictures'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import { rightOf } from '../../layouts/pieces/geometry'
import type { TemplateLayout } from '../layouts'
import type { DesignedSlide } from '../old-slides/designed-slide'
import type { ExampleSlide } from '../old-slides/example-slide'
import { countedFoot } from '../old-slides/grounds/counted-foot'
import { footerOf, isOfTalk } from '../old-slides/grounds/own-looks'
import type { SlideWord } from '../old-slides/slide-word'
import { firstWord } from '../old-slides/words/headings'
import { nameTalkAtFoot } from '../old-slides/words/old-words'
import { paletteOf } from '../palette'
import type { House } from './house'

type Feet = Pick<TemplateFrame, 'foot' | 'num' | 'date'>

/** What a house's slides have at their feet, for a frame on one of its layouts. */
export function feetIn({ slides, oldSlides, parts }: House): (frame: TemplateFrame, layout: TemplateLayout) => Feet {
  const isShown = (type: string) => slides.some(({ words }) => words.some(({ ph }) => ph === type))
  const footer = footerOf(slides)
  // "Apply to all" writes the title of a talk into every layout.
  const talk = slides[0] && firstWord(slides[0].words)?.text
  // A whole talk was given without a footer, with many slides or on a master that nobody touched: a new one has none, either.
  const hadNone = slides.length >= 5 && !isShown('ftr') && !slides.some(slide => slide.foot)
  // Nobody knows of the place for it where most slides have a line there that was typed by hand.
  const byHand = isShown('ftr') ? [] : slides.flatMap(slide => slide.foot ?? [])
  const typed =
    byHand.length >= 3 && byHand.length >= slides.length / 2 ? { ...byHand[0], isTypedOnSlides: true } : undefined
  const counted = isShown('ftr') || isShown('sldNum') ? undefined : countedFoot(oldSlides)
  const isFiller = nameTalkAtFoot(parts)
  const written = slides.flatMap(({ words }) => words.map(({ box }) => box.face?.latin))
  // A place that none of the slides uses, in a typeface that stands nowhere else, is what a program began with.
  const isLeftOver = ({ title, body, foot }: TemplateFrame, { context: { theme } }: TemplateLayout) => {
    const face = foot?.face?.latin
    const own = [title?.face?.latin, body?.face?.latin, theme.major.latin, theme.minor.latin, ...written]
    return slides.length > 0 && !isShown('ftr') && !!face && !own.includes(face)
  }
  const footOf = (frame: TemplateFrame, layout: TemplateLayout) => {
    const foot = frame.foot && { ...frame.foot, ...typed }
    if (!foot) return uprightFoot(frame, layout, slides, footer.words)
    const standing = foot.words === talk || isFiller ? undefined : foot.words
    const isTalk = slides.length > manySlides || isOfficeBlue(paletteOf(layout).accents[0])
    const own = standing ?? footer.words
    const isForeign = own === undefined && !typed && isLeftOver(frame, layout)
    const words = own ?? ((hadNone && isTalk) || isForeign ? '' : undefined)
    const face = isForeign ? undefined : foot.face
    return { ...foot, ...(standing === undefined && footer), words, face, isUnused: !isShown('ftr') }
  }
  const count = isShown('sldNum') ? undefined : typedCount(slides)
  const isNumbered = isShown('sldNum') || slides.some(({ num, words }) => num || words.some(isNumberForDay))
  return (frame, layout) => {
    if (layout.line?.around) return { foot: layout.line, num: undefined, date: undefined }
    const foot = layout.line ?? footOf(frame, layout)
    if (frame.role === 'cover') return feetOfCover(oldSlides[0], layout, foot)
    if (counted && (foot || frame.role === 'content')) return { foot: counted, num: undefined, date: undefined }
    const num = count ?? frame.num
    return { foot, num: num && { ...num, isUnused: !isNumbered }, date: dateOf(oldSlides, layout) }
  }
}

/**
 * Where most slides have their number, typed by hand. On a few it stands further in, beside a picture that new ones don't
 * have.
 */
function typedCount(slides: DesignedSlide[]): FrameBox | undefined {
  const typed = slides.flatMap(({ num }) => (num && !num.isFilled ? num : []))
  const alike = commonest(typed, ({ x, y }) => `${x} ${y}`)
  return alike.length >= Math.max(3, slides.length / 2) ? alike[0] : undefined
}

const isNumberForDay = ({ ph, isField }: SlideWord) => ph === 'dt' && isField

/** What the template's slides have in their place for the day. Many layouts have one that nobody uses. */
function dateOf(slides: ExampleSlide[], { date, foot }: TemplateLayout): FrameBox | undefined {
  // Without any slides, one that begins the line at the foot is meant for the day that a talk names.
  if (slides.length === 0) return date && foot && isBefore(date, foot) ? { ...date, words: '' } : undefined
  // LibreOffice writes "<date/time>" into an empty one.
  const [words] = slides.flatMap(slide => wordsAt('dt', slide)).filter(text => !text.startsWith('<'))
  return date && words ? { ...date, words } : undefined
}

const isBefore = (one: FrameBox, other: FrameBox) => Math.abs(one.y - other.y) < 4 && rightOf(one) <= other.x

function wordsAt(ph: string, { pieces }: ExampleSlide): string[] {
  return pieces.flatMap(({ words }) => words.filter(word => word.ph === ph).map(({ text }) => text))
}

/** A place that asks for "City, date". A day there is what the program wrote into the layout. */
const isForDay = ({ words = '' }: FrameBox) => words !== '' && !/^<|\d/.test(words)

/** Most covers have none, but for a place where the day is to stand. A number alone was shown by oversight. */
function feetOfCover(first: ExampleSlide | undefined, layout: TemplateLayout, foot: FrameBox | undefined): Feet {
  const own = first?.layout.part === layout.part ? first : undefined
  const isShown = (ph: string) => !!own && wordsAt(ph, own).length > 0
  const { date } = layout
  return {
    foot: isShown('ftr') && layout.foot ? { ...layout.foot, words: foot?.words ?? layout.foot.words } : undefined,
    num: isShown('sldNum') && isShown('ftr') ? layout.num : undefined,
    date: date && isForDay(date) && !isShown('dt') ? date : own && dateOf([own], layout),
  }
}

/** Upright beside the slide stands what the house says there, but no title of a talk, nor who gave it. */
function uprightFoot(
  { role }: TemplateFrame,
  { uprightFoot: place }: TemplateLayout,
  slides: DesignedSlide[],
  footer: string | undefined,
): FrameBox | undefined {
  const own = place?.words
  const words = (own && isOfTalk(own, slides[0]) ? undefined : own) ?? footer
  return role === 'content' && place && words ? { ...place, words } : undefined
}
