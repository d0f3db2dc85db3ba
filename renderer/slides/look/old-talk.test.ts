/*
 * Runs the check for an old talk's title on a made-up deck of two slides, whose second always
 * reads "Trust | Owls of the valley", and compares which slides are warned of.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet } from '../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { LayoutResult } from '../../../shared/slides/elements'
import type { TemplateParts } from '../../../shared/slides/template'
import { tellOfOldTalk } from './old-talk'

test('a slide that names the old talk is told, unless the new deck is about the same', () => {
  const warningsOf = (title: string, old: string) => {
    const text = (words: string) => ({ t: 'text', paras: [{ runs: [{ text: words }] }] })
    const laid = { slides: [{ els: [text(title)] }, { els: [text('Trust | Owls of the valley')] }], warnings: [] }
    const xml = sheet('sld', [placeholder('ctrTitle', [0, 0, 9, 9], old)])
    const deck = { title, slides: [{ layout: 'title' }, { layout: 'bullets' }] } as unknown as DeckSpec
    const slides = [{ part: '', layout: '', rels: {}, xml }]
    tellOfOldTalk(laid as unknown as LayoutResult, deck, { slides } as unknown as TemplateParts)
    // The place stands before the first colon, so the wording of the advice may change freely.
    return (laid.warnings as string[]).map(warning => warning.split(':')[0])
  }
  expect(warningsOf('Moles', 'Owls of the valley')).toEqual(['slide 2 (bullets)'])
  // The deck itself names the old title, so the check ends before it reads slide 2.
  expect(warningsOf('Owls of the valley, again', 'Owls of the valley')).toEqual([])
  // Two words are too few to count as a talk's title.
  expect(warningsOf('Moles', 'Valley Trust')).toEqual([])
})
