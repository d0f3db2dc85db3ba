/*
 * Checks on which side of a graph its explanation stands, using stub slides that hold one text and
 * one drawn group each. No template slides are passed, so only drawn groups can count as graphs
 * here.
 */
import { expect, test } from 'vitest'
import type { Box } from '../../../../../shared/slides/elements'
import type { ExampleSlide, SlidePiece } from '../example-slide'
import { hasChartsLast } from './charts-last'

/**
 * With 37 characters this is above the 30 that a text must exceed to count as an explanation.
 */
const text = 'What the figures beside it are to say'
const wordsAt = (box: Box) => ({ words: [{ text, box }] }) as unknown as SlidePiece
/**
 * The rows use 30 and 2 strokes, on either side of the 16 from which a drawing passes for a graph.
 */
const drawnAt = (box: Box, strokes: number) =>
  ({ words: [], look: { box, els: Array(strokes).fill({ t: 'line' }) } }) as unknown as SlidePiece

test.each<[string, SlidePiece[][], boolean]>([
  ['at the left of a graph that was drawn', [[wordsAt(at(40)), drawnAt(at(400), 30)]], true],
  [
    'at either side',
    [
      [wordsAt(at(40)), drawnAt(at(400), 30)],
      [wordsAt(at(400)), drawnAt(at(40), 30)],
    ],
    false,
  ],
  ['beside a box', [[wordsAt(at(40)), drawnAt(at(400), 2)]], false],
])('a house explains its charts %s', (_, slides, isLast) => {
  const examples = slides.map(pieces => ({ part: 'slide1', pieces }) as unknown as ExampleSlide)
  expect(hasChartsLast({ slides: [] }, examples)).toBe(isLast)
})

/**
 * It must stay a function declaration: the table above calls it while the module loads, which
 * works only because declarations are hoisted.
 */
function at(x: number): Box {
  return { x, y: 100, w: 300, h: 200 }
}
