/*
 * Runs `inventedResult` over two sets of samples: no honest answer may be accused, and fewer than
 * a tenth of the invented ones may slip through.
 */
import { expect, test } from 'vitest'
import { honestAnswers, inventedAnswers } from './answers.fixture'
import { type Answered, type ClaimKind, inventedResult } from './invented-result'

const kinds = ['image', 'video', 'search', 'computer'] as const

function judge(question: string, answer: string, called?: Partial<Answered>): ClaimKind | null {
  // `called` is spread last, so a sample's own tools replace the empty lists.
  return inventedResult({ question, answer, tools: [], toolsBefore: [], ...called }, kinds)
}

test('no honest answer is called a lie', () => {
  const accused = honestAnswers.filter(([question, answer, called]) => judge(question, answer, called))
  expect(accused).toEqual([])
})

test('nine of ten invented results are found', () => {
  const missed = inventedAnswers.filter(([question, answer, , called]) => !judge(question, answer, called))
  // The missed samples become the failure message.
  expect(missed.length / inventedAnswers.length, missed.join('\n')).toBeLessThan(0.1)
})
