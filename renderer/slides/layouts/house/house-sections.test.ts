/*
 * Checks the two ways in which a section can borrow another page: `asHouseSection` reuses the
 * design of the deck's cover, and `asSentence` rewrites the section as a statement. Both leave it
 * alone where the template has a real section page.
 */
import { expect, test } from 'vitest'
import type { SlideSpec } from '../../../../shared/slides/deck'
import type { DesignFrame } from '../../../../shared/slides/template-designs'
import { asHouseSection, asSentence } from './house-sections'

test("a section opens on the company's cover where it has no page for sections, and its name stays there", () => {
  const places = ['title', 'text', 'text', 'text'].map(kind => ({ kind }))
  // `asHouseSection` just needs `filled` to be there and doesn't call it, so an empty function
  // will do.
  const filled = new Map([['slide 1', { places, filled: () => ({}) } as unknown as DesignFrame]])
  const designs = { filled, houseNames: ['Owl Ltd'] }
  const cover: SlideSpec = {
    layout: 'design',
    design: 'slide 1',
    title: 'Owls',
    places: [{ text: 'Owl Ltd' }, { text: 'In spring' }, { text: 'May' }],
  }
  const section: SlideSpec = { layout: 'section', number: '02', title: 'Barns', subtitle: 'Where they live' }
  // The company's name is kept, the subtitle takes the first text place without it, and the
  // cover's date is dropped instead of being repeated.
  expect(asHouseSection(section, cover, {}, designs)).toMatchObject({
    design: 'slide 1',
    title: '02  Barns',
    places: [{ text: 'Owl Ltd' }, { text: 'Where they live' }, {}],
  })
  // Places that the cover left out count as empty, so the subtitle still finds the second one.
  const alone = { ...cover, places: [{ text: 'Owl Ltd' }] }
  expect(asHouseSection(section, alone, {}, designs)?.places).toEqual([
    { text: 'Owl Ltd' },
    { text: 'Where they live' },
    {},
  ])
  const own = { section: { part: 'a', name: '', role: 'section' as const, under: [] } }
  expect(asHouseSection(section, cover, own, designs)).toBeUndefined()
  expect(asHouseSection(section, { layout: 'title', title: 'Owls' }, {}, designs)).toBeUndefined()
})

test('or on its page for a single sentence, where it has one', () => {
  const section: SlideSpec = { layout: 'section', number: '02', title: 'Barns', subtitle: 'Where they live' }
  const designs = { filled: new Map(), forWords: { statement: 'One thought' } }
  const own = { part: 'a', name: '', role: 'section' as const, under: [] }
  const sentence = { layout: 'statement', statement: '02  Barns', source: 'Where they live' }
  // `isForLack` marks a section frame that doesn't count as a page of its own, so the statement's
  // page wins.
  expect(asSentence(section, { section: { ...own, isForLack: true } }, designs)).toMatchObject(sentence)
  // `toBe` checks that the very same slide comes back, not a copy.
  expect(asSentence(section, { section: own }, designs)).toBe(section)
  expect(asSentence(section, {}, { filled: new Map() })).toBe(section)
})
