/*
 * Checks splitSubtitleLines in two steps: first where a text is broken into lines, with the times
 * ignored, then how those lines divide the time of the stretch they were heard in.
 */
import { expect, test } from 'vitest'
import { splitSubtitleLines } from './subtitle-lines'

const han = (count: number) => '字'.repeat(count)
const words = (count: number) => Array(count).fill('word').join(' ')

test.each<[string, string, string[]]>([
  ['nothing heard', ' \n', []],
  ['a short text', ' Hello,\n world ', ['Hello, world']],
  ['English breaks between words', words(20), [words(17), words(3)]],
  ['Chinese breaks after marks', `${han(10)}， ${han(10)}。${han(10)}！`, [`${han(10)}，${han(10)}。`, `${han(10)}！`]],
  [
    'numbers and addresses stay whole',
    `${words(16)} 3.14159 or 1,000 at a.com,ok`,
    [words(16), '3.14159 or 1,000 at a.com,ok'],
  ],
  ['foreign words stay apart', `${han(25)} New York 很大`, [`${han(25)}New`, 'York很大']],
  ['also within a line', `${han(27)}。去 New York`, [`${han(27)}。`, '去New York']],
])('%s', (_, text, lines) => {
  expect(splitSubtitleLines([{ start: 0, end: 5 }], [text]).map(cue => cue.text)).toEqual(lines)
})

// Sixty characters over 7 seconds: each line of 28 gets 28/60 of them, about 3.267 s, and the last
// 4 get the remaining 0.467 s. The stretch with an empty text yields no line.
test('lines share the time of their stretch by their lengths', () => {
  const chunks = [0, 10, 20].map(start => ({ start, end: start + 7 }))
  expect(splitSubtitleLines(chunks, ['', han(60), 'End'])).toEqual([
    { start: 10, end: 13.267, text: han(28) },
    { start: 13.267, end: 16.533, text: han(28) },
    { start: 16.533, end: 17, text: han(4) },
    { start: 20, end: 27, text: 'End' },
  ])
})
