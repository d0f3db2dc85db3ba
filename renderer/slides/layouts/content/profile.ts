/*
 * Lays out a person on one slide: photo, name and role in a column of fixed width on the left,
 * career and honours on the right. Each part is measured into a `Stack` first, so heights can be
 * compared before a position is known, and `at` then draws it from its corner. Only the right
 * column is retried in smaller letters; the portrait is measured once, from the height of the
 * room.
 */
import type { CareerStep, SlideOf } from '../../../../shared/slides/deck'
import type { Layout, LayoutContext } from '../context'
import { squeeze } from '../pieces/fit'
import { limited, sum, tallest, topIn, withGap } from '../pieces/geometry'
import { coverImage } from '../pieces/media'
import { inSteps, type Layer, layers, line, rect, station, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { apart, bulletParas, given, heading, paragraph, plain, spaced, textAt } from '../pieces/text'

/** Measured, and ready to be drawn from a corner. */
interface Stack {
  h: number
  at(x: number, y: number): Layer
}

/**
 * Stands in for a part without items; its zero height also drops the gap between career and
 * honours.
 */
const nothing: Stack = { h: 0, at: () => [] }
const least = 11.5
const portraitW = 230
const besidePortrait = portraitW + 48

export const layoutProfile: Layout<'profile'> = (slide, context) => {
  const [title, room] = underTitle(slide.title || context.say('个人简介', 'About me'), 28, context)
  const items = slide.items ?? []
  const w = room.w - besidePortrait
  const person = portrait(slide, room.h, context)
  // Honours are set one smaller than the career, so at the last try they have 10.5 where the
  // career has 11.5.
  const [{ path, honours, h }, fits] = squeeze(
    { from: 15.5, to: least, step: 0.5 },
    size => {
      const path = careerPath(items, w, size, context)
      const honours = honoursPanel(slide.honors ?? [], w, size - 1, context)
      return { path, honours, h: path.h + honours.h + (path.h && honours.h ? 26 : 0) }
    },
    tried => tried.h <= room.h,
  )
  if (!fits) context.warn('too much for one slide — fewer lines in the path or the honours')
  const x = room.x + besidePortrait
  // The taller of the two columns decides the top, and both start there.
  const y = topIn(room, Math.max(person.h, h), 0.3)
  // Honours end where the right column ends, and their step is numbered one past the career items,
  // so they follow the last of them.
  const last = withStep(items.length + 1, context, honours.at(x, y + h - honours.h))
  return { els: layers(title, person.at(room.x, y), path.at(x, y), last) }
}

/**
 * Name and role are measured first, and the photo gets the height they leave, kept between 100 and
 * 236. With 400 of room, 32 for the name and 29 for the role with its gap, 321 is left, so the
 * photo is 236 high and 180 wide.
 */
function portrait({ photo, ...slide }: SlideOf<'profile'>, most: number, context: LayoutContext): Stack {
  const { m, theme } = context
  const name = m.words(slide.name, portraitW, { ...heading, size: 24, line: 32, align: 'c' })
  const lines = given(...(slide.role ?? '').split('\n')).map(text => paragraph(text, undefined, { align: 'c' }))
  const role = m.text(apart(lines, 4), portraitW, spaced(14, 1.5))
  const photoH = limited(most - name.h - withGap(8, role) - 18, 100, 236)
  const photoW = (photoH * 180) / 236
  const above = photo ? photoH + 18 : 0
  return {
    h: above + name.h + withGap(8, role),
    at: (x, y) => [
      photo && {
        ...coverImage(photo, { x: x + (portraitW - photoW) / 2, y, w: photoW, h: photoH }, context),
        name: 'Photo',
        round: true,
      },
      textAt('Name', name, x, y + above, theme.text),
      textAt('Role', role, x, y + above + name.h + 8, theme.muted),
    ],
  }
}

function careerPath(items: CareerStep[], w: number, size: number, context: LayoutContext): Stack {
  if (items.length === 0) return nothing
  const { m, theme } = context
  const times = items.flatMap(({ time }) => plain(time))
  // Measured at a fixed 15, so the column of times keeps its width while the letters shrink. A
  // time too long for it wraps.
  const timeW = limited(m.width(times, { size: 15, bold: true }) + 14, 96, 150)
  const style = spaced(size, 1.42)
  const rows = items.map(item => {
    const time = m.text(plain(item.time, 'r'), timeW - 10, { ...style, size: size - 0.5, bold: true })
    const text = m.words(item.text, w - timeW - 26, { ...style, stress: theme.accent })
    // At least one line high, so that an item with few or no words still has a place for its sign.
    return { time, text, h: Math.max(style.line, tallest([time, text])) }
  })
  const gap = size < least ? 5 : 14
  // The 30 is for the label on top. Rows of 24 and 46 with a gap of 14 start at 30 and 68, and the
  // height leaves out the gap after the last one: 128 - 14 = 114.
  const topOf = (i: number) => 30 + sum(rows.slice(0, i).map(({ h }) => h + gap))
  const last = rows.length - 1
  return {
    h: topOf(rows.length) - gap,
    at(x, y) {
      // Half a line down, the sign is level with the first line of the text, however many follow.
      const stop = (i: number): [number, number] => [x + timeW + 6, y + topOf(i) + style.line / 2]
      const steps = inSteps(rows, context, ({ time, text }, i) => [
        textAt('Time', time, x, y + topOf(i), theme.accent),
        station(stop(i), 5, 2, i === last, theme),
        textAt('Step', text, x + timeW + 26, y + topOf(i), theme.text),
      ])
      // A single item has no second stop to draw to. The axis is listed before the steps, so that
      // the signs lie on top of it.
      const axis = last > 0 && line(stop(0), stop(last), theme.line, 2)
      return [label(context.say('主要经历', 'Career'), x, y, w, context), axis, steps]
    },
  }
}

function honoursPanel(honours: string[], w: number, size: number, context: LayoutContext): Stack {
  if (honours.length === 0) return nothing
  const { m, theme } = context
  const list = m.text(bulletParas(honours, theme.accent, Math.round(size * 0.4)), w - 40, spaced(size, 1.42))
  // The list begins at 40 and keeps 14 free under it, as much as there is over the label.
  const h = list.h + 54
  return {
    h,
    at: (x, y) => [
      rect({ x, y, w, h }, theme.surface, { radius: 10 }),
      label(context.say('主要荣誉', 'Honours'), x + 20, y + 14, w - 40, context),
      textAt('Honours', list, x + 20, y + 40, theme.text),
    ],
  }
}

function label(text: string, x: number, y: number, w: number, { theme }: LayoutContext): Layer {
  const look = { h: 20, size: 13, line: 20, bold: true, letter: 0.4 }
  return textAt('Label', { ...look, paras: plain(text), w }, x, y, theme.accent)
}
