/*
 * Checks how a line is split into words and letters, and that its text survives whole.
 */
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { Letters } from './Letters'

afterEach(cleanup)

test.each([
  ['Hi, Ann Li', ['H|i|,', 'A|n|n', 'L|i']],
  ['早上好，Ann', ['早', '上', '好|，', 'A|n|n']],
  ['Hi, محمد عبد', ['H|i|,', 'محمد عبد']],
])('lines break between the words of “%s”, and letters that join stay together', (text, expected) => {
  const { container } = render(<Letters text={text} />)
  const words = [...container.querySelectorAll('.letters > span')]
  // Bars part the letters of one word: “H|i|,” is three elements, the Arabic run a single one,
  // inner space included.
  expect(words.map(word => [...word.children].map(({ textContent }) => textContent).join('|'))).toEqual(expected)
  expect(container.textContent).toBe(text)
})
