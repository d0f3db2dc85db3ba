/*
 * Checks the text rules behind artifacts as tables of input and expected output: which code blocks
 * become a card, what title they get, and how diagram code is mended before it is drawn. The
 * functions under test take strings and return strings or null, so no page has to be rendered.
 */
import { expect, test } from 'vitest'
import { detectArtifactKind, guessArtifactTitle } from './artifact'
import { withQuotedLabels, withWholeNames } from './quoted-labels'

/**
 * Makes exactly count lines without a doctype, html or body tag, so that length alone decides
 * whether HTML gets a card.
 */
const lines = (count: number) => Array.from({ length: count }, () => '<p>').join('\n')

// The third column keeps the thresholds and the fourth drops them. HTML turns into a card between
// 13 and 14 lines; SVG needs 3, which the leading line break supplies in the xml row.
test.each([
  ['mermaid', 'graph TD', 'mermaid', 'mermaid'],
  ['html', lines(13), null, 'html'],
  ['html', lines(14), 'html', 'html'],
  ['HTML', '<!DOCTYPE html>', 'html', 'html'],
  ['svg', '<svg>\n</svg>', null, 'svg'],
  ['xml', '\n<svg>\n</svg>', 'svg', 'svg'],
  ['xml', '<note>\n</note>\n', null, null],
  ['python', lines(40), null, null],
])('%s code %j is shown as %s, and on request as %s', (language, code, card, preview) => {
  expect([detectArtifactKind(language, code), detectArtifactKind(language, code, false)]).toEqual([card, preview])
})

// The fallbacks are covered too: a blank title gives way to the h1, and "graphic" is no flow chart
// because the pattern wants a word boundary after "graph".
test.each([
  ['html', '<title>\n  </title><h1 class="a">Hello</h1>', 'Hello'],
  ['html', '<title>Salt &amp; pepper</title>', 'Salt & pepper'],
  ['html', '<p>', '网页'],
  ['mermaid', 'pie title Pets\n"Dogs": 3', '饼图'],
  ['mermaid', 'gantt\n  title  The plan', 'The plan'],
  ['mermaid', 'xychart-beta\ntitle "Sales"', 'Sales'],
  ['mermaid', 'graphic', '图表'],
] as const)('%s %j is called %s', (kind, code, title) => {
  expect(guessArtifactTitle(kind, code)).toBe(title)
})

test.each([
  ['A[Train (GPU)] --> B{ok? f(x)}', 'A["Train (GPU)"] --> B{"ok? f(x)"}'],
  ['A["f(x)"] -->|g(x)| B((a(1)))', 'A["f(x)"] -->|"g(x)"| B(("a(1)"))'],
  ['A[say "x"]:::red', 'A["say #quot;x#quot;"]:::red'],
  ['subgraph Train (GPU)\nend', 'subgraph "Train (GPU)"\nend'],
])('%j in a flow chart is written as %j', (code, quoted) => {
  expect(withQuotedLabels(`graph TD\n${code}`)).toBe(`graph TD\n${quoted}`)
})

// The expected text leaves out the first line, which the test puts back from the input: the
// diagram's opening line must come through unchanged, even "pie title 份额".
test.each([
  ['sequenceDiagram\nA->>B: 200 OK; a=#quot;x#quot;\nB->>A: ok;', 'A->>B: 200 OK#59; a=#quot;x#quot;\nB->>A: ok;'],
  [
    'xychart-beta\ntitle 销量\nx-axis [1月, "2月"]\ny-axis 万元 0 --> 9\nbar [3, 4]',
    'title "销量"\nx-axis ["1月", "2月"]\ny-axis "万元" 0 --> 9\nbar [3, 4]',
  ],
  [
    'quadrantChart\nx-axis Low (cheap) --> High\nquadrant-1 做\nA (1): [0.3, 0.6]',
    'x-axis "Low (cheap)" --> "High"\nquadrant-1 "做"\n"A (1)": [0.3, 0.6]',
  ],
  ['pie title 份额\n苹果 : 45\n"其他" : 55', '"苹果" : 45\n"其他" : 55'],
])('%j is mended', (code, mended) => {
  expect(withQuotedLabels(code)).toBe(`${code.split('\n', 1)[0]}\n${mended}`)
})

// Only the name with a space before its bracket changes; root((Plan)) and id(Maths) use brackets
// as node shapes and must stay.
test('a name in a mind map is shown with what stands behind it in brackets', () => {
  const code = 'mindmap\n  root((Plan))\n    Algebra (linear)\n    id(Maths)'
  expect(withWholeNames(code)).toBe(code.replace('Algebra (linear)', '["Algebra (linear)"]'))
})
