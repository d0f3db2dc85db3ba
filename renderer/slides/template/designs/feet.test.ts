/*
 * Paints small grounds and checks which footer or number missingFeet still places on them, and
 * which words of an old footer standingWords keeps.
 */
import { expect, test } from 'vitest'
import { paint } from '../template.fixture'
import { missingFeet, standingWords } from './feet'

test("a house's words at the foot are spaced as its file has them, and those of a talk go", () => {
  const feet = ['Owl Ltd  |  Sales', 'Owl Ltd | Investor presentation', 'Presented by Ann Li']
  expect(feet.map(standingWords)).toEqual(['Owl Ltd  |  Sales', 'Owl Ltd', ''])
})

test('where a picture covers the usual place of a footer, it stands where the layout of that slide has it', async () => {
  // It spans x 40 to 340 and the picture 0 to 320, so the usual place is no longer even; from 360
  // on, the page is free.
  const foot = { x: 40, y: 500, w: 300, h: 20 }
  const photograph = { t: 'image', src: '', x: 0, y: 0, w: 320, h: 540 } as const
  const stands = async (...under: (typeof photograph)[]) =>
    missingFeet({ places: [], ownFoot: { ...foot, x: 360 } }, { foot }, await paint(under))?.foot?.x
  expect([await stands(), await stands(photograph)]).toEqual([40, 360])
})

test('a number that the usual page shows is left out where it would be dark on a dark strip, and stays as pale as its house wants it on paper', async () => {
  const strip = (fill: string) => paint([{ t: 'rect', x: 0, y: 480, w: 960, h: 60, fill }])
  const isShown = async (color: string, fill: string) =>
    !!missingFeet({ places: [] }, { num: { x: 860, y: 500, w: 60, h: 20, color } }, await strip(fill))?.num
  // Without `colors`, white counts as the paper. The grey has a contrast of about 2.6 there, which
  // lowers its limit to about 2.35; the blue reaches only about 2.3 on the first strip.
  const shown = [isShown('#0E4D64', '#1F8A9C'), isShown('#0E4D64', '#CDEAEE'), isShown('#A0A0A0', '#FFFFFF')]
  expect(await Promise.all(shown)).toEqual([false, true, true])
})
