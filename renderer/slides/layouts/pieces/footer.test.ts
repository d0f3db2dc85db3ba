/*
 * Runs the footer and the day of a slide through a fake measurer in which each letter is 5 wide,
 * so that the widths in the tests can be counted by hand. Both contexts hold just what these calls
 * need and are cast to the full type.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { dateElement, footerElements } from './footer'
import { layers } from './shapes'

test("a talk's long title is cut at the foot after a whole word, rather than set over the number, or left out", () => {
  const title = 'How owls come back to all twelve valleys by summer'
  const footerIn = (w: number) => {
    const foot = { x: 700, y: 500, w, h: 20, size: 10 }
    const context = {
      theme: pickDeckTheme({ theme: 'clarity' }),
      page: usualPage,
      contentFrame: { x: 40, w: 880 },
      frame: { role: 'content', under: [], foot },
      m: { width: ([para]: Parameters<typeof runsOf>) => 5 * runsOf(para).length },
      languages: {},
    } as unknown as LayoutContext
    // The frame has no places for a day or a number, so the footer is the first element, if there
    // is one.
    const [footer] = footerElements({ title, slides: [] }, 2, context)
    return footer?.t === 'text' ? footer.paras.map(runsOf).join() : undefined
  }
  // The title has 50 letters and is 250 wide. In 150, the cut one takes 26 × 5 = 130, and "twelve"
  // would bring it to 165. In 60, nothing is expected, though "How owls…" would take just 45.
  expect([400, 150, 60].map(footerIn)).toEqual([title, 'How owls come back to all…', undefined])
})

test("a day that is too long for the template's place there is written in figures", () => {
  const date = { x: 40, y: 500, w: 70, h: 20, size: 10, words: '9 juin 2026' }
  const context = {
    theme: pickDeckTheme({ theme: 'clarity' }),
    frame: { under: [], date },
    m: { width: ([para]: Parameters<typeof runsOf>) => 5 * runsOf(para).length },
    languages: { main: 'fr-FR' },
  } as unknown as LayoutContext
  // The first day takes 50 of the 70 and stays in words. The second would take 16 × 5 = 80, while
  // its figures take 50.
  const written = ['4 mai 2027', '18 décembre 2026'].flatMap(day => layers(dateElement(day, context)))
  expect(written).toMatchObject(['4 mai 2027', '18/12/2026'].map(text => ({ paras: [{ runs: [{ text }] }] })))
})

/**
 * It can stand below the tests, as they call it only once the whole module has been evaluated.
 */
const runsOf = ({ runs }: { runs: { text: string }[] }) => runsText(runs)
