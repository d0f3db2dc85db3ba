/*
 * Checks that a dialogue keeps track of where its task begins while messages are added around it,
 * and that dropping the earliest messages spares the task.
 */
import { expect, test } from 'vitest'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { withAnswersToResults } from '../../models'
import { Dialogue } from './dialogue'

test('the task is still known, and kept whole, after messages were put in before it', () => {
  const task: ProviderMessage = { role: 'user', content: 'the task' }
  const dialogue = new Dialogue([
    { role: 'user', content: 'an earlier question' },
    { role: 'tool', tool_call_id: 'call', content: 'its result '.repeat(100) },
    task,
  ])
  // Marks the task while it is still the last message; the steps below then shift its index.
  dialogue.beginTask()
  dialogue.rewrite(withAnswersToResults)
  dialogue.addSystemText('Be kind.')
  dialogue.add({ role: 'assistant', content: 'on my way' })
  expect(dialogue.messages[dialogue.taskStart]).toEqual(task)
  // Of what stood before the task, only the system text remains.
  expect(dialogue.dropEarliest(10)).toBe(3)
  expect(dialogue.messages.map(({ role }) => role)).toEqual(['system', 'user', 'assistant'])
  expect(dialogue.messages[dialogue.taskStart]).toEqual(task)
})
