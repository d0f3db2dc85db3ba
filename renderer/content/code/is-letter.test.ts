/*
 * Checks which code blocks count as prose that may wrap: columns, tree lines or a programming
 * language rule it out.
 */
import { expect, test } from 'vitest'
import { isLetter } from './is-letter'

test.each([
  ['a letter to copy', 'שלום Dana,\nתודה!', '', true],
  ['one in English', 'Hello Dana', 'plaintext', true],
  ['code with such words', 'print("مرحبا")', 'python', false],
  ['columns', 'NAME   SIZE\na.txt  5', '', false],
  ['a tree of folders', 'src\n└── דוחות', '', false],
])('a code block with %s', (_name, code, language, wraps) => {
  expect(isLetter(code, language)).toBe(wraps)
})
