/*
 * Checks the order in which places are drawn when words of one stand on another, and which plates
 * of empty places are still drawn for the words on them. The tests build their places with one
 * helper and compare the result with the elements or looks they put in.
 */
import { expect, test } from 'vitest'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { fieldsUnderWords, withWordsOnTop } from './under-words'

const placed = (t: 'text' | 'image', [x, y, w, h]: [number, number, number, number], plate?: 'panel') => {
  const box: Box = { x, y, w, h }
  const panel: SlideElement = { t: 'rect', ...box, fill: '#202020' }
  const look: PlaceLook = { kind: 'text', name: '', mark: {}, box, outer: box, levels: [], sample: '' }
  const element = { t, ...box } as SlideElement
  return plate ? { look: { ...look, plate: panel }, els: [panel, element] } : { look, els: [element] }
}

// The title covers 28,000 square points, the panel 194,400 and the photograph 518,400, so the
// order given is turned round. The picture that ends at x 500 doesn't reach the title at x 640,
// and there the order stays.
test('a photograph lies under the panel on it, and both under the title, as long as words stand there', () => {
  const title = placed('text', [640, 120, 280, 100])
  const panel = placed('text', [600, 0, 360, 540], 'panel')
  const photograph = placed('image', [0, 0, 960, 540])
  expect(withWordsOnTop([title, panel, photograph])).toEqual([photograph, panel, title].flatMap(({ els }) => els))
  const beside = placed('image', [0, 0, 500, 540])
  expect(withWordsOnTop([title, beside])).toEqual([title, beside].flatMap(({ els }) => els))
})

test('the panel of an empty place stays where a title stands on it', () => {
  const title = placed('text', [640, 120, 280, 100])
  const under = placed('text', [600, 0, 360, 540], 'panel')
  const beside = placed('text', [0, 0, 360, 540], 'panel')
  // Whether a place is empty is told by the identity of its look, so these must be the very
  // objects that the filled places hold.
  const places = [title, under, beside].map(({ look }) => look)
  expect(fieldsUnderWords(places, [title]).map(({ look }) => look)).toEqual([under.look])
  expect(fieldsUnderWords(places, [title, under])).toEqual([])
})
