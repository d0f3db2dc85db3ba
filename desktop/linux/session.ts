/*
 * Opens one bus connection and builds the desktop's services around it, looking for tray, notices
 * and key store at the same time.
 */
import type { Program, SystemSession } from '../system/system'
import { watchDark } from './appearance'
import { Bus } from './bus'
import { openKeyring } from './keyring'
import { createNotices } from './notices'
import { open, showInFolder } from './opening'
import { keepAwake } from './power'
import { moveToTrash } from './trash'
import { createTray, hasTray } from './tray'

export async function openSession(program: Program): Promise<SystemSession> {
  const bus = await Bus.open()
  // Without a bus none of the three is asked for. A keyring that fails to open becomes null, while
  // a failure of the other two rejects the whole session.
  const [tray, notices, keyStore] = await Promise.all([
    bus && hasTray(bus),
    bus && createNotices(bus, program),
    bus && openKeyring(bus, program).catch(() => null),
  ])
  return {
    opener: { open, trash: moveToTrash, showInFolder: path => showInFolder(bus, path) },
    tray: tray ? createTray(program) : null,
    notices,
    keyStore,
    keepAwake: reason => keepAwake(bus, program.name, reason),
    watchDark: tell => watchDark(bus, tell),
  }
}
