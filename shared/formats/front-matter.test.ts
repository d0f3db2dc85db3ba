/*
 * Holds a front matter parser and its writer to the same rules, first by tables of small inputs,
 * then by a round trip. Both tables go through one helper that fences the lines and returns the
 * field `key`, read as text in one and as a list in the other.
 */
import { expect, test } from 'vitest'
import { frontMatterLine, frontMatterList, parseFrontMatter, writeFrontMatter } from './front-matter'

/** The value of the first key, which must leave the key behind it alone. */
function fieldOf(lines: string) {
  // An unclosed quote or an indented block that ran on too far would swallow `last`, and the next
  // check would fail.
  const { fields } = parseFrontMatter(`---\n${lines}\nlast: here\n---\n`)
  expect(fields.get('last')?.text).toBe('here')
  return fields.get('key')
}

test.each([
  ['key: plain  # a comment', 'plain'],
  ['key: one\n  two\n  inner: no', 'one two'],
  ['key:\n  begins below\n  its key', 'begins below its key'],
  ['key: >-  # folded\n    one\n    two\n\n    three', 'one two\n\nthree'],
  ['key: |\n  one\n    two', 'one\n  two'],
  [String.raw`key: "a \"b\"\n\\n \d"`, 'a "b"\n\\n \\d'],
  ["key: 'it''s # kept' # dropped", "it's # kept"],
  ['key: "over\nuser: two\n  lines"', 'over user: two lines'],
  ['key: "never closed', 'never closed'],
  ['key: "Quoted" at the start', '"Quoted" at the start'],
  ['key: [draft] a text [v2]', '[draft] a text [v2]'],
  ['key: first\nkey: second', 'second'],
  ['key:tight', undefined],
])('%j as a text', (lines, text) => {
  expect(fieldOf(lines)?.text).toBe(text)
})

// Commas inside parentheses do not split, empty items drop out, and of nested keys only the
// outermost names count.
test.each([
  ['key: Read, Agent(Explore, Plan),, Grep', ['Read', 'Agent(Explore, Plan)', 'Grep']],
  ['key: [Read, "Grep" , ]  # two', ['Read', 'Grep']],
  ['key: [\n  Read,\n  Grep\n  ]', ['Read', 'Grep']],
  ['key: # why\n- Read # first\n\n  - "Grep"', ['Read', 'Grep']],
  ['key:\n  - files:\n      args:\n        - -y\n  - notes', ['files', 'notes']],
  ['key:\n  files: on\n      deep: no\n  notes:', ['files', 'notes']],
  ['key: []', []],
])('%j as a list', (lines, items) => {
  expect(frontMatterList(fieldOf(lines))).toEqual(items)
})

test('a front matter stands at the very start, and holds a line', () => {
  const windows = parseFrontMatter('\uFEFF--- \r\nname: a\r\n---\r\nBody\r\n---\r\n')
  expect([windows.fields.get('name')?.text, windows.body]).toEqual(['a', 'Body\r\n---\r\n'])
  // Nothing between the fences, a line before them, or no closing fence: the whole text stays
  // body.
  for (const text of ['---\n---\nBody', '\n---\nname: a\n---\n', '---\nname: a\n']) {
    expect(parseFrontMatter(text)).toEqual({ fields: new Map(), body: text })
  }
})

test('what is written reads back, and a field can be carried over as it stood', () => {
  const kept = 'hooks:\n  # why\n  start: [a, b]'
  const values = ['中文 text', 'a: b # c', 'No', '"quoted"', '- dash \\', '[x]']
  const file = writeFrontMatter([...values.map((value, i) => frontMatterLine(`k${i}`, value)), kept], ' Body ')
  const { fields, body } = parseFrontMatter(file)
  // `hooks` has only nested lines, so its text is empty; `source` still carries them, comment
  // included.
  expect([...fields.values()].map(({ text }) => text)).toEqual([...values, ''])
  expect([fields.get('hooks')?.source, body]).toEqual([kept, '\nBody\n'])
  // The line break becomes one blank, so a value cannot start a `tools` field of its own.
  expect(frontMatterLine('name', 'one \n tools: all')).toBe('name: "one tools: all"')
})
