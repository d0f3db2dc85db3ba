import { expect, test } from 'vitest'
import { toldApart, withStrongest } from './told-apart'

const [red, teal, darkGrey, grey] = ['#C8502F', '#5E9C99', '#343F4A', '#6B7580']
const [yellow, navy, maroon, ochre] = ['#FFC629', '#12305E', '#8E2B2D', '#B98A37']

test.each([
  ['red before a dark grey', [red, darkGrey], [darkGrey, red]],
  ['red before a dull green', [red, teal], [teal, red]],
  ['a deep red before ochre', [maroon, ochre], [ochre, maroon]],
  ['but not yellow on white before blue', [yellow, navy], [yellow, navy]],
])('the series that counts is seen first: %s', (_, colors, expected) => {
  expect(withStrongest(colors, 1, '#FFFFFF', teal)).toEqual(expected)
})

test('the first keeps the main colour of a house, but not its grey or one that only its charts begin with', () => {
  expect(withStrongest([teal, red], 0, '#FFFFFF', teal)).toEqual([teal, red])
  expect(withStrongest([teal, red], 0, '#FFFFFF', red)).toEqual([red, teal])
  expect(withStrongest([grey, red], 0, '#FFFFFF', grey)).toEqual([red, grey])
})

test('two thin lines are not both grey, unless one in a colour is picked out', () => {
  expect(toldApart([grey, darkGrey], [navy, red], true)).toEqual([grey, navy])
  expect(toldApart([grey, darkGrey], [navy], true, yellow)).toEqual([grey, darkGrey])
})
