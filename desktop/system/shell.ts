import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Shell } from '../api'

/** How a system opens things. */
export interface Opener {
  /** Answers what went wrong, or an empty text. */
  open(target: string): Promise<string>
  showInFolder(path: string): Promise<void>
  trash(path: string): Promise<void>
  readShortcut?(path: string): Promise<string | null>
  programIcon?(path: string): Promise<string | null>
}

const addresses = ['http:', 'https:', 'mailto:']

export function createShell(opener: Opener): Shell {
  const open = oncePerDoubleClick(opener.open)
  return {
    async openAddress(address) {
      const url = URL.canParse(address) ? new URL(address) : null
      if (!url || !addresses.includes(url.protocol)) return false
      return (await open(url.href)) === ''
    },
    openPath: async path => (existsSync(path) ? open(resolve(path)) : `${path} does not exist`),
    showInFolder: path => void opener.showInFolder(resolve(path)),
    trash: path => opener.trash(path),
    readShortcut: async path => (await opener.readShortcut?.(path)) ?? null,
    programIcon: async path => (await opener.programIcon?.(path)) ?? null,
  }
}

const doubleClickMs = 500

/** Whoever clicks a button twice, as they do with files on the desktop, wants one window. */
function oncePerDoubleClick(open: Opener['open']): Opener['open'] {
  const opened = new Map<string, Promise<string>>()
  return target => {
    const outcome = opened.get(target) ?? open(target)
    opened.set(target, outcome)
    setTimeout(() => opened.delete(target), doubleClickMs).unref()
    return outcome
  }
}
