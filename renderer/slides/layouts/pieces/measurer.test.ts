/*
 * Checks the widening of words with a fake canvas on which two typefaces alone have a width of
 * their own.
 */
import { expect, test, vi } from 'vitest'

test('without a typeface and any of its widths, words are taken to be wider than they are here', async () => {
  const here = ['Carlito', 'Liberation Sans']
  const pen = {
    font: '',
    measureText: () => ({ width: here.some(face => pen.font.includes(face)) ? 900 : 800 }),
  }
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(pen as never)
  // Imported only now, so that the module loads with the fake canvas in place.
  const { wideningOf } = await import('./measurer')
  // Calibri and Arial aren't found themselves, but their twins of the same widths are.
  expect(['Calibri', 'Arial', 'Carlito', 'Segoe UI'].map(wideningOf)).toEqual([1, 1, 1, 1.06])
})
