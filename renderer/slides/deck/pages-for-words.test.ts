/*
 * Checks which layouts pagesForWords picks for quotes and for single sentences, using small
 * designs built by one helper that gives a prompt only to the first place.
 */
import { expect, test } from 'vitest'
import type { DesignPlaceKind, NamedDesign } from '../../../shared/slides/template-designs'
import { pagesForWords } from './pages-for-words'

const design = (name: string, prompt: string, ...kinds: DesignPlaceKind[]): NamedDesign => ({
  name,
  part: name,
  places: kinds.map((kind, order) => ({ kind, order, letters: 80, prompt: order > 0 ? '' : prompt })),
})

test('layouts for quotes and for one sentence are known by their names or by what is written in them, if they hold only words', () => {
  const usual = [
    design('Section', 'One sentence on this part', 'title', 'text'),
    design('Chart and key message', 'Title', 'title', 'chart', 'text'),
  ]
  // The result has both keys with undefined in them, which toEqual takes as equal to an empty
  // object; toStrictEqual would fail here.
  expect(pagesForWords(usual)).toEqual({})
  const named = [design('Zitat', '', 'title', 'text'), design('Merksatz', '', 'title')]
  expect(pagesForWords([...usual, ...named])).toEqual({ quote: 'Zitat', statement: 'Merksatz' })
  expect(pagesForWords([design('Page 7', 'One sentence to remember', 'title', 'text')]).statement).toBe('Page 7')
})
