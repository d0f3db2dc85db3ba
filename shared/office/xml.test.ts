/*
 * Parses one tag whose quoted values hold "=", ">" and other quotes, and checks that attributes
 * are found by whole names, with character code 49 read as "1".
 */
import { expect, test } from 'vitest'
import { attributeOf, elementsOf, parseXml } from './xml'

test('an attribute is told from words that look like one, in names and values', () => {
  const [sheet] = elementsOf(parseXml(`<sheet name="Cost, id = 3 > state='old'" sheetId = '7' r:id="rId&#49;" id=""/>`))
  const read = (name: string) => attributeOf(sheet?.attributes ?? '', name)
  expect(['name', 'id', 'r:id', 'sheetId', 'state'].map(read)).toEqual([
    "Cost, id = 3 > state='old'",
    '',
    'rId1',
    '7',
    undefined,
  ])
})
