import { expect, test, vi } from 'vitest'
import { keyEvent, send } from './calls/input'
import { createKeys } from './keys'
import { listener } from './listener'

const escapeKey = 27
const press = () => send(keyEvent(escapeKey, 1), keyEvent(escapeKey, 1, { up: true }))

/** Wine has no keyboard without a display. */
const hasScreen = process.platform === 'win32' && (!process.env.WINEPREFIX || !!process.env.DISPLAY)

test.runIf(hasScreen)('Escape is heard in every program, until it is given back', async () => {
  const pressed = vi.fn()
  const giveBack = await createKeys().take('Escape', pressed)
  press()
  await expect.poll(() => pressed).toHaveBeenCalledOnce()
  await giveBack?.()
  press()
  await listener().call('giveEscapeBack') // the thread does one thing after the other
  expect(pressed).toHaveBeenCalledOnce()
})
