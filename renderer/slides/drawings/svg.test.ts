/*
 * Decodes the picture's data URL and matches its text, to check which typefaces and deck variables
 * end up in it. The second test holds a frame's HTML to the same expectation.
 */
import { expect, test } from 'vitest'
import { deckThemes } from '../../../shared/slides/themes'
import { drawingHtml } from './drawing'
import { svgDataUrl } from './svg'

test('a drawing may name typefaces that this computer lacks, and as a whole has only those of its deck', () => {
  const { clarity } = deckThemes
  const theme = { ...clarity, head: { ...clarity.head, latin: 'Arial Narrow' } }
  const drawn = (face: string) => {
    const label = `<text style="fill:red;font-family:Bookman">a</text><text font-family="'Palatino Linotype'">b</text>`
    const svg = `<svg viewBox="0 0 9 9" font-family="${face}"><style>.a{font-family:"Century"}</style>${label}</svg>`
    return decodeURIComponent(svgDataUrl(svg, theme))
  }
  expect(drawn('Arial Narrow, Arial')).toMatch(
    /<svg[^>]* style="font-family:'Arial Narrow', 'Liberation Sans Narrow'.*\.a\{font-family:'Century', C059.*fill:red;font-family:'Bookman', 'URW Bookman'.*font-family="'Palatino Linotype', P052/s,
  )
  // Arial alone isn't the deck's Arial Narrow, so the root gets no style, and the picture's own
  // `svg` rule with the body font outranks its attribute.
  expect(drawn('Arial')).not.toMatch(/<svg[^>]* style=/)
})

test('what a model draws may use the colours and typefaces of its deck by their names', () => {
  const theme = { ...deckThemes.clarity, body: { ...deckThemes.clarity.body, css: 'Plain' } }
  const code = '<svg viewBox="0 0 9 9"><rect fill="var(--surface)"/></svg>'
  for (const drawn of [
    decodeURIComponent(svgDataUrl(code, theme)),
    drawingHtml({ kind: 'html', code, w: 9, h: 9 }, theme),
  ])
    expect(drawn).toMatch(/--surface: #F2F5F9.*--body-font: Plain/s)
})
