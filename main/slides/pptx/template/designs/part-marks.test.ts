/*
 * Checks two readers of what belongs to one talk or document: marksOfParts, which compares rows of
 * short words across slides, and documentNumberIn, which looks at a master.
 */
import { expect, test } from 'vitest'
import { fill, shape, sheet, textBody, xfrm } from '../../../../../shared/office/template.fixture'
import { documentNumberIn } from './document-number'
import { marksOfParts } from './part-marks'

test('words in a row of which each slide has another in colour name the parts of its talk', () => {
  const slidesWith = (picked: number[]) =>
    picked.map(part => {
      const marks = ['Why', 'How', 'When'].map((word, i) =>
        shape(`${xfrm([700 + 60 * i, 20, 50, 20])}${fill(i === part ? '4B1F45' : 'EEEEEE')}`, textBody(word, 10)),
      )
      // It has the level and colour of a picked mark, so only its distance from the row keeps it
      // out of the result.
      const day = shape(`${xfrm([40, 20, 90, 20])}${fill('4B1F45')}`, textBody('May', 10))
      return { xml: sheet('sld', [...marks, day]) }
    })
  // All five slides have the same row, above the minimum of four, and the picked place varies
  // between 0, 1 and 2.
  expect(marksOfParts(slidesWith([0, 0, 1, 1, 2]))).toBe('Why How When')
  // That is no more than an ornament.
  expect(marksOfParts(slidesWith([1, 1, 1, 1, 1]))).toBeUndefined()
})

test('the number of one document on a master is told from what the house has there for good', () => {
  const inMaster = (...said: string[]) => {
    const shapes = said.map(words => shape(xfrm([20, 500, 90, 20]), textBody(words, 8)))
    return documentNumberIn({ master: { part: '', rels: {}, xml: sheet('sldMaster', shapes) }, layouts: [] })
  }
  for (const number of ['QM-3381 / Rev. D', 'AM-2417 / C', 'Spec 7, Version 2']) expect(inMaster(number)).toBe(number)
  // These stand on one master together, so a single one taken for a document number fails the
  // test.
  expect(inMaster('ISO 9001', 'HRB 20417', 'Est. 1998', 'Issues and answers', 'Tel. 0711 20417')).toBeUndefined()
})
