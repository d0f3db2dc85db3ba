/*
 * Finds installed programs by following the shortcuts in two Start menu trees, one under
 * ProgramData and one under the given appData. A scan walks both, one after the other, into a
 * single shared array, and callers get the kept scan until it is too old.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Shell } from '../../../desktop'
import type { InstalledApp, InstalledApps } from './find-app'
import { programFile } from './identify'

const keptMs = 600_000
const deepest = 3
const most = 2000

/** The programs that are installed on Windows. */
export class StartMenu implements InstalledApps {
  readonly onWindows = true
  private last: { at: number; apps: Promise<InstalledApp[]> } | null = null

  constructor(
    private readonly shell: Pick<Shell, 'readShortcut'>,
    private readonly appData: string,
  ) {}

  list(): Promise<InstalledApp[]> {
    // The promise is kept, not its result, so calls during a scan share it. After 600,000 ms the
    // next call scans anew.
    if (!this.last || Date.now() - this.last.at >= keptMs) this.last = { at: Date.now(), apps: this.scan() }
    return this.last.apps
  }

  private async scan(): Promise<InstalledApp[]> {
    const found: InstalledApp[] = []
    for (const base of [process.env.ProgramData || 'C:\\ProgramData', this.appData]) {
      await this.walk(join(base, 'Microsoft/Windows/Start Menu/Programs'), 0, found)
    }
    return found
  }

  /** What can't be read is passed over. */
  private async walk(folder: string, depth: number, found: InstalledApp[]): Promise<void> {
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      // Checked before each entry, so the list can reach 2001 programs before every level of the
      // walk returns.
      if (found.length > most) return
      const path = join(folder, entry.name)
      if (entry.isDirectory()) {
        if (depth < deepest) await this.walk(path, depth + 1, found)
      } else if (/\.lnk$/i.test(path)) {
        const target = await this.shell.readShortcut(path).catch(() => null)
        if (!target || !/\.exe$/i.test(target)) continue
        // "Paint.lnk" gives the name "Paint". What gets launched is the shortcut itself, not its
        // target.
        found.push({ name: entry.name.slice(0, -4), key: programFile(target), exe: target, launch: path })
      }
    }
  }
}
