/*
 * Feeds small tables of plain strings to withSums and compares the positions, counted from 0, of
 * the rows that come back marked as sums. The tables vary in what decides this: whether the last
 * row adds up, which rows are stressed with double stars, and whether a match may be chance. The
 * rows carry cells alone, without header or hi.
 */
import { expect, test } from 'vitest'
import { withSums } from './table-sums'

// With two parts all figures have to match, so 3.5 + 4 against 3.7 rules out the first table. With
// three parts half is enough: 12 + 9 + 20 = 41 carries the third, although 4 + 3 + 2 isn't 3.
test.each<[string, string[][], number[]]>([
  [
    'whatever it is called',
    [
      ['North', '1,200', '3.5'],
      ['South', '900', '4'],
      ['Barnowl', '2,100', '3.7'],
    ],
    [],
  ],
  [
    'where all of its figures add up',
    [
      ['North', '1,200', '12,5 %'],
      ['South', '900', '87,5 %'],
      ['Barnowl', '2.100', '100 %'],
    ],
    [2],
  ],
  [
    'in one column of several rows',
    [
      ['A', '£12', '4'],
      ['B', '£9', '3'],
      ['C', '£20', '2'],
      ['All', '**£41**', '3'],
    ],
    [3],
  ],
  [
    'also between others, with what remains below it',
    [
      ['Tickets', '30'],
      ['Gifts', '12'],
      ['**In**', '**42**'],
      ['Rent', '20'],
      ['Staff', '15'],
      ['**Out**', '**35**'],
      ['**Left**', '**7**'],
    ],
    [2, 5, 6],
  ],
  [
    'and with it what is stressed alike, but no name of a group',
    [
      ['**Once**', ''],
      ['Plan', '30'],
      ['Build', '12'],
      ['**Fixed**', '**42**'],
      ['A year', '20'],
      ['**Five years**', '**142**'],
    ],
    [3, 5],
  ],
  [
    'but not in a ranking',
    [
      ['1', 'Owl', '1'],
      ['2', 'Bat', '2'],
      ['3', 'Cat', '3'],
    ],
    [],
  ],
  [
    'nor by chance',
    [
      ['A', '60', '2 s'],
      ['B', '60', '4 s'],
      ['C', '60', '5 s'],
      ['D', '48', '11 s'],
      ['E', '60', '3 s'],
    ],
    [],
  ],
  [
    'nor where only one of two columns of days adds up',
    [
      ['Call', '2 days', '1 day'],
      ['Visit', '16 days', '7 days'],
      ['Dried', '54 days', '45 days'],
      ['Paid', '72 days', '60 days'],
    ],
    [],
  ],
  [
    'nor in years',
    [
      ['Mill', '2014'],
      ['Barn', '2016'],
      ['Shed', '2021'],
    ],
    [],
  ],
])('a sum is known %s', (_, rows, sums) => {
  const found = withSums(rows.map(cells => ({ cells })))
  expect(found.flatMap(({ isSum }, i) => (isSum ? i : []))).toEqual(sums)
})
