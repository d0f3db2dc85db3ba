import { expect, test } from 'vitest'
import type { SlideSpec } from '../../../../shared/slides/deck'
import type { DesignFrame } from '../../../../shared/slides/template-designs'
import { asHouseSection } from './house-sections'

test("a section opens on the company's cover where it has no page for sections, and its name stays there", () => {
  const filled = new Map([['slide 1', { filled: () => ({}) } as unknown as DesignFrame]])
  const designs = { filled, houseNames: ['Owl Ltd'] }
  const cover: SlideSpec = {
    layout: 'design',
    design: 'slide 1',
    title: 'Owls',
    places: [{ text: 'Owl Ltd' }, { text: 'In spring' }, { text: 'May' }],
  }
  const section: SlideSpec = { layout: 'section', number: '02', title: 'Barns', subtitle: 'Where they live' }
  expect(asHouseSection(section, cover, {}, designs)).toMatchObject({
    design: 'slide 1',
    title: '02  Barns',
    places: [{ text: 'Owl Ltd' }, { text: 'Where they live' }, {}],
  })
  const own = { section: { part: 'a', name: '', role: 'section' as const, under: [] } }
  expect(asHouseSection(section, cover, own, designs)).toBeUndefined()
  expect(asHouseSection(section, { layout: 'title', title: 'Owls' }, {}, designs)).toBeUndefined()
})
