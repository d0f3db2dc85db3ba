/*
 * Checks how a cover title keeps its distance to the line under it when it is longer, shorter or
 * smaller than the old one. The first test sends titles through overNext and reads from
 * fitOverNext how far the box grows upwards. The second lets keepDistance change a text in place
 * and then asks fitOverNext whether the place stays as it was.
 */
import { expect, test } from 'vitest'
import type { TextElement, TextPara } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { fitOverNext, keepDistance, overNext } from './over-next'

test("a title of any length ends where the old one did on a company's cover, over the line that follows it", () => {
  // Letters are half as wide as they are high.
  const width = (paras: TextPara[], { size }: TextElement) =>
    Math.max(...paras.map(({ runs }) => (runsText(runs).length * size) / 2))
  // Each paragraph takes at least the lines its width needs: at size 40 a letter is 20 wide, so 20
  // of them fill a line of 400.
  const text = (paras: TextPara[], w: number, all: TextElement) => ({
    h: all.line * paras.reduce((lines, para) => lines + Math.ceil(width([para], all) / w), 0),
  })
  const lookAt = (kind: string, y: number, h: number, size: number) => {
    const box = { x: 40, y, w: 400, h }
    const level = { size, pitch: 1, face: {}, indent: 0, markAt: 0, before: 0, after: 0 }
    return {
      kind,
      name: '',
      mark: {},
      box,
      outer: box,
      levels: [level],
      sample: 'Owls\nin barns',
    } as unknown as PlaceLook
  }
  // The title may grow by 60 upwards, which is enough for one more line of 48 but not for two.
  const look = { ...lookAt('title', 200, 100, 40), roomAbove: 60 }
  const shown = (title: string, below = lookAt('text', 310, 40, 16)) => {
    const design = { places: [look, below] }
    const context = { m: { width, text }, theme: pickDeckTheme({}), design } as unknown as LayoutContext
    const words = overNext({ text: title }, look, context)
    const placed = words?.at(words.step)
    return placed && { size: placed.size, up: Math.round(fitOverNext(look, placed)?.up ?? 0) }
  }
  // Of two lines, as it was, of one and of three. The fourth has no room.
  expect(
    ['Owls need open barns too', 'Bats', 'Why owls in our valley need open barns now'].map(title => shown(title)),
  ).toEqual([
    { size: 40, up: 0 },
    { size: 40, up: -48 },
    { size: 40, up: 48 },
  ])
  // 72 letters need four lines at size 40, which is 96 more than the old two, so a later step with
  // smaller letters is taken.
  expect(shown('Why all owls and bats of our valley need barns with open doors and roofs')?.size).toBeLessThan(40)
  // With a rule between them, they are further apart.
  expect(shown('Bats', lookAt('text', 360, 40, 16))).toMatchObject({ up: -48 })
  // The next place has to begin less than twice the size, here 80, under the old words. At 480 it
  // is too far away, so overNext leaves the title to others.
  expect(shown('Bats', lookAt('text', 480, 40, 16))).toBeUndefined()
})

test('a title that is half as large as the old one stands a little over the end of its place, which stays, in one line or in three', () => {
  const box = { x: 0, y: 200, w: 400, h: 100 }
  const look = { box, outer: { ...box, y: 190, h: 120 }, roomAbove: 60, levels: [] } as unknown as PlaceLook
  const placed = (lines: number) => {
    const title = { y: 200, h: 100, w: 400, size: 20, line: 20, valign: 'bottom', paras: [], inherits: { scale: 0.5 } }
    const text = title as unknown as TextElement
    // The inset of 10 is what lies between the tops of the outer box and the words' box.
    keepDistance(text, 10, { text: () => ({ h: 20 * lines }) } as unknown as LayoutContext['m'])
    return { foot: text.y + text.h, up: fitOverNext(look, text)?.up }
  }
  // At half the size, 10 stay free under the last line: (20 / 0.5 - 20) / 2. One line moves down
  // by 70 and three by 30, so both end at 290, and the height counted back from that is 100 again.
  expect([1, 3].map(placed)).toEqual([
    { foot: 290, up: 0 },
    { foot: 290, up: 0 },
  ])
})
