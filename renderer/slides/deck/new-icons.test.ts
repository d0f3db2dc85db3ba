import { expect, test } from 'vitest'
import { block, fill, placeholder, shape, sheet, words, xfrm } from '../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../shared/slides/deck'
import { usualPage } from '../../../shared/slides/elements'
import { readDesigns } from '../template/designs/read-designs'
import { design, paint, plain, rels } from '../template/template.fixture'
import { withNewIcons } from './new-icons'

/** Two parts with a star on a disc over the words of each. */
const slide = sheet('sld', [
  placeholder('title', [40, 20, 880, 60], 'Two'),
  ...[0, 1].flatMap(i => [
    shape(`${xfrm([100 + 400 * i, 120, 80, 80])}<a:prstGeom prst="ellipse"/>${fill('225544')}`),
    block([120 + 400 * i, 140, 40, 40], 'FFFFFF'),
    words('Owls', [60 + 400 * i, 220, 300, 60]),
  ]),
])
const parts = [[3], [6]]
const template = {
  ...design('m', plain),
  ...{ size: { cx: 12192000, cy: 6858000 }, others: [], media: {} },
  slides: [{ part: 's1', layout: 'm/obj', rels, xml: slide }],
  designs: [
    {
      name: 'slide 1',
      part: 'm/obj',
      slide: 's1',
      parts,
      places: [0, 3, 6].map(order => ({ kind: order ? ('text' as const) : ('title' as const), order, letters: 40 })),
      ...{ gone: [2, 5], oldIcons: [2, 5] },
    },
  ],
}

async function iconsFor(icons: string[]) {
  const slides = [
    { layout: 'design', design: 'slide 1', title: 'Two', places: [{ text: 'Owls' }, { text: 'Bats' }], icons },
  ]
  const job = await withNewIcons({ deck: { title: '', theme: 'clarity', slides } as unknown as DeckSpec, template })
  const [first] = job.deck.slides
  const name = (first?.layout === 'design' && first.design) || ''
  const read = (await readDesigns(job.template, { names: [name], frames: {}, page: usualPage }, paint)).get(name)
  const drawn = read?.behind?.flatMap(one => {
    const [, color] = (one.t === 'draw' && /fill="(#\w+)"/.exec(one.code)) || []
    return one.t === 'draw' ? [[one.x, one.y, one.w, color]] : []
  })
  return [drawn, [...job.faults.values()]]
}

test('each part of a finished slide has the icon that its new words ask for where the old one stood, in its colour', async () => {
  const [first, second] = [
    [117, 137, 46, '#FFFFFF'],
    [517, 137, 46, '#FFFFFF'],
  ]
  expect(await iconsFor(['ArrowUUpLeft', 'delivery truck'])).toEqual([[first, second], []])
  expect(await iconsFor(['truck'])).toEqual([[], [expect.stringContaining('needs 2 icons')]])
  expect(await iconsFor(['owlery', 'truck'])).toEqual([[first, second], [expect.stringContaining('"owlery"')]])
})
