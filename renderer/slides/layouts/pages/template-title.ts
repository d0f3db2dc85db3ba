import type { FrameBox } from '../../../../shared/slides/template'
import type { LayoutContext, Placed } from '../context'
import { fitPlaceholder, shrinkToFloor } from '../pieces/fit'
import { bottomOf, isAlongSide, limited, rightOf, seenBox } from '../pieces/geometry'
import { type Layer, layers } from '../pieces/shapes'
import { tooLongForTemplate } from '../pieces/slide-title'
import { apart, paragraph, plain, spaced, textAt } from '../pieces/text'

export interface TitleWords {
  title: string
  subtitle?: string
  /** Names, place and date, under the subtitle. */
  lines?: string[]
  /** The number of a section. */
  number?: string
}

/** A title, section or end slide in the boxes that the template has for it. */
export function templateTitleSlide(words: TitleWords, box: FrameBox, context: LayoutContext): Placed {
  const { theme, frame } = context
  const color = box.color ?? theme.titleColor ?? theme.text
  const numberColor = theme.accent
  const para = paragraph(words.title, theme.accent, { align: box.align })
  if (words.number && !frame?.mark) para.runs.unshift({ text: `${words.number}  `, color: numberColor })
  const [title, fits] = fitPlaceholder(context, [para], box, { size: 40, min: 22, max: 54, lines: 3 })
  if (!fits) context.warn(tooLongForTemplate)
  // A title that is too long moves the words below it down.
  const over = Math.max(0, context.m.text(title.paras, box.w, title).h - box.h)
  const sub = subtitleBox(box, context)
  const els = layers(
    words.number && frame?.mark && numberIn(frame.mark, words.number, numberColor, context),
    textAt('Title', { ...title, h: box.h + over, valign: box.anchor ?? 'bottom', turn: box.turn }, box.x, box.y, color),
    subtitleAndNames(words, { ...sub, y: sub.y + (sub.y > box.y ? over : 0) }, context),
  )
  return { els, bare: true }
}

function numberIn(box: FrameBox, number: string, color: string, context: LayoutContext): Layer {
  const options = { size: 60, min: 18, max: 140, lines: 1 }
  const [block] = fitPlaceholder(context, plain(number, box.align ?? 'c'), box, options)
  return textAt('Number', { ...block, valign: box.anchor ?? 'middle', nowrap: true }, box.x, box.y, box.color ?? color)
}

function subtitleBox(title: FrameBox, { page, frame, contentFrame }: LayoutContext): FrameBox {
  const seen = seenBox(title)
  const y = bottomOf(seen) + 14
  const below = { x: seen.x, y, w: seen.w, h: limited(contentFrame.bottom - y, 60, 160) }
  const beside = { x: rightOf(seen) + 24, y: page.h / 2, w: page.w - rightOf(seen) - 80, h: 160 }
  const box: FrameBox = frame?.sub ?? (isAlongSide(seen) ? beside : below)
  return { ...box, align: box.align ?? title.align }
}

const shareAbove = { top: 0, middle: 0.5, bottom: 1 }

function subtitleAndNames(words: TitleWords, box: FrameBox, { m, theme, warn }: LayoutContext): Layer {
  const { align, bold } = box
  const setIn = (lines: string[], to = 12) =>
    shrinkToFloor(
      { from: limited(box.size ?? 20, 16, 24), to },
      size => {
        // Measured a little narrower: another computer's wider font must not push it into the names.
        const subtitle = m.words(words.subtitle, 0.85 * box.w, {
          ...spaced(size, 1.4),
          bold,
          align,
          stress: theme.accent,
        })
        const paras = lines.map(text => paragraph(text, undefined, { align }))
        const names = m.text(apart(paras, 3), box.w, spaced(limited(Math.round(size * 0.78), 10, 16), 1.45))
        return { subtitle, names, h: subtitle.h + names.h + (subtitle.h && names.h ? Math.round(size * 0.6) : 0) }
      },
      ({ h }) => h <= box.h + 2,
    )
  const lines = words.lines ?? []
  const [stacked, fits] = setIn(lines, lines.length > 1 ? 15 : undefined)
  const { subtitle, names, h } = fits || lines.length < 2 ? stacked : setIn([lines.join('  ·  ')])[0]
  if (h > box.h + 40) warn("the subtitle and the names are long for the template's box — shorten them")
  const y = box.y + Math.max(-20, (box.h - h) * shareAbove[box.anchor ?? 'top'])
  return [
    textAt('Subtitle', { ...subtitle, w: box.w }, box.x, y, box.color ?? theme.text),
    textAt('Authors', names, box.x, y + h - names.h, box.color ?? theme.muted),
  ]
}
