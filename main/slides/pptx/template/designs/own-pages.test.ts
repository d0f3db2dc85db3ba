/*
 * Checks which pages ownPages lists, and in what order, when two designs share a deck whose two
 * slides both use the layout of the first.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet } from '../../../../../shared/office/template.fixture'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import { ownPages } from './own-pages'

test('a model sees each design as the company’s slides have it, else with its prompts, and then their other slides', () => {
  const part = (name: string, kind: string) => ({ part: name, rels: {}, xml: sheet(kind, [placeholder('title')]) })
  const design = (name: string): NamedDesign => ({
    name,
    part: name,
    places: [
      { kind: 'title', order: 0, letters: 40 },
      { kind: 'text', order: 1, letters: 400, prompt: 'What the owls said' },
    ],
  })
  const pages = ownPages({
    theme: '',
    master: part('master', 'sldMaster'),
    layouts: [part('Points', 'sldLayout'), part('Voices', 'sldLayout')],
    others: [],
    media: {},
    size: { cx: 12192000, cy: 6858000 },
    designs: [design('Points'), design('Voices')],
    slides: ['s1', 's2'].map(name => ({ ...part(name, 'sld'), layout: 'Points' })),
  })
  // Neither design names a slide, so each takes the first slide on its layout, which gives Points
  // s1. Voices finds none and gets a page of ours, whose title is split off, so that only the
  // prompt is left in places. No design claims s2, so it comes last.
  expect(pages).toMatchObject([
    { name: 'Points', shows: 's1' },
    { name: 'Voices', shows: { design: 'Voices', places: [{ text: 'What the owls said' }] } },
    { name: "(can't be chosen)", shows: 's2' },
  ])
})
