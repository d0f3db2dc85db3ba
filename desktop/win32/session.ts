import { readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Off } from '../api'
import type { KeyStore } from '../system/secrets'
import type { Program, SystemSession } from '../system/system'
import { nameProgram, stayAwake } from './calls/program'
import { readSetting } from './calls/registry'
import { seal, unseal } from './calls/secrets'
import { listener } from './listener'
import { createNotices } from './notices'
import { opener } from './opening'
import { tray } from './tray'

const colours = 'Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize'
const isDark = () => readSetting(colours, 'AppsUseLightTheme') === 0

/**
 * Our key lies in a file that Windows has sealed for this user. On another computer, or after somebody else has set the
 * user's password, it can't be opened. Then there is a new key, and the old file stays beside it.
 */
function keyStore(root: string): KeyStore {
  const file = join(root, 'key')
  return {
    async find() {
      const sealed = await readFile(file, 'latin1').catch(unlessThere)
      try {
        return sealed === null ? null : unseal(Buffer.from(sealed, 'base64'))
      } catch {
        return null
      }
    },
    async keep(key) {
      await rename(file, `${file}-unreadable`).catch(unlessThere)
      await writeFile(file, seal(key).toString('base64'))
    },
  }
}

/** Null for a file that isn't there; any other error is one. */
function unlessThere(error: NodeJS.ErrnoException): null {
  if (error.code !== 'ENOENT') throw error
  return null
}

let reasons = 0
/** Windows knows one wish for each thread, and forgets it with the process. */
function keepAwake(): Off {
  if (reasons++ === 0) stayAwake(true)
  let held = true
  return () => {
    if (held && --reasons === 0) stayAwake(false)
    held = false
  }
}

export async function openSession(program: Program): Promise<SystemSession> {
  nameProgram(program)
  return {
    opener,
    tray,
    notices: createNotices(),
    keyStore: keyStore(program.root),
    keepAwake,
    async watchDark(tell) {
      tell(isDark())
      listener().on('desktopChanged', () => tell(isDark()))
    },
  }
}
