/*
 * Builds small decks, runs them through framesOf and looks at the quote frame that comes out, or
 * at its absence. Each test has its own quoteOn that varies just the shapes in question. The ways
 * to find a page are covered in turn: by what is drawn around the words, by a lone statement in
 * the middle, and by a layout's name. Each test also has a near miss that must give undefined, so
 * a condition that became too loose would show.
 */
import { expect, test } from 'vitest'
import { type At, block, fill, placeholder, shape, words, xfrm } from '../../../../shared/office/template.fixture'
import { design, framesOf, near, plain } from '../template.fixture'

test('quotes stand in the speech bubble or between the large marks that a master draws for them, with their speaker beside', async () => {
  const quoteOn = async (drawn: string[], place: string) => {
    // The search skips the first slide as the cover, so the one with the quote has to come second.
    const slides = [{ shapes: [placeholder('title')] }, { shapes: [place], layout: 'q/obj' }]
    return (await framesOf(design('m', plain), slides, [design('q', plain, drawn)])).quote
  }
  const bubble = shape(`${xfrm([240, 130, 480, 180])}<a:prstGeom prst="wedgeRectCallout"/>${fill('DDEEDD')}`)
  const said: At = [260, 140, 440, 160]
  // The speaker starts at 240 + 0.46 * 480 = 460.8, and 16 below the bubble's bottom edge at 310.
  expect(await quoteOn([bubble], placeholder('title', said))).toMatchObject({
    part: 'q/obj',
    title: near({ y: 140, h: 160 }),
    // The tail is at the left.
    sub: near({ x: 460.8, y: 326 }),
  })
  const marks = [words('“', [30, 260, 50, 100], 72), words('”', [880, 330, 50, 100], 72)]
  const heading = placeholder('title', [40, 20, 880, 60])
  const between = await quoteOn(
    [block([20, 180, 920, 300]), ...marks],
    heading + placeholder('body', [40, 250, 880, 200]),
  )
  // The left mark ends at 80, which pushes the words in from 40. The field's middle is 180 + 150 =
  // 330, while that of the place is 350.
  const { x = 0, y = 0, h = 0, align } = between?.title ?? {}
  // In the middle of the field, and not of its place.
  expect([align, x >= 80, y + h / 2]).toEqual(['c', true, expect.closeTo(330)])
  expect(between).toMatchObject({ isShared: true, heading: near({ y: 20 }) })
  expect(await quoteOn([], placeholder('title', said))).toBeUndefined()
})

test('where a program made up the layouts, quotes stand on the page that has a single statement in its middle', async () => {
  const statement = 'One sentence that all of them should take home with them.'
  const quoteOn = async (...shapes: string[]) => {
    const { master, ...rest } = design('m', { obj: [] })
    // An empty layout under a master without text styles models a deck whose layouts a program
    // made up.
    const bare = { ...rest, master: { ...master, xml: master.xml.replace(/<p:txStyles>.*<\/p:txStyles>/s, '') } }
    return (await framesOf(bare, [{ shapes: [placeholder('title')] }, { shapes }])).quote
  }
  const centred = (text: string, at: At) =>
    words(text, at).replace('<a:bodyPr', '<a:bodyPr anchor="ctr"').replace('<a:p>', '<a:p><a:pPr algn="ctr"/>')
  const middle: At = [240, 200, 480, 120]
  expect(await quoteOn(centred(statement, middle))).toMatchObject({ title: near({ x: 240, y: 200 }), isShared: true })
  // Each breaks one condition: 7 letters where more than 40 are needed, a centre 200 too far
  // right, and a second text.
  const others = [
    [centred('Results', middle)],
    [centred(statement, [440, 200, 480, 120])],
    [centred(statement, middle), words('A second text', [40, 400, 400, 60])],
  ]
  expect(await Promise.all(others.map(shapes => quoteOn(...shapes)))).toEqual(others.map(() => undefined))
})

test('without a page for quotes, they stand on the one for a single sentence, unless that holds more', async () => {
  const quoteOn = async (...shapes: string[]) => {
    const { layouts, ...rest } = design('m', { ...plain, blank: shapes })
    // Just m/blank gets the name that is looked for; another layout is called by its part.
    const named = layouts.map(({ xml, ...one }) => ({
      ...one,
      xml: xml.replace('name=""', `name="${one.part.replace('m/blank', 'Statement')}"`),
    }))
    return (await framesOf({ ...rest, layouts: named })).quote
  }
  const title = placeholder('title', [40, 100, 800, 300])
  expect(await quoteOn(title)).toMatchObject({ part: 'm/blank', title: near({ y: 100, h: 300 }), isShared: true })
  // The body is a second place for text, and the page may have just one.
  expect(await quoteOn(title, placeholder('body', [40, 420, 800, 60]))).toBeUndefined()
})
