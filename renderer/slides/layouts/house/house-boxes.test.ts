/*
 * Checks that inHouseBoxes rebuilds a four-place design slide as a comparison only when its layout
 * is listed as idle and its places hold plain headings and bullets.
 */
import { expect, test } from 'vitest'
import type { SlideOf } from '../../../../shared/slides/deck'
import type { DesignFrame } from '../../../../shared/slides/template-designs'
import { inHouseBoxes } from './house-boxes'

const slide: SlideOf<'design'> = {
  layout: 'design',
  design: 'Comparison',
  title: 'Owls',
  subtitle: 'At home',
  places: [{ text: 'Night' }, { bullets: ['They hunt'] }, { text: 'Day' }, { bullets: ['They sleep'] }],
}
/**
 * The cast is enough because only frame.part is read from the design.
 */
const design = { frame: { part: 'a' }, places: [] } as unknown as DesignFrame

test('a comparison stands in the boxes of a company whose own slides leave its layout aside', () => {
  const idle = { idleComparisons: ['a'] }
  const columns = [
    { heading: 'Night', points: ['They hunt'] },
    { heading: 'Day', points: ['They sleep'] },
  ]
  expect(inHouseBoxes(slide, idle, design)).toMatchObject({
    layout: 'comparison',
    title: 'Owls',
    subtitle: 'At home',
    columns,
  })
  // A table in place of the first bullets leaves one valid column, which is too few, so the slide
  // comes back as it was.
  const withTable = { ...slide, places: slide.places?.with(1, { table: { rows: [['A']] } }) }
  expect([inHouseBoxes(slide, {}, design), inHouseBoxes(withTable, idle, design)]).toEqual([slide, withTable])
})
