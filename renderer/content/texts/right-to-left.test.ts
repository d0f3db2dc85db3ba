import { expect, test } from 'vitest'
import { beginsAtRight, isLetter } from './right-to-left'

test.each([
  ['a letter to copy', 'שלום Dana,\nתודה!', '', true],
  ['one in English', 'Hello Dana', 'plaintext', true],
  ['code with such words', 'print("مرحبا")', 'python', false],
  ['columns', 'NAME   SIZE\na.txt  5', '', false],
  ['a tree of folders', 'src\n└── דוחות', '', false],
])('a code block with %s', (_name, code, language, wraps) => {
  expect(isLetter(code, language)).toBe(wraps)
})

test('of the lines of a file, sentences run from the right, and code does not', () => {
  expect(['  שלום (Dana)', '# שלום', 'x = "שלום"'].map(beginsAtRight)).toEqual([true, false, false])
})
