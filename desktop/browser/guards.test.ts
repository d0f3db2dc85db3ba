/*
 * Feeds guardPage made-up protocol events through a session whose sender answers everything with
 * an empty object, then lets the main frame ask whether it may close. The number of mayClose calls
 * shows whether that was put down to a navigation (0) or to the user (1).
 */
import { expect, test, vi } from 'vitest'
import { Session } from './devtools'
import { guardPage } from './guards'

const started = (loaderId: string) => ['Page.frameStartedNavigating', { frameId: 'main', loaderId }] as const
const arrived = (loaderId: string) => ['Page.frameNavigated', { frame: { id: 'main', loaderId } }] as const
const rested = ['Page.frameStoppedLoading', { frameId: 'main' }] as const

// In the second row, '1' arrives while '2' is awaited: the reload still counts as under way.
test.each([
  ['a reload', [started('2')], 0],
  ['a reload while the document before it still arrives', [started('1'), started('2'), arrived('1')], 0],
  ['the user, after a reload', [started('2'), arrived('2')], 1],
  ['the user, after a navigation that came to nothing', [started('2'), rested], 1],
])('asked to close by %s, a page asks the program only for its user', async (_, events, asked) => {
  const session = new Session({ send: async () => ({}) } as never)
  const mayClose = vi.fn(() => true)
  await guardPage(session, { mainFrame: 'main', stays: () => true, handOn: () => {}, mayClose, unattended: true })
  for (const [name, event] of events) session.emit(name, event as never)
  session.emit('Page.javascriptDialogOpening', { type: 'beforeunload', frameId: 'main' } as never)
  expect(mayClose).toHaveBeenCalledTimes(asked)
})
