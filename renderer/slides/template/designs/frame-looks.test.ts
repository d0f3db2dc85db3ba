/*
 * Compares a painted slide with its painted layout to see which feet feetBeside keeps.
 */
import { expect, test } from 'vitest'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { paint } from '../template.fixture'
import { feetBeside } from './frame-looks'

test("a footer on a slide's own photograph goes where it is lost there, and the number beside it stays", async () => {
  const lookAt = (x: number, color: string) =>
    ({ box: { x, y: 500, w: 200, h: 20 }, levels: [{ color }] }) as unknown as PlaceLook
  // It ends at x 400: the footers at 60 to 260 lie wholly on it, the number at 700 beside it.
  const photograph: SlideElement = { t: 'image', src: 'owl.jpg', x: 0, y: 0, w: 400, h: 540 }
  const [drawn, layout] = [await paint([photograph]), await paint([])]
  const [grey, black, number] = [lookAt(60, '#777777'), lookAt(60, '#000000'), lookAt(700, '#777777')]
  expect(feetBeside(drawn, layout, { footer: grey, number })).toEqual({ number })
  expect(feetBeside(drawn, layout, { footer: black }).footer).toBe(black)
  // With the photograph in the layout too, nothing has changed under the footer, so even grey
  // stays.
  expect(feetBeside(drawn, drawn, { footer: grey }).footer).toBe(grey)
})
