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

/** One program under each of its names, which are in many languages. */
function appsOf(id: string, text: string): InstalledApp[] {
  const [, entry = ''] = text.split(/^\[Desktop Entry\]\s*$/m)
  const [own = ''] = entry.split(/^\[/m)
  const lines = [...own.matchAll(/^([\w-]+)(?:\[[^\]\n]*\])?[ \t]*=[ \t]*(.+?)\s*$/gm)]
  const value = (key: string) => lines.find(([, name]) => name === key)?.[2] ?? ''
  const [launch = '', ...args] = wordsOf(value('Exec'))
  const isHidden = ['NoDisplay', 'Hidden'].some(key => value(key) === 'true')
  if (!launch || isHidden || value('Type') !== 'Application') return []
  const key = (value('StartupWMClass') || id).toLowerCase()
  const [, plain = ''] = /^Name[ \t]*=[ \t]*(.+?)\s*$/m.exec(own) ?? []
  const names = new Set([plain, ...lines.flatMap(([, name, text = '']) => (name === 'Name' ? text : []))])
  names.delete('')
  const about = lines.flatMap(([, name, text]) =>
    /^(?:GenericName|Keywords|Categories)$/.test(name ?? '') ? text : [],
  )
  return [...names].map(name => ({ name, key, exe: launch, launch, args, about: about.join(';') }))
}

/** A command without the places that it has for files. */
function wordsOf(command: string): string[] {
  return [...command.matchAll(/"((?:[^"\\]|\\.)*)"|[^\s"]+/g)]
    .filter(([word]) => !/^%[a-z]$/i.test(word))
    .map(([word, quoted]) => (quoted?.replace(/\\(.)/g, '$1') ?? word).replaceAll('%%', '%'))
}
