import { expect, test } from 'vitest'
import { type At, fill, placeholder, shape, words, xfrm } from '../../../../shared/office/template.fixture'
import { design, framesOf, near, plain } from '../template.fixture'

test('quotes stand in the speech bubble or between the large marks that a master draws for them, with their speaker beside', async () => {
  const quoteOn = async (drawn: string[], place: string) => {
    const slides = [{ shapes: [placeholder('title')] }, { shapes: [place], layout: 'q/obj' }]
    return (await framesOf(design('m', plain), slides, [design('q', plain, drawn)])).quote
  }
  const bubble = shape(`${xfrm([240, 130, 480, 180])}<a:prstGeom prst="wedgeRectCallout"/>${fill('DDEEDD')}`)
  const said: At = [260, 140, 440, 160]
  expect(await quoteOn([bubble], placeholder('title', said))).toMatchObject({
    part: 'q/obj',
    title: near({ y: 140, h: 160 }),
    // The tail is at the left.
    sub: near({ x: 460.8, y: 326 }),
  })
  const marks = [words('“', [30, 260, 50, 100], 72), words('”', [880, 330, 50, 100], 72)]
  const { title, sub } = (await quoteOn(marks, placeholder('body', [40, 250, 880, 200]))) ?? {}
  expect([title?.align, (title?.x ?? 0) >= 80, (sub?.y ?? 0) > (title?.y ?? 0) + (title?.h ?? 0)]).toEqual([
    'c',
    true,
    true,
  ])
  expect(await quoteOn([], placeholder('title', said))).toBeUndefined()
})
