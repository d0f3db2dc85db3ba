/*
 * Brings slides of several layouts into one shape: parts with a head and a text, plus a subtitle
 * and a single remark. saidOn branches by layout and builds its results through asSaid; undefined
 * means that the slide doesn't go into this shape.
 */
import type { BulletItem, SlideSpec } from '../../../shared/slides/deck'
import { namesMonth } from '../../../shared/slides/months'
import { headingOf } from '../layouts/content/comparison'

/** What a slide of a general layout says, part by part. */
export interface Said {
  kind: 'agenda' | 'figures' | 'steps' | 'dates' | 'sides' | 'cards'
  parts: { head: string; text: string; note?: string; isCurrent?: boolean }[]
  subtitle: string
  remark: string
  /** That is only a caption. */
  isCaption: boolean
}

export function saidOn(slide: SlideSpec): Said | undefined {
  // The kicker comes first. If there is a caption as well, asSaid gives undefined, since only one
  // remark can be kept.
  const remarks = [slide.kicker, 'caption' in slide && slide.caption].flatMap(text => text || [])
  const [remark = ''] = remarks
  const { subtitle = '' } = slide
  const isCaption = !slide.kicker
  const asSaid = (kind: Said['kind'], parts: Said['parts']) =>
    remarks.length < 2 ? { kind, parts, subtitle, remark, isCaption } : undefined
  const asSides = (...sides: { heading?: string; points?: BulletItem[] }[]) => {
    const parts = sides.map(({ heading = '', points = [] }) => ({ head: heading, text: points.join('\n') }))
    // A missing heading or a point that isn't a plain string rules the slide out, while an empty
    // list of points passes.
    const areWhole = sides.every(({ heading, points }) => heading && points?.every(point => typeof point === 'string'))
    return areWhole ? asSaid('sides', parts) : undefined
  }
  if (slide.layout === 'metrics') {
    const parts = slide.metrics.map(({ value, label = '', note }) => ({ head: value, text: label, note }))
    return parts.every(({ text }) => text) ? asSaid('figures', parts) : undefined
  }
  if (slide.layout === 'timeline' || slide.layout === 'pipeline') {
    const parts = slide.steps.map(({ label, text = '' }) => ({ head: label, text }))
    // One label without a digit or a month makes all of them steps: "2021", "2022", "Launch" are
    // no dates.
    return asSaid(parts.every(({ head }) => hasDigits(head) || namesMonth(head)) ? 'dates' : 'steps', parts)
  }
  if (slide.layout === 'agenda') {
    const { items, current } = slide
    // The current item is counted from 1, so 2 marks the second. Without one, isCurrent is left
    // out instead of being false, and contentOf relies on that difference.
    return asSaid(
      'agenda',
      items.map((head, i) => ({ head, text: '', ...(current && { isCurrent: i + 1 === current }) })),
    )
  }
  if (slide.layout === 'comparison') {
    const { columns } = slide
    return asSides(...columns.map(column => ({ ...column, heading: headingOf(column, columns) })))
  }
  if (slide.layout === 'two-column') {
    const { left, right, leftTitle, rightTitle } = slide
    return asSides({ heading: leftTitle, points: left.bullets }, { heading: rightTitle, points: right.bullets })
  }
  // A tag of digits alone is let through but not carried into the parts.
  if (slide.layout !== 'cards' || slide.cards.some(({ tag, image }) => image || (tag && !/^\d+$/.test(tag))))
    return undefined
  return asSaid(
    'cards',
    slide.cards.map(({ title, text = '' }) => ({ head: title, text })),
  )
}

/**
 * Digits of any script count, where \d would take only 0 to 9.
 */
export const hasDigits = (text: string) => /\p{Nd}/u.test(text)
