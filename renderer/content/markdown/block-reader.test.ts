/*
 * Feeds `BlockReader` ever longer beginnings of a text, as a stream would, and compares its blocks
 * with those of the whole text read in one go. Other tests cover the reuse of finished blocks,
 * link targets from the end, replaced text and endless spaces.
 */
import { expect, test } from 'vitest'
import { BlockReader, linkTargets } from './block-reader'
import { normalizeMathDelimiters } from './math'
import { markdownBlocks } from './renderer'

/** One of everything that reaches over empty lines or looks like something else while it is half there. */
const section = (n: number) => `
## Part ${n}

Words with **weight**, $x_${n}$ and \\(y\\), [a link][${n}] and a price of $${n}.
A second line
- an item

  its second paragraph

- another item

1. one

   \`\`\`py
   if x:

       pass
   \`\`\`

\\[ \\int_0^1 x\\,dx \\]

| a | b |
|---|---|
| 1 | 2 |

\`\`\`html
<p>

- no list
</p>
\`\`\`

> quoted

> quoted again
***
`

/**
 * Thirty sections go well past the 4,000 characters after which the reader starts to put blocks
 * aside. A shorter text would never get there.
 */
const text = Array.from({ length: 30 }, (_, n) => section(n)).join('')
const types = (tokens: { type: string; raw: string }[]) => tokens.map(({ type, raw }) => [type, raw])

test('a text that grows is cut into the same blocks as the whole', () => {
  const reader = new BlockReader()
  // Steps of 97 characters stop at a different place in each section, so fences, tables and
  // formulas get cut in their middle.
  for (let length = 0; length < text.length; length += 97) reader.blocks(text.slice(0, length), true)
  // The last reading is not a growing one, so nothing incomplete is trimmed and the sources have
  // to match exactly.
  expect(types(reader.blocks(text, false).tokens)).toEqual(types(markdownBlocks(normalizeMathDelimiters(text)).tokens))
})

test('while it grows, blocks that are done stay the same objects', () => {
  const reader = new BlockReader()
  for (let length = 0; length < text.length; length += 97) reader.blocks(text.slice(0, length), true)
  const before = reader.blocks(text, true).tokens
  const after = reader.blocks(`${text}\nmore`, true).tokens
  // Compared by identity, since the drawing skips a part only if its tokens are the same objects.
  const same = after.filter((token, i) => token === before[i])
  // Not all of them can stay: the blocks after the last finished gap are read again each time.
  expect(same.length).toBeGreaterThan(before.length * 0.8)
})

test('targets at the end reach the links at the beginning, in whatever section these stand', () => {
  // About 16,000 characters, so the paragraph with the links is put aside long before any target
  // is known.
  const long = `See [this][a] and [key].\n\n${'Words.\n\n'.repeat(2000)}`
  const reader = new BlockReader()
  for (let length = 0; length < long.length; length += 500) reader.blocks(long.slice(0, length), true)
  // The line for "key" stands inside code, so it must not become a target. Only "a" is one.
  const end = '```\n[key]: value\n```\n\n[a]: https://example.com\n'
  // Once the targets share a section with the links, once they stand in another. The reader gets
  // the first section either way, and `linkTargets` has to bring the rest.
  for (const sections of [[long + end], [long, end]]) {
    const { tokens } = reader.blocks(sections[0] ?? '', false, linkTargets(sections))
    expect(JSON.stringify(tokens[0])).toContain('https://example.com')
    expect(JSON.stringify(tokens[0])).not.toContain('value')
  }
})

test('a text that was replaced is read anew', () => {
  const reader = new BlockReader()
  for (let length = 0; length < text.length; length += 97) reader.blocks(text.slice(0, length), true)
  // The new text doesn't begin with what was put aside, so no old block may remain.
  expect(types(reader.blocks('Other words', true).tokens)).toEqual([['paragraph', 'Other words']])
})

test('spaces without end are cut short', () => {
  const reader = new BlockReader()
  for (const end of ['', 'b']) reader.blocks(`a${' '.repeat(100_000)}${end}`, true)
  // One "a", 1,000 spaces that are kept, and "bc" make 1,003 characters in a single block.
  expect(reader.blocks(`a${' '.repeat(100_000)}bc`, false).tokens.map(({ raw }) => raw.length)).toEqual([1003])
})
