import { expect, test } from 'vitest'
import type { DesignPlace, NamedDesign } from '../../../../../shared/slides/template-designs'
import { describeDesigns } from './describe-designs'

const title: DesignPlace = { kind: 'title', order: 0, letters: 40 }
const photo = { kind: 'picture', order: 1, letters: 0, extent: { w: 90, h: 60 }, housePicture: 'barn.jpg' } as const
const designs: NamedDesign[] = [
  { name: 'slide 1', part: 'cover', slide: 's1', end: 'cover', places: [title] },
  { name: 'Plain', part: 'plain', places: [title, { kind: 'content', order: 1, letters: 400 }] },
  { name: 'Photo', part: 'photo', places: [title, photo] },
  { name: 'Chapter', part: 'chapter', places: [title, { kind: 'text', order: 1, letters: 90 }] },
]

const slidesOn = (...layouts: string[]) =>
  layouts.map((layout, i) => ({ part: `s${i + 1}`, layout, rels: { r: i === 0 ? 'barn.jpg' : '' }, xml: '' }))

test('of a talk that was given, the model hears how it ended, which picture it shows twice, and last what its people never use', () => {
  const slides = slidesOn('cover', 'chapter', ...Array.from({ length: 7 }, () => 'photo'), 'chapter')
  const [ends, ...told] = describeDesigns(designs, { slides }).filter(line => /^ {2}(Take|-|Its people)/.test(line))
  expect(ends).toContain('Take for the cover "slide 1" and for the last page "Chapter", and no other design')
  expect(told.map(line => line.split(/: | these/)[0])).toEqual([
    '  - "slide 1"',
    '  - "Photo"',
    '  - "Chapter"',
    '  Its people do without',
    '  - "Plain"',
  ])
  expect(told[1]).toContain('"" keeps its own) · "slide 1" shows the same picture')
})

test('a file that only shows how it is meant says nothing against the rest of its designs', () => {
  // Its last slide may be one of several alike.
  for (const last of ['photo', 'chapter']) {
    const told = describeDesigns(designs, { slides: slidesOn('cover', 'photo', 'photo', 'chapter', last) }).join('\n')
    expect(told).toContain('(also for a last page, if no design is made for one)')
    expect(told).not.toContain('do without')
  }
})
