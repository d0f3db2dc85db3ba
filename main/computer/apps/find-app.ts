import { existsSync } from 'node:fs'
import { win32 } from 'node:path'
import type { AppGroup } from './apps'
import { type AppIdentity, withoutExe } from './identify'
import { knownApps } from './known-apps'

export interface FoundApp extends AppIdentity {
  running: boolean
  /** How to start one that isn't: a shortcut, a program, or a command of Windows. */
  launch?: string
  args?: string[]
}

export interface InstalledApp extends AppIdentity, Required<Pick<FoundApp, 'launch'>>, Pick<FoundApp, 'args'> {
  /** Its names in all languages, and those of its kind, such as "Text Editor". */
  calledAlso?: string[]
  /** Its kinds and all that it is called, where the system knows that. */
  about?: string
}

export interface InstalledApps {
  readonly onWindows: boolean
  list(): Promise<InstalledApp[]>
}

export function normalizeAppName(name: string): string {
  return withoutExe(name).replace(/[\s_\-.·・()（）]/g, '')
}

/** The app that somebody means by a name: a running one, else an installed one, else one that Windows always has. */
export async function findApp(
  name: string,
  running: AppGroup[],
  installed: InstalledApps,
): Promise<FoundApp | undefined> {
  const wanted = normalizeAppName(name)
  if (!wanted) return undefined
  const known = knownApps.find(app => app.name.test(name))

  function likeness(key: string, ...names: string[]): number {
    const own = names.map(normalizeAppName)
    if (own.includes(wanted)) return 4
    if (known?.programs.includes(key)) return 3
    const overlaps = (one: string) =>
      one.length >= 2 && (one.includes(wanted) || (wanted.length >= 3 && wanted.includes(one)))
    return own.some(overlaps) ? 2 : 0
  }
  const inTitle = ({ wins }: AppGroup) =>
    wanted.length >= 2 && wins.some(({ title }) => normalizeAppName(title).includes(wanted))

  const open = best(running, group => likeness(group.app.key, group.app.name, group.app.key) || Number(inTitle(group)))
  if (open) return { ...open.app, running: true }
  const isWanted = (other: string) => normalizeAppName(other) === wanted
  const app = best(await installed.list(), ({ key, name, calledAlso }) =>
    Math.max(likeness(key, name), calledAlso?.some(isWanted) ? 3 : 0),
  )
  if (app) return { ...app, running: false }
  if (!known?.start || !installed.onWindows) return undefined
  const exe = win32.join(process.env.SystemRoot || 'C:\\Windows', 'System32', known.start)
  return {
    key: known.programs[0],
    name: name.trim(),
    exe: existsSync(exe) ? exe : '',
    running: false,
    launch: known.start,
  }
}

/** Up to ten installed apps that may do in place of those that aren't found: of their kind, if there are any. */
export async function standIns(names: string[], installed: InstalledApps) {
  const wanted = names.flatMap(name => [name, knownApps.find(app => app.name.test(name))?.kind ?? name])
  const isOfKind = ({ key, about = knownApps.find(({ programs }) => programs.includes(key))?.kind }: InstalledApp) =>
    wanted.some(word => about?.toLowerCase().includes(word.toLowerCase()))
  // By the first name of each: the others are translations.
  const all = [...new Map((await installed.list()).toReversed().map(app => [app.key, app])).values()]
  const fitting = all.filter(isOfKind)
  const ofKind = fitting.length > 0
  const others = () => all.filter(({ about = '' }) => !/\b(?:Settings|System|Core)\b/.test(about))
  return { ofKind, apps: (ofKind ? fitting : others()).slice(0, 10).map(({ name }) => name) }
}

/** The first of those with the highest score, unless that is nought. */
function best<T>(all: T[], score: (one: T) => number): T | undefined {
  const scores = all.map(score)
  return all[scores.indexOf(Math.max(1, ...scores))]
}
