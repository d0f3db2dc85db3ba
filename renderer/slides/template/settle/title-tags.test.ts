import { expect, test } from 'vitest'
import { block, placeholder } from '../../../../shared/office/template.fixture'
import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { layoutDeck } from '../../layouts'
import { design, framesOf } from '../template.fixture'

const yellow = 'F2C02C'
const [short, long] = ['Owls', 'Why owls fly at night and mice stay at home']
const slides: SlideSpec[] = [
  ...[short, long].map(title => ({ layout: 'bullets' as const, title, bullets: ['Mice', 'Voles'] })),
  { layout: 'statement', statement: 'Owls are never late.' },
]

async function _slidesWith(tag: string) {
  const places = [placeholder('title', [40, 10, 880, 64]), placeholder('body', [40, 110, 880, 380])]
  const house = design('m', { obj: [tag, ...places] })
  house.master.xml = house.master.xml.replace('algn="ctr"', 'algn="l"')
  const frames = await framesOf(house)
  const deck: DeckSpec = { title: 'Owls', theme: 'clarity', slides }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  return layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides.map(({ els }) => ({
    title: els.find(one => one.t === 'text' && one.name === 'Title'),
    more: els.find(one => one.name === 'Title Tag'),
    fills: els.flatMap(one => (one.t === 'rect' && one.fill) || []),
  }))
}

test.each<[string, object | undefined, ...string[]]>([
  ['as far as its content', { most: 920 }],
  ['up to a logo', { most: 592 }, block([620, 20, 60, 40], '113355')],
  ['not at all with a logo at its end', undefined, block([410, 20, 60, 40], '113355')],
])('a tag that ends with the place of its title grows %s', async (_, tag, ...drawn) => {
  const place = [placeholder('title', [40, 16, 340, 56]), placeholder('body', [40, 110, 880, 380])]
  const house = design('m', { obj: [...drawn, block([0, 16, 400, 56], yellow), ...place] })
  house.master.xml = house.master.xml.replace('algn="ctr"', 'algn="l"')
  const { title } = (await framesOf(house)).content
  expect(title?.tag).toEqual(tag && expect.objectContaining(tag))
})
