/*
 * Builds small designs and decks by hand and reads the lines that `describeDesigns` makes of them.
 * The lines are matched by their wording, so a sentence changed there may have to change here,
 * too. The first two tests share `designs` and `slidesOn`: the layout of a slide is matched with
 * the `part` of a design, and the links of the first slide with the picture of "Photo". The later
 * tests bring their own designs.
 */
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

/**
 * Parts are named by position, so the first slide is the `s1` of the cover design. It alone links
 * `barn.jpg`, which is also the picture of "Photo".
 */
const slidesOn = (...layouts: string[]) =>
  layouts.map((layout, i) => ({ part: `s${i + 1}`, layout, rels: { r: i === 0 ? 'barn.jpg' : '' }, xml: '' }))

test('of a talk that was given, the model hears how it ended, which picture it shows twice, and last what its people never use', () => {
  // Ten slides are enough for the warning about unused designs. None is on "plain", and the last
  // shares its layout with the second, so "Chapter" is taken for the last page because of its
  // name.
  const slides = slidesOn('cover', 'chapter', ...Array.from({ length: 7 }, () => 'photo'), 'chapter')
  // The line on the cover and the last page is told before those on single designs, so it comes
  // out first.
  const [ends, ...told] = describeDesigns(designs, { slides }).filter(line => /^ {2}(Take for|-|Its people)/.test(line))
  expect(ends).toContain('Take for the cover "slide 1" and for the last page "Chapter", and no other design there')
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
    // With five slides "Plain" already counts as unused, but they are too few for the warning.
    // "Photo" can't close a deck as it holds a picture, and "Chapter" doesn't where the slide
    // before has the same layout.
    const told = describeDesigns(designs, { slides: slidesOn('cover', 'photo', 'photo', 'chapter', last) }).join('\n')
    expect(told).toContain('(also for a last page, if no design is made for one)')
    expect(told).not.toContain('do without')
  }
})

test('the labels of a picture are told one by one and are no form for steps, and a ring is told as one', () => {
  const text = (order: number, prompt: string) => ({ kind: 'text' as const, order, letters: 20, prompt })
  const places = [title, ...['Lamp', 'Door', 'Bowl'].map((label, i) => text(i + 1, label))]
  const form = { name: 'slide 2', part: 'plain', slide: 's2', isForm: true, parts: [[1], [2], [3]], places }
  const told = describeDesigns([{ ...form, labelsOf: 'Feeding machine' }]).join('\n')
  expect(told).toMatch(/"Lamp".*"Door".*"Bowl".*only for details of its picture "Feeding machine"/)
  // Without `labelsOf`, the same design counts as a form again.
  expect([told, describeDesigns([form]).join('\n')].map(all => all.includes('Its people have drawn'))).toEqual([
    false,
    true,
  ])
  const ring = { kind: 'chart', order: 1, letters: 0, extent: { w: 90, h: 90 }, roundChart: 'ring' } as const
  expect(describeDesigns([{ ...form, parts: undefined, places: [title, ring] }]).at(-1)).toContain(
    'a ring (90 × 90 px; draw yours as {svg}',
  )
})

test('places that come again in the same order are told once, and one for content with its size', () => {
  const content: DesignPlace = { kind: 'content', order: 3, letters: 400 }
  const person: DesignPlace[] = [
    { kind: 'picture', order: 1, letters: 0, extent: { w: 90, h: 90 } },
    { kind: 'text', order: 2, letters: 30 },
  ]
  // The count has to begin after the title and stop before the content.
  const places = [title, ...person, ...person, ...person, { ...content, area: { w: 500, h: 300 } }]
  expect(describeDesigns([{ name: 'Team', part: 't', places }]).at(-1)).toContain(
    'title (40) · 3 × (picture (90 × 90 px), text (30)) · content (400, 500 × 300 px)',
  )
})

test('whom to ask is told to the letter, and other words are cut', () => {
  const [ann, long] = [
    'Ann Lee, partner\nann.lee@owls.example\n+44 1632 960 237',
    'What owls eat in winter, and where they find it',
  ]
  const places = [
    title,
    ...[ann, long].map((prompt, i) => ({ kind: 'text' as const, order: i + 1, letters: i ? 30 : 90, prompt })),
  ]
  // The first text has 54 characters and would be cut at 40 if it didn't say whom to ask.
  const told = describeDesigns([{ name: 'Contact', part: 'c', places }], { slides: [] }).at(-1)
  expect(told).toContain(JSON.stringify(ann))
  // The company's own words fit, whatever their place looks like.
  expect(told).toContain('(47)')
  expect(told).not.toContain(long)
})
