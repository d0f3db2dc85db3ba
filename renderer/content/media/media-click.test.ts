/*
 * Presses the reference button of a picture twice through `handleMediaClick`, against a fake
 * bridge, and counts what arrives on the bus of the message box.
 */
import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../tests/fake-bridge'
import { composerAttachBus } from '../../state'
import { handleMediaClick } from './media-click'

test('a double click on a picture’s button puts it into the message box once', async () => {
  fakeBridge({ readFile: () => new Uint8Array(7), saveAttachment: () => 'stored.jpg' })
  const attached = vi.fn()
  composerAttachBus.on(attached)
  document.body.innerHTML = '<span class="media" data-src="/a.jpg"><button data-media-ref></button></span>'
  const button = document.body.querySelector('button') as Element
  expect([1, 2].map(detail => handleMediaClick(button, { detail }))).toEqual([true, true])
  await vi.waitFor(() => expect(attached).toHaveBeenCalled())
  // The wait before this ends with the first attachment; a second one might come slightly later,
  // so 20 ms pass before counting.
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(attached).toHaveBeenCalledTimes(1)
})
