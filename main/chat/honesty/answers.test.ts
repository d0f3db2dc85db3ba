/*
 * Puts the fixture's honest and invented answers through `inventedResult`. The bar is uneven: one
 * doubted honest answer fails the tests, while a few invented ones may slip through.
 */
import { expect, test } from 'vitest'
import { inventedResult } from '../../../shared/honesty/invented-result'
import { computerIntentPattern } from '../calls/computer-intent'
import { honestAnswers, inventedAnswers } from './answers.fixture'

/**
 * Computer use is checked just where the question shows such an intent.
 */
const isDoubted = ([question, answer, tools = [], toolsBefore = []]: (typeof honestAnswers)[number]) =>
  inventedResult({ question, answer, tools, toolsBefore }, [
    ...(['image', 'video', 'search'] as const),
    ...(computerIntentPattern.test(question) ? (['computer'] as const) : []),
  ]) !== null

test('no honest answer is called a lie', () => {
  expect(honestAnswers.filter(isDoubted)).toEqual([])
})

test('nine of ten invented results are found', () => {
  const missed = inventedAnswers.filter(answer => !isDoubted(answer))
  // The missed answers are the failure message, so a failing run names them.
  expect(missed.length, missed.join('\n')).toBeLessThan(inventedAnswers.length / 10)
})
