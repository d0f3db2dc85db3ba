/*
 * Builds decks from the levels of their points and checks when these count as headed.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet } from '../../../../../shared/office/template.fixture'
import { hasHeadedPoints } from './headed-points'

const lineAt = (level: number, end = '') =>
  `<a:p><a:pPr lvl="${level}"/><a:r><a:t>They hunt at night${end}</a:t></a:r></a:p>`

/**
 * A cover with an even list goes before the given ones, as the first slide isn't looked at.
 */
const deckWith = (end: string, ...lists: number[][]) => ({
  slides: [[0, 0, 0], ...lists].map((levels, i) => {
    const list = placeholder('body').replace(/<a:p>.*<\/a:p>/s, levels.map(level => lineAt(level, end)).join(''))
    return {
      part: `s${i}`,
      layout: 'layout',
      rels: {},
      xml: sheet('sld', [placeholder('title', undefined, 'Owls'), list]),
    }
  }),
})

const deckOf = (...lists: number[][]) => deckWith('', ...lists)

test('a deck has headed points where most of its lists begin with one that has others below it', () => {
  const [headed, even] = [
    [0, 1, 1],
    [0, 0, 1],
  ]
  expect(hasHeadedPoints(deckOf(headed, headed, even, headed, headed))).toBe(true)
  // Five slides with four headed lists are enough above; here four have the right levels, but a
  // full stop makes their first points sentences.
  expect(hasHeadedPoints(deckWith('.', headed, headed, headed, headed))).toBe(false)
  // Two of five are too few.
  expect(hasHeadedPoints(deckOf(headed, headed, even, even, even))).toBe(false)
})
