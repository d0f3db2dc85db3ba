/*
 * Builds small decks whose first slide is a cover and checks what of its drawing survives in the
 * new frames: a grouped logo in the ground of its layout, and a coloured block under the cover.
 */
import { expect, test } from 'vitest'
import { background, block, placeholder, words } from '../../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../../template.fixture'

test("the logo that a house drew on its cover from a plate and its name stays on a new one, and another line doesn't", async () => {
  const title = [placeholder('ctrTitle', [40, 200, 880, 100]), placeholder('subTitle', [40, 320, 880, 60])]
  const house = { ...design('m', { ...plain, title }, [], background('FFCD00')), houseNames: ['OWLS', 'Valley'] }
  const page = { shapes: [placeholder('title', undefined, 'Why'), placeholder('body', undefined, 'They see at night')] }
  // Plate, initial and names share one group, so they are judged together. The lone O counts as
  // initials and is passed over when the names are compared with the house's.
  const groundWith = async (...said: string[]) => {
    const names = said.map((name, i) => words(name, [90, 40 + 20 * i, 120, 20]))
    const drawn = [block([40, 40, 40, 40]), words('O', [40, 40, 40, 40]), ...names].join('')
    const shapes = [placeholder('ctrTitle', undefined, 'Nests'), `<p:grpSp><p:grpSpPr/>${drawn}</p:grpSp>`]
    const { habits } = await framesOf(house, [{ shapes, layout: 'm/title' }, page, page])
    return JSON.stringify(habits?.grounds['m/title'] ?? '')
  }
  expect(await groundWith('OWLS')).toMatch(/>O<.*>OWLS</)
  expect(await groundWith('OWLS', 'Valley')).toMatch(/>OWLS<.*>Valley</)
  expect(await groundWith('SPRING')).not.toContain('SPRING')
  // One foreign name is enough to lose the logo, as each name in the group must be one of the
  // house's.
  expect(await groundWith('OWLS', 'SPRING')).not.toContain('SPRING')
})

test('what a known cover draws stays on new ones, in however many texts it named speakers and dates', async () => {
  const shapes = [
    block([600, 0, 360, 540]),
    words('Why owls hoot', [40, 100, 500, 60], 40),
    ...Array.from({ length: 9 }, (_, i) => words(`Line ${i}`, [40, 200 + 30 * i, 300, 25])),
  ]
  const page = { shapes: [placeholder('title', undefined, 'Why'), placeholder('body', undefined, 'They see at night')] }
  // The cover has ten texts: more than the eight after which a slide counts as one to be read, but
  // within the twelve of a known cover. So the result hangs on the end alone.
  const underWith = async (end?: 'cover') => {
    const known = { name: 'slide 1', part: 'm/obj', slide: 'slide1', places: [], end }
    const { cover } = await framesOf({ ...design('m', plain), designs: [known] } as never, [
      { shapes },
      ...Array(5).fill(page),
    ])
    return cover?.under.length
  }
  expect([await underWith('cover'), await underWith()]).toEqual([1, 0])
})
