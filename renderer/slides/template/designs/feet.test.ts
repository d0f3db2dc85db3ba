import { expect, test } from 'vitest'
import { paint } from '../template.fixture'
import { missingFeet, standingWords } from './feet'

test("a house's words at the foot are spaced as its file has them, and those of a talk go", () => {
  expect(['Owl Ltd  |  Sales', 'Presented by Ann Li'].map(standingWords)).toEqual(['Owl Ltd  |  Sales', ''])
})

test('where a picture covers the usual place of a footer, it stands where the layout of that slide has it', async () => {
  const foot = { x: 40, y: 500, w: 300, h: 20 }
  const photograph = { t: 'image', src: '', x: 0, y: 0, w: 320, h: 540 } as const
  const stands = async (...under: (typeof photograph)[]) =>
    missingFeet({ places: [], ownFoot: { ...foot, x: 360 } }, { foot }, await paint(under))?.foot?.x
  expect([await stands(), await stands(photograph)]).toEqual([40, 360])
})
