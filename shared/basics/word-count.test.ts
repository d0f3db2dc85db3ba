/*
 * Checks `wordsIn` against a table: the name decides whether words are counted, the text's start
 * whether it is read as HTML.
 */
import { expect, test } from 'vitest'
import { wordsIn } from './word-count'

/** What word processors count in the same texts. */
test.each([
  ['a.txt', 'Bees matter. “Really?” she said, and it’s well-known (see p. 3/4) that 25% of them die…', 16],
  ['a.docx', 'Mixed 中英文 text with 数字123 and “quotes” in 中文“引号”里。 e.g. http://a.b/c?d=e 完', 23],
  ['a.docx', '[图片]他说：“好的”……然后就走了\n[文档里有修订：这是接受全部修订后的文字]', 14],
  ['a.pdf', '--- 第 1 页 ---\nOne two\n\n--- 第 2 页 ---\nthree', 3],
  [
    'a.pdf',
    '<!doctype html><title>Not me</title><style>p { top: 0 }</style><p>One&nbsp;t<b>w</b>o<p><i>three</i>, four',
    4,
  ],
  ['a.csv', 'Price 3', undefined],
])('%s: %s', (name, text, words) => {
  // Page marks don't count, so the two-page PDF has 3 words.
  expect(wordsIn(name, text)).toBe(words)
})
