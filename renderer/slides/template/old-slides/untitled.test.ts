import { expect, test } from 'vitest'
import { block, placeholder } from '../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../template.fixture'

const readWith = (...drawn: string[]) => framesOf(design('m', plain, drawn))

test('without a title, its band goes with the tab that crosses it, and a drawing that only passes by stays whole', async () => {
  const strand = Array.from({ length: 8 }, (_, i) => block([30, 10 + 30 * i, 20, 20], 'AA0001'))
  expect((await readWith(...strand)).content.untitled).toBeUndefined()
  const tabbed = await readWith(block([700, 4, 80, 106], 'AA0002'), block([20, 14, 920, 72], 'AA0001'))
  expect(tabbed.content.untitled?.under).toEqual([])
  const top = block([0, 0, 960, 90], 'AA0001')
  const [framed, footed] = await Promise.all([
    readWith(top, block([0, 460, 960, 80], 'AA0001')),
    readWith(top, block([0, 520, 960, 20], 'AA0001')),
  ])
  expect([framed.content.untitled, footed.content.untitled?.under.length]).toEqual([undefined, 1])
})

test('quotes have a title where the page would be bare without one, or grey, or its ribbon empty', async () => {
  const band = block([0, 0, 960, 90], 'AA0001')
  const paper = [block([0, 0, 960, 540], '666666'), block([30, 10, 900, 470], 'FFFFFF')]
  const [bare, grey, framed, beside] = await Promise.all([
    readWith(band),
    readWith(...paper, block([20, 14, 900, 72], '22AA44')),
    readWith(band, block([0, 460, 960, 80], 'AA0001')),
    readWith(band, block([0, 400, 960, 140], 'AA0002')),
  ])
  const isTitled = [bare, grey, framed, beside].map(({ hasTitledQuotes }) => hasTitledQuotes)
  expect(isTitled).toEqual([true, true, true, false])
})

test('quotes have a title where the page draws strokes up to it from both sides', async () => {
  const isTitledWith = async (...strokes: string[]) => {
    const middle = { obj: [placeholder('title', [310, 20, 340, 80]), placeholder('body')] }
    return (await framesOf(design('m', middle, strokes))).hasTitledQuotes
  }
  const [left, right] = [block([60, 60, 240, 2], 'AA0001'), block([660, 60, 240, 2], 'AA0001')]
  expect(await Promise.all([isTitledWith(left, right), isTitledWith(left)])).toEqual([true, false])
})
