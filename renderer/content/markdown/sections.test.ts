/*
 * Checks that cutting a long text loses nothing, keeps sections short and leaves earlier cuts in
 * place, and that code, pictures and table heads survive it.
 */
import { expect, test } from 'vitest'
import { markdownSections } from './sections'

const code = `\`\`\`js\n${'one()\n\ntwo()\n'.repeat(10_000)}\`\`\`\n`
const picture = `![a](data:image/png;base64,${'A'.repeat(70_000)})`

test.each([
  ['paragraphs', 'Some words.\n\n'.repeat(20_000), 51_000],
  ['one list', '- item\n'.repeat(30_000), 17_000],
  ['a loose list in a list', `- item\n\n${'  - inner\n\n'.repeat(30_000)}`, 101_000],
  ['one word', 'a'.repeat(200_000), 8000],
  ['characters of two units', `a${'😀'.repeat(100_000)}`, 8000],
])('%s: short sections that lose nothing, and stay as they are while the text grows', (_, text, longest) => {
  const sections = markdownSections(text)
  expect(sections.join('')).toBe(text)
  // With the `u` flag only a lone half matches. The leading `a` shifts the pairs, so a plain cut
  // at 8000 would split one.
  expect(sections.filter(section => section.length > longest || /\p{Surrogate}/u.test(section))).toEqual([])
  // The last section may still grow, so it is left out.
  const earlier = markdownSections(text.slice(0, 150_001)).slice(0, -1)
  expect(sections.slice(0, earlier.length)).toEqual(earlier)
})

test('code and embedded pictures stay whole, and every piece of a table has its head', () => {
  const head = '| a | b |\n|---|--:|\n'
  const [first, second, ...rest] = markdownSections(`${code}\n${picture}\n\n${head}${'| 1 | 2 |\n'.repeat(5000)}\nEnd.`)
  expect([first, second]).toEqual([`${code}\n`, `${picture}\n\n`])
  // About 50,000 characters of table, cut whenever a block passes 16,000, make four pieces.
  expect(rest.map(section => section.split(head).length - 1)).toEqual([1, 1, 1, 1])
  expect(rest.join('').split('| 1 | 2 |').length - 1).toBe(5000)
})
