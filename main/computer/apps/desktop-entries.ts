import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { InstalledApp, InstalledApps } from './find-app'

const usualFolders = '/usr/local/share:/usr/share:/var/lib/flatpak/exports/share:/var/lib/snapd/desktop'

/** The programs that are installed on Linux for all users. An entry in the home folder could pose as one of them. */
export class DesktopEntries implements InstalledApps {
  readonly onWindows = false

  constructor(private readonly folders = `${process.env.XDG_DATA_DIRS ?? ''}:${usualFolders}`.split(':')) {}

  async list(): Promise<InstalledApp[]> {
    const folders = [...new Set(this.folders.filter(Boolean))].map(folder => join(folder, 'applications'))
    const read = async (folder: string) => {
      const files = (await readdir(folder).catch(() => [])).filter(file => file.endsWith('.desktop'))
      const entries = files.map(async file =>
        appsOf(file.slice(0, -'.desktop'.length), await readFile(join(folder, file), 'utf8').catch(() => '')),
      )
      return (await Promise.all(entries)).flat()
    }
    return (await Promise.all(folders.map(read))).flat()
  }
}

/** The languages in which users and models name programs. */
const spoken = new Set(['', 'en', 'zh', Intl.DateTimeFormat().resolvedOptions().locale.slice(0, 2)])

/** One program under each of its names. Those in other languages only count whole: "vim" is in many a long word. */
function appsOf(id: string, text: string): InstalledApp[] {
  const [, entry = ''] = text.split(/^\[Desktop Entry\]\s*$/m)
  const [own = ''] = entry.split(/^\[/m)
  const lines = [...own.matchAll(/^([\w-]+)(?:\[([^\]\n]*)\])?[ \t]*=[ \t]*(.+?)\s*$/gm)].map(
    ([, key, language = '', value = '']) => ({ key, language: language.slice(0, 2), value }),
  )
  const valuesOf = (...keys: string[]) => lines.filter(({ key = '' }) => keys.includes(key)).map(({ value }) => value)
  const [command = ''] = valuesOf('Exec')
  const [launch = '', ...args] = wordsOf(command)
  // What is for a terminal would have no window.
  if (!launch || valuesOf('NoDisplay', 'Hidden', 'Terminal').includes('true')) return []
  if (!valuesOf('Type').includes('Application')) return []
  const [key = id] = valuesOf('StartupWMClass')
  const app = { key: key.toLowerCase(), exe: launch, launch, args }
  const calledAlso = valuesOf('Name', 'GenericName')
  const about = [...calledAlso, ...valuesOf('Keywords', 'Categories')].join(';')
  const named = lines.filter(line => line.key === 'Name' && spoken.has(line.language))
  const names = new Set(named.sort((one, other) => one.language.length - other.language.length).map(line => line.value))
  return [...names].map((name, i) => ({ ...app, name, about, ...(i === 0 && { calledAlso }) }))
}

/** A command without the places that it has for files. Its quotes are those of a text that is escaped once more. */
function wordsOf(command: string): string[] {
  return [...command.replaceAll('\\\\', '\\').matchAll(/"((?:[^"\\]|\\.)*)"|[^\s"]+/g)]
    .map(([word, quoted]) => quoted?.replace(/\\(.)/g, '$1') ?? word)
    .filter(word => !/^%[a-z]$/i.test(word))
    .map(word => word.replaceAll('%%', '%'))
}
