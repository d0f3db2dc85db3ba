import { expect, test, vi } from 'vitest'
import { type SlideElement, type TextPara, usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { CoverText } from '../../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import type { TextStyle } from '../pieces/text'
import { writtenCover } from './written-cover'

/** Letters half as wide as they are high. */
function text(paras: TextPara[], w: number, style: TextStyle) {
  // Four letters at size 40 are 80 px, one row in a width of 200; an empty paragraph has no rows.
  const rows = paras.map(({ runs }) => Math.ceil((0.5 * style.size * runsText(runs).length) / w))
  return { ...style, paras, w, h: style.line * rows.reduce((all, some) => all + some, 0) }
}

test('a title that is too long for its place on a cover goes on to the side that is free there, up to a logo', () => {
  const part = { above: 0, between: 0, count: 1 }
  const look = { size: 40, align: 'r' as const }
  const place: CoverText = {
    box: { x: 500, y: 420, w: 200, h: 50 },
    parts: [{ ...part, tells: ['title'], look }],
  }
  // The speaker's place begins 30 px to the right of the title's, so free room lies only to the
  // left.
  const names: CoverText = { box: { x: 730, y: 420, w: 200, h: 50 }, parts: [{ ...part, tells: ['speaker'], look }] }
  const under: SlideElement[] = [
    { t: 'rect', x: 0, y: 400, w: 960, h: 140, fill: '#FFFFFF' },
    { t: 'image', x: 20, y: 430, w: 100, h: 40, src: 'logo' },
  ]
  const warn = vi.fn()
  const context = { m: { text }, theme: pickDeckTheme({}), page: usualPage, frame: { under }, warn }
  const titleOf = (title: string) => {
    const { els } = writtenCover({ layout: 'title', title }, [place, names], context as unknown as LayoutContext)
    return els[0] as Extract<SlideElement, { t: 'text' }>
  }
  expect(titleOf('Owls')).toMatchObject({ x: 500, w: 200, size: 40 })
  // Ten letters and a blank are 220 px.
  expect(titleOf('Owls hunt x').h).toBe(48)
  // These 35 characters would be 700 px long at size 40. The right edge stays at 700, and the left
  // one stops at least 20 px from the logo, which ends at 120.
  const long = titleOf('Owls hunt at night and sleep by day')
  expect([long.x >= 140 && long.x < 160, long.x + long.w, warn.mock.calls]).toEqual([true, 700, []])
})
