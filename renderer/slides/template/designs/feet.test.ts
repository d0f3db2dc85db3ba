import { expect, test } from 'vitest'
import { standingWords } from './feet'

test("a house's words at the foot are spaced as its file has them, and those of a talk go", () => {
  expect(['Owl Ltd  |  Sales', 'Presented by Ann Li'].map(standingWords)).toEqual(['Owl Ltd  |  Sales', ''])
})
