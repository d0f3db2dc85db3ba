/*
 * Checks that code which grows step by step ends up as the same HTML as code coloured whole, and
 * that an unknown language gives escaped text.
 */
import { beforeAll, expect, test } from 'vitest'
import { CodePainter, highlightCode, highlighter } from './highlight'

// Until the library is there, `paint` returns the escaped code as one piece, and there would be
// nothing to compare.
beforeAll(() => highlighter.ready)

const python = Array.from({ length: 90 }, (_, i) => `def f${i}(x):\n    """Says\n    def nothing"""\n    return ${i}`)
/**
 * The style element takes 92 lines, so a cut after 60 falls inside it and the piece has to grow to
 * 120.
 */
const page = [
  '<style>',
  ...python.map((_, i) => `.a${i} { color: red }`),
  '</style>',
  ...python.map(() => '<p class="x">'),
]

test.each([
  ['python', python.join('\n')],
  ['html', page.join('\n')],
])('long %s is coloured in pieces just as in one go', (language, code) => {
  const painter = new CodePainter()
  let pieces: string[] = []
  for (let length = 0; length < code.length; length += 301) pieces = painter.paint(code.slice(0, length), language)
  const finished = pieces[0]
  pieces = painter.paint(code, language)
  const whole = highlighter.current?.highlight(code, language === 'html' ? 'xml' : language).value
  expect(pieces.join('') === whole).toBe(true)
  expect(pieces.length).toBeGreaterThan(1)
  expect(pieces[0]).toBe(finished)
})

test('code in an unknown language is text', () => {
  expect(highlightCode('<b>&</b>', 'klingon')).toBe('&lt;b&gt;&amp;&lt;/b&gt;')
})
