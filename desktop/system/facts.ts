import { existsSync, readFileSync } from 'node:fs'
import { homedir, release, tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Facts } from '../api'

const home = homedir()
const appDataFolders: Record<string, string> = {
  linux: process.env.XDG_CONFIG_HOME || join(home, '.config'),
  darwin: join(home, 'Library', 'Application Support'),
  win32: process.env.APPDATA || join(home, 'AppData', 'Roaming'),
}

export const facts: Facts = {
  platform: process.platform === 'win32' || process.platform === 'darwin' ? process.platform : 'linux',
  arch: process.arch,
  osRelease: release(),
  // Not before it is asked for, as the browser's start would wait. A format for dates would first read all time zones.
  get locale() {
    return new Intl.Collator().resolvedOptions().locale
  },
  runtime: { name: 'Node', version: process.versions.node },
  engineVersion: '',
  home,
  appData: appDataFolders[process.platform] ?? join(home, '.config'),
  downloads: downloadsFolder(),
  temp: tmpdir(),
  execPath: process.execPath,
  packaged: false,
  archive: null,
}

/** Linux desktops let the user name it, in any language. */
function downloadsFolder(): string {
  const settings = join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs')
  const named =
    process.platform === 'linux' && existsSync(settings)
      ? /^XDG_DOWNLOAD_DIR="(.+)"/m.exec(readFileSync(settings, 'utf8'))?.[1]
      : undefined
  return named?.replace('$HOME', home) ?? join(home, 'Downloads')
}
