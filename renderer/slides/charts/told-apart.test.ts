/*
 * Checks when toldApart replaces a wanted colour by a spare one, for thin lines.
 */
import { expect, test } from 'vitest'
import { toldApart } from './told-apart'

const [red, _teal, darkGrey, grey] = ['#C8502F', '#5E9C99', '#343F4A', '#6B7580']
const [yellow, navy, _maroon, _ochre] = ['#FFC629', '#12305E', '#8E2B2D', '#B98A37']

test('two thin lines are not both grey, unless one in a colour is picked out', () => {
  expect(toldApart([grey, darkGrey], [navy, red], true)).toEqual([grey, navy])
  // The picked yellow isn't returned, and the spare navy stays unused.
  expect(toldApart([grey, darkGrey], [navy], true, yellow)).toEqual([grey, darkGrey])
})
