/*
 * Compares Markdown snippets with their one-line previews; the names in brackets are Chinese
 * because no other language is set here.
 */
import { expect, test } from 'vitest'
import { plainPreview } from './plain-preview'

// Code and table follow each other in the second case, so only the table is named.
test.each([
  ['# Title\n\nSome **bold** and `code`, [a link](https://a.b)', 'Title Some bold and code, a link'],
  ['```js\nx\n```\n\n| a |\n|---|\n', '[表格]'],
  ['<think>hm</think>- one\n- two\n> three', 'one two three'],
  ['so $x^2$ and\n$$y', 'so x^2 and [公式]'],
  ['```js\nnever closed', '[代码]'],
  ['owes $4 of the $5, not $6', 'owes $4 of the $5, not $6'],
  ['x'.repeat(300), `${'x'.repeat(260)}…`],
])('%j reads as %j', (markdown, text) => {
  expect(plainPreview(markdown)).toBe(text)
})
