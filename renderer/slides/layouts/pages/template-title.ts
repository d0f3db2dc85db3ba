/*
 * Fits a title into the template's box and hangs subtitle and names from the end of its words. The
 * title is fitted twice: first in its whole place, to learn where the words end, and again in a
 * lower box once it is known how far the small words overrun the page. Covers whose frame has both
 * a heading and a body take a shorter way, with the title in the heading and the rest in the body.
 */
import type { LayoutFields } from '../../../../shared/slides/deck'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import type { LayoutContext, Placed } from '../context'
import { fitPlaceholder, shrink } from '../pieces/fit'
import { bottomOf, boxOf, limited, shareAbove } from '../pieces/geometry'
import { type Layer, layers, movedDown } from '../pieces/shapes'
import { slideTitle, tooLongForTemplate } from '../pieces/slide-title'
import { apart, paragraph, plain, spaced, textAt } from '../pieces/text'

/** `lines`: names, place and date, under the subtitle. */
type TitleWords = LayoutFields['section'] & { background?: string; lines?: string[] }

/** A title, section or end slide in the boxes that the template has for it. */
export function templateTitleSlide(words: TitleWords, place: FrameBox, context: LayoutContext): Placed {
  const { m, theme, frame, page } = context
  const { heading, body } = frame ?? {}
  if (words.background)
    context.warn(
      "its background isn't shown, as the template's own is there — leave it out, or show it on a slide of its own",
    )
  // Where every page of the company has a band for its title, the talk's stands there, too.
  if (heading && body && words.lines && (words.subtitle || words.lines.length > 0)) {
    const title = slideTitle(words.title, { ...context, frame: { ...frame, title: heading } as TemplateFrame })
    // A heading of 28 gives 22.4, so the small words stay below the title in rank.
    const size = 0.8 * (heading.size ?? 28)
    const middle: FrameBox = { ...body, h: 0.8 * body.h, size, align: heading.align, anchor: 'middle' }
    return { els: [...title.els, ...subtitleAndNames(words, middle, context).els], bare: true }
  }
  const color = place.color ?? theme.titleColor ?? theme.text
  const para = paragraph(words.title, undefined, { align: place.align })
  // Added to the paragraph itself, before the first fitting, so both fittings count the number's
  // width. A frame with a mark shows it there instead.
  if (words.number && !frame?.mark) para.runs.unshift({ text: `${words.number}  `, color: theme.accent })
  const fitIn = (box: FrameBox) => fitPlaceholder(context, [para], box, [72, 22], 3)
  const [whole] = fitIn(place)
  const { h } = m.text(whole.paras, whole.w, whole)
  const anchor = place.plate && place.align === 'c' ? 'middle' : (place.anchor ?? 'bottom')
  const wordsEnd = place.y + (place.h - h) * shareAbove[anchor] + h
  const boxFor = (sub?: FrameBox) => subtitleBox({ ...place, color }, wordsEnd, sub, context)
  // Two boxes go along: the template's own place first, and one right below the title if the words
  // don't fit there.
  const below = subtitleAndNames(words, boxFor(frame?.sub), context, boxFor())
  // Where they would run off the page, the title leaves them some of its place.
  const over = limited(below.bottom - page.h + 12, 0, 0.5 * place.h)
  // Small words ending at 560 on a page of 540 make over 32: the title's box loses 32 px and they
  // move up by as much. Half the title's place is the most it gives up.
  const [title, fits] = fitIn({ ...place, anchor, h: place.h - over })
  if (!fits) context.warn(tooLongForTemplate)
  const els = layers(
    place.plate && { ...place.plate },
    words.number && frame?.mark && numberIn(frame.mark, words.number, context),
    textAt('Title', title, title.x, title.y, color),
    below.els.map(element => movedDown(element, -over)),
  )
  return { els, bare: true }
}

function numberIn(box: FrameBox, number: string, context: LayoutContext): Layer {
  const [block] = fitPlaceholder(context, plain(number, box.align ?? 'c'), box, [140, 18], 1)
  return textAt('Number', { ...block, nowrap: true }, block.x, block.y, box.color ?? context.theme.accent)
}

/** Where the template has no place with room for them, they stand right below the title's words. */
function subtitleBox(title: FrameBox, bottom: number, sub: FrameBox | undefined, { contentFrame }: LayoutContext) {
  // A plate counts down to its lower edge, even where the words on it end earlier.
  const y = (title.plate ? bottomOf(boxOf(title.plate)) : bottom) + 14
  const box: FrameBox = sub ?? { x: title.x, y, w: title.w, h: limited(contentFrame.bottom - y, 60, 160) }
  // The template's place moves down if the title's words reach into it, but keeps its height, so
  // it can end lower than planned.
  return { ...box, y: Math.max(box.y, bottom + 6), align: box.align ?? title.align, color: box.color ?? title.color }
}

function subtitleAndNames(words: TitleWords, box: FrameBox, context: LayoutContext, other?: FrameBox) {
  const { m, theme, warn } = context
  const { align, bold, color = theme.text } = box
  const lines = (words.lines ?? []).map(text => paragraph(text, undefined, { align }))
  const [{ subtitle, names, h }, fits] = shrink(
    { from: limited(box.size ?? 20, 16, 28), to: 16 },
    size => {
      const subtitle = m.words(words.subtitle, box.w, { ...spaced(size, 1.3), bold, align })
      // Beside a subtitle of 20 the names get 16, and never less than 14. Alone they take the full
      // size.
      const smaller = subtitle.h ? Math.max(14, Math.round(size * 0.78)) : size
      const names = m.text(apart(lines, 3), box.w, spaced(smaller, 1.4))
      // Spare height goes between subtitle and names, up to 0.7 of the size.
      const free = limited(box.h - subtitle.h - names.h, 0, Math.round(size * 0.7))
      return { size, subtitle, names, h: subtitle.h + names.h + (subtitle.h && names.h ? free : 0) }
    },
    ({ h }) => h <= box.h + 6,
  )
  // The second call passes no further box, so it ends there, and warnings concern only the box
  // finally used.
  if (!fits && other) return subtitleAndNames(words, other, context)
  if (h > box.h + 40) warn("the subtitle and the names are long for the template's box — shorten them")
  // Words higher than their box may rise above it by 20 px at most, as the title is right there.
  const y = box.y + Math.max(-20, (box.h - h) * shareAbove[box.anchor ?? 'top'])
  const els = layers(
    // In another computer's wider font it then grows upwards, and not over the names.
    textAt('Subtitle', { ...subtitle, valign: names.h > 0 ? 'bottom' : 'top' }, box.x, y, color),
    textAt('Authors', names, box.x, y + h - names.h, color),
  )
  // With nothing drawn, a bottom of 0 keeps the title from giving up room.
  return { els, bottom: els.length > 0 ? y + h : 0 }
}
