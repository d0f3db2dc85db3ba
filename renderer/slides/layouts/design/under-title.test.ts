/*
 * Checks how far a line of text moves down when the title over it gets longer than the old one. A
 * simple measurer gives the heights, and `downUnder` puts both looks on a band that ends where the
 * test says, places their words and returns the moves as positive numbers. The same long title is
 * tried on a tall and on a short band, so that once its growth and once the room below decides.
 */
import { expect, test } from 'vitest'
import type { SlideElement, TextPara } from '../../../../shared/slides/elements'
import { usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { placeWords } from './placed-words'
import { underLongerTitle } from './under-title'

test('what stands under a title goes down with the end of a longer one, as far as its box reaches', () => {
  // Letters are half as wide as they are high.
  const width = (paras: TextPara[], { size }: { size: number }) =>
    Math.max(...paras.map(({ runs }) => (runsText(runs).length * size) / 2))
  const text = (paras: TextPara[], w: number, all: { size: number; line: number }) => ({
    h: all.line * paras.reduce((lines, para) => lines + Math.ceil(width([para], all) / w), 0),
  })
  const lookAt = (kind: string, y: number, h: number, size: number) => {
    const box = { x: 40, y, w: 400, h }
    const level = { size, pitch: 1, face: {}, indent: 0, markAt: 0, before: 0, after: 0 }
    return { kind, name: '', mark: {}, box, outer: box, levels: [level], sample: 'Owls' } as unknown as PlaceLook
  }
  // The boxes overlap on purpose: what counts is where the words end, and one line of the old
  // title ends just above 240.
  const [title, line] = [lookAt('title', 200, 100, 30), lookAt('text', 240, 20, 14)]
  const downUnder = (said: string, end: number) => {
    const band: SlideElement = { t: 'rect', x: 0, y: 190, w: 500, h: end - 190, fill: '#004050' }
    const design = { places: [title, line], behind: [band], frame: { under: [] } }
    const context = {
      m: { width, text },
      theme: pickDeckTheme({}),
      page: usualPage,
      design,
    } as unknown as LayoutContext
    const textIn = (look: PlaceLook, words: string) => placeWords({ text: words }, look, context).at(0)
    const texts = new Map([title, line].map(look => [look, textIn(look, look === title ? said : 'Ask us')]))
    return underLongerTitle(texts, context).map(([look, { up }]) => [look, Math.round(-up)])
  }
  // 35 letters of size 30 are 525 wide, so the title takes a second line in 400 and ends 36 lower.
  expect(downUnder('Owls need open barns, too, and bats', 400)).toEqual([[line, 36]])
  // Here the band leaves less than 36 below the line, of which half its letter size, 7, is kept
  // free.
  expect(downUnder('Owls need open barns, too, and bats', 290)).toEqual([[line, 26]])
  expect(downUnder('Bats', 400)).toEqual([])
})
