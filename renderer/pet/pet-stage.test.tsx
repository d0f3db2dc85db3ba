import { act, cleanup, render } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { type AnswerMessage, newAnswerMessage } from '../../shared/chat/conversation'
import { fakeBridge } from '../../tests/fake-bridge'
import { setStoreState } from '../state'
import { PetStage } from './PetStage'

afterEach(cleanup)

test('the pet goes along with the answer, and knows how it ended', async () => {
  fakeBridge()
  const answer = newAnswerMessage('model', '')
  const show = (change: Partial<AnswerMessage['variants'][0]>, running: boolean) =>
    act(() => {
      const messages = [{ ...answer, variants: [{ ...answer.variants[0], ...change }] }]
      const streaming: Record<string, string> = running ? { a: 'request' } : {}
      setStoreState(() => ({ currentId: 'a', cache: { a: { messages } as never }, streaming }))
    })
  render(<PetStage typing content={false} />)
  const state = () => globalThis.__tavrinPet?.state()
  expect(state()?.mood).toBe('typing')
  show({}, true)
  expect(state()?.mood).toBe('think')
  show({ parts: [{ type: 'text', text: 'Well' }] }, true)
  expect(state()?.mood).toBe('talk')
  show({ status: 'error' }, false)
  await vi.waitFor(() => expect(state()?.act).toBe('oops'))
  expect(state()?.mood).toBe('typing')

  show({}, true)
  act(() => setStoreState(() => ({ currentId: null })))
  await vi.waitFor(() => expect(state()?.act).toBe('watch'))
  cleanup()
  expect(globalThis.__tavrinPet).toBeUndefined()
})
