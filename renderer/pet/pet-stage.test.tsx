/*
 * Mounts the pet's stage and reads mood and act from `globalThis.__tavrinPet`, the handle that is
 * there while the stage is mounted. The first test steps the store through the states of an answer
 * and checks the pet after each one. The second puts the pet to sleep and watches whether its
 * clock runs, with and without focus. Moods are read right after `act`, while acts are waited for.
 */
import { act, cleanup, render } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { type AnswerMessage, newAnswerMessage } from '../../shared/chat/conversation'
import { fakeBridge } from '../../tests/fake-bridge'
import { setStoreState } from '../state'
import { PetStage } from './PetStage'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test('the pet goes along with the answer, and knows how it ended', async () => {
  fakeBridge()
  const answer = newAnswerMessage('model', '')
  // Lays `change` over the answer's first variant. While `running`, a request stands under the id
  // of the open conversation.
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
  // No conversation is open now, and the answer reported no error: `watch` is expected instead of
  // `oops`.
  act(() => setStoreState(() => ({ currentId: null })))
  await vi.waitFor(() => expect(state()?.act).toBe('watch'))
  // Unmounts ahead of `afterEach`, to see the handle go with the stage.
  cleanup()
  expect(globalThis.__tavrinPet).toBeUndefined()
})

test('asleep, the pet only breathes while the user works here, and wakes for an answer all the same', async () => {
  fakeBridge()
  setStoreState(() => ({ currentId: null, streaming: {} }))
  const { rerender } = render(<PetStage typing={false} content={false} />)
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  const pet = globalThis.__tavrinPet
  pet?.start('sleep')
  await vi.waitFor(() => expect(pet?.asleep).toBe(true))
  const moves = async () => {
    const before = pet?.now
    // Real time has to pass, as the pet's own clock is compared before and after.
    await new Promise(resolve => setTimeout(resolve, 300))
    return pet?.now !== before
  }
  expect(await moves()).toBe(true)
  hasFocus.mockReturnValue(false)
  // The clock needn't stop at once, so samples are taken until one shows no change.
  await vi.waitFor(async () => expect(await moves()).toBe(false))
  rerender(<PetStage typing content={false} />)
  await vi.waitFor(() => expect(pet?.actName).toBe('watch'))
})
