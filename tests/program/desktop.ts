import { once } from 'node:events'
import { vi } from 'vitest'
import { Bus } from '../../desktop/linux/bus'
import { TestSession } from '../../desktop/linux/session.fixture'

/** A desktop that outlives the program: a screen, a panel to hide in, and a real service that shows notices. */
export interface Desktop {
  /** Puts a program on it. */
  env: Record<string, string>
  /** "Title: body" of all that were shown, oldest first. */
  notices(): string[]
  clickNewestNotice(): Promise<void>
  close(): Promise<void>
}

export async function openDesktop(): Promise<Desktop> {
  const session = new TestSession()
  await Promise.all([session.startBus(), session.startDisplay()])
  await session.startWindowManager()
  let printed = ''
  session.start('dunst', ['-conf', '/dev/null', '-print']).stdout?.on('data', chunk => (printed += chunk))
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', session.env.DBUS_SESSION_BUS_ADDRESS)
  const panel = (await Bus.open()) as Bus
  await panel.connection.requestName('org.kde.StatusNotifierWatcher', 0)
  await vi.waitUntil(async () => panel.connection.nameHasOwner('org.freedesktop.Notifications'))
  return {
    env: { ...session.env, TAVRIN_HEADLESS: '' },
    notices: () =>
      [...printed.matchAll(/summary: '(.*)'\n\tbody: '(.*)'/g)].map(([, title, body]) => `${title}: ${body}`),
    async clickNewestNotice() {
      await once(session.start('dunstctl', ['action', '0']), 'exit')
    },
    async close() {
      panel.close()
      await session.close()
    },
  }
}
