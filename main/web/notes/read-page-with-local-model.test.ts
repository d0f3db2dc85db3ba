/*
 * Checks how a page is fitted into a local model's context and which answers are refused. A fake
 * `LocalModels` reports a chosen context, keeps the prompt it was sent and gives a fixed answer,
 * so the tests can look at both the prompt and the notes.
 */
import { expect, test } from 'vitest'
import { estimateTokens } from '../../../shared/models/token-estimate'
import type { LocalModels } from '../../models'
import { readPageWithLocalModel } from './read-page-with-local-model'

/**
 * 26 characters times 4000 make 104,000, far more than a context of 8192 tokens can take, so the
 * page has to be cut.
 */
const page = { url: 'https://a.test/', title: 'Lamps', text: 'The lamp was lit at dusk. '.repeat(4000) }

/** Reads the page with a model that has this much context and answers this. */
async function read(context: number, answer: string, task = { focus: '', question: '' }) {
  let asked = ''
  const local = {
    makeRoomForOllama: async () => {},
    fitLocalContext: async () => context,
    askOllama: async ({ messages }) => {
      asked = messages.map(message => message.content).join('\n')
      return { text: answer, usage: null }
    },
  } as Pick<LocalModels, 'makeRoomForOllama' | 'fitLocalContext' | 'askOllama'> as LocalModels
  const { signal } = new AbortController()
  const notes = await readPageWithLocalModel(local, page, { ...task, signal, origin: '', model: 'm', keepAlive: '5m' })
  return { asked, notes }
}

test('the page is cut to what the model can read beside its task', async () => {
  const { asked, notes } = await read(8192, '<think>Hm</think>so</think>\n- Lit at dusk', {
    focus: 'x'.repeat(700),
    question: '',
  })
  expect(notes.text).toBe('- Lit at dusk')
  expect(asked).toContain(`on this page: ${'x'.repeat(600)}\n\nPage: Lamps`)
  expect(asked).toContain(`(The page is longer: these are its first ${notes.read} of ${page.text.length} characters.)`)
  expect(estimateTokens(asked)).toBeLessThan(8192 - 1600)
  expect(estimateTokens(asked)).toBeGreaterThan(5000)
  expect((await read(100_000, 'Twelve letters')).asked).toContain('The task was not stated')
})

// With 4096 tokens, 2196 remain after the notes and the framing. Instructions and question must
// then take more than 696 to fall below the least of 1500; the question is just at its limit of
// 1200 characters, so none of it is cut. This fails before the model is asked. In the second row
// the model does answer, but nothing is left without its thinking.
test.each([
  [4096, { focus: '', question: '灯'.repeat(1200) }, 'Notes', '它的上下文太短（4096 tokens）'],
  [8192, { focus: '', question: '' }, '<think>Only this</think>', '它没有写出能用的内容'],
])('it fails with a reason: %s', async (context, task, answer, message) => {
  await expect(read(context, answer, task)).rejects.toThrow(message)
})
