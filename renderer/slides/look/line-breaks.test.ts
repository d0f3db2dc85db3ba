/*
 * Checks `wellBroken` with a measurer that just counts letters, so every line break can be worked
 * out by hand. Each test puts one paragraph in a text element and looks at the runs that come
 * back. The measurer breaks lines only after plain spaces and hyphens, so the no-break ones
 * (U+00A0, U+2011) hold words together in it.
 */
import { expect, test } from 'vitest'
import type { TextElement, TextPara } from '../../../shared/slides/elements'
import { runsText } from '../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../shared/slides/themes'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { wellBroken } from './line-breaks'

/** Letters are half as wide as high. */
const m = {
  width: ([para]: TextPara[], { size }: TextElement) => 0.5 * size * runsText(para?.runs ?? []).length,
  // The line being filled is first in the list, and a space at its end takes no room. At width 380
  // and size 20, 38 letters fit.
  text: ([para]: TextPara[], w: number, { size, line }: TextElement) => {
    const room = (2 * w) / size
    const lines = runsText(para?.runs ?? [])
      .split(/(?<=[ -])/)
      .reduce<string[]>(([last = '', ...others], word) => {
        const longer = last + word
        return longer.trimEnd().length > room ? [word, last, ...others] : [longer, ...others]
      }, [])
    return { h: line * lines.length }
  },
} as unknown as TextMeasurer

test('a few centred words have lines of about one length, while those of a list only keep the last word from being alone', () => {
  const brokenAs = (align: 'c' | 'l', text: string) => {
    const place = { x: 0, y: 0, w: 380, h: 200, size: 20, line: 24, font: 'body' as const, color: '#000000' }
    const element: TextElement = { t: 'text', ...place, paras: [{ align, runs: [{ text }] }] }
    const [para] = wellBroken(element, { theme: pickDeckTheme({}), m }, false)
    return runsText(para?.runs ?? []).replaceAll('\u00a0', '_')
  }
  // These 42 letters leave "night" alone on a second line. Centred, they become lines of 18 and 23
  // letters, in a list of 33 and 8.
  const words = 'Half full. Gardens and pools only at night'
  expect(brokenAs('c', words)).toBe('Half full. Gardens and_pools_only_at_night')
  expect(brokenAs('l', words)).toBe('Half full. Gardens and pools only at_night')
})

test('words stand as far apart as others where they are held together and the typeface has narrow spaces for that', () => {
  // A no-break space is 4 narrower here, more than the 0.6 (3% of size 20) that is let pass.
  const narrow = {
    ...m,
    width: (paras: TextPara[], style: TextElement) =>
      m.width(paras, style) - 4 * (runsText(paras[0]?.runs ?? []).split('\u00a0').length - 1),
  } as unknown as TextMeasurer
  const place = { x: 0, y: 0, w: 380, h: 200, size: 20, line: 24, font: 'body' as const, color: '#000000' }
  const element: TextElement = { t: 'text', ...place, paras: [{ runs: [{ text: 'Open 8\u00a0h a day' }] }] }
  const broken = () => wellBroken(element, { theme: pickDeckTheme({}), m: narrow }, false)
  const runs = [{ text: 'Open 8' }, { text: '\u00a0', letter: 4 }, { text: 'h a day' }]
  expect(broken()).toEqual([{ runs }])
  // A run that is just a no-break space is left as it is, or a second pass would make its `letter`
  // 8.
  element.paras = broken()
  expect(broken()).toEqual([{ runs }])
})

test('a word such as "4-week" stays whole where other words move to its line', () => {
  const place = { x: 0, y: 0, w: 250, h: 72, size: 20, line: 24, font: 'body' as const, color: '#000000' }
  // With 25 letters to a line, "weeks, after a 4-week" fits at first, so the hyphen is made firm
  // only after other words are held.
  const paras = [{ runs: [{ text: 'One tablet a day for 12 weeks, after a 4-week baseline' }] }]
  const [para] = wellBroken({ t: 'text', ...place, paras }, { theme: pickDeckTheme({}), m }, false)
  expect(runsText(para?.runs ?? [])).toContain('4\u2011week')
})
