import { expect, test, vi } from 'vitest'
import { keyEvent, send } from './calls/input'
import { createKeys } from './keys'
import { listener } from './listener'

const escapeKey = 27
const press = () => send(keyEvent(escapeKey, 1), keyEvent(escapeKey, 1, { up: true }))

/** Tests work the real mouse and keyboard: `OWN_SCREEN=1 DISPLAY=:9 node scripts/windows.mjs test desktop/win32/`. */
const hasOwnScreen = process.env.OWN_SCREEN !== undefined

test.runIf(hasOwnScreen)('Escape is heard in every program, until it is given back', async () => {
  const pressed = vi.fn()
  const giveBack = await createKeys().take('Escape', pressed)
  press()
  await expect.poll(() => pressed).toHaveBeenCalledOnce()
  await giveBack?.()
  press()
  await listener().call('giveEscapeBack') // the thread does one thing after the other
  expect(pressed).toHaveBeenCalledOnce()
})
