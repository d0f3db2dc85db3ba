/*
 * Checks which design usualDesign finds for slides without one, in a light template that has a
 * dark one among its others.
 */
import { expect, test } from 'vitest'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { TemplateParts } from '../../../shared/slides/template'
import type { NamedDesign } from '../../../shared/slides/template-designs'
import { design, plain } from '../template/template.fixture'
import { usualDesign } from './deck-designs'

test('slides that choose no design stand on the dark pages of the others, but not on a page for chapters', () => {
  const template = {
    ...design('light', plain),
    others: [design('dark', { secHead: [], titleOnly: [], obj: [] })],
    designs: [
      { name: 'Chapter', part: 'dark/secHead' },
      { name: 'Title only', part: 'dark/titleOnly' },
      { name: 'Text', part: 'dark/obj' },
    ].map((one): NamedDesign => ({ ...one, places: [{ kind: 'title', order: 0, letters: 80 }] })),
  } as unknown as TemplateParts
  const content = { part: 'light/obj', name: '', role: 'content' as const, under: [] }
  const usualOf = (...names: string[]) => {
    const slides = names.map(name => ({ layout: 'design' as const, design: name, title: 'Owls' }))
    // Neither end counts: the last slide is cut off, and the first is only compared with the
    // others as the cover.
    const ends = { layout: 'title' as const, title: 'Owls' }
    return usualDesign({ title: 'Owls', slides: [ends, ...slides, ends] } as DeckSpec, template, { content })?.name
  }
  // Chapters say nothing of the pages between, which leaves a single slide with Text, and it takes
  // two.
  expect(usualOf('Chapter', 'Text', 'Chapter')).toBeUndefined()
  // Chapter comes first in the list but is for few words, so the next one is taken.
  expect(usualOf('Chapter', 'Text', 'Text')).toBe('Title only')
})
