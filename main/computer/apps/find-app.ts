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

const betweenWords = /[\s_\-.·・()（）]+/g

export function normalizeAppName(name: string): string {
  return withoutExe(name).replace(betweenWords, '')
}

/** How well an app fits a name. From `named` on, it is the one that is meant. */
const fits = { exactly: 6, named: 5, byWords: 4, byStart: 3, byLetters: 2, byTitle: 1 }

/**
 * The app that somebody means by a name: a running one, else an installed one, else one that Windows always has. A
 * running one that merely has the name in its own, or in a title, is no obstacle to the app that is called so. Nor is one
 * that isn't allowed, such as what an allowed app has handed over to in another conversation.
 */
export async function findApp(
  name: string,
  running: AppGroup[],
  installed: InstalledApps,
  isAllowed: (app: AppIdentity) => boolean = () => false,
): Promise<FoundApp | undefined> {
  const wanted = normalizeAppName(name)
  if (!wanted) return undefined
  const known = knownApps.find(app => app.name.test(name))

  function likeness(key: string, ...names: string[]): number {
    if (names.some(own => normalizeAppName(own) === wanted)) return fits.exactly
    return known?.programs.includes(key) ? fits.named : Math.max(...names.map(own => overlap(own, name)))
  }
  function inTitles({ wins }: AppGroup): number {
    const titles = wins.map(({ title }) => normalizeAppName(title))
    if (titles.some(title => title.endsWith(wanted))) return fits.named // after a document's name stands the app's
    return wanted.length >= 2 && titles.some(title => title.includes(wanted)) ? fits.byTitle : 0
  }
  const open = best(running, group => Math.max(likeness(group.app.key, group.app.name, group.app.key), inTitles(group)))
  const isOpen = open !== undefined && open.fit >= fits.named
  if (isOpen && isAllowed(open.one.app)) return { ...open.one.app, running: true }
  const isWanted = (other: string) => normalizeAppName(other) === wanted
  const app = best(await installed.list(), ({ key, name, calledAlso }) =>
    Math.max(likeness(key, name), calledAlso?.some(isWanted) ? fits.named : 0),
  )
  const isInstalled = !!app && app.fit >= fits.named
  const isOfWindows = !!known?.start && installed.onWindows
  const isMeant = isOpen ? !isInstalled || !isAllowed(app.one) : !isInstalled && !isOfWindows
  if (open && isMeant) return { ...open.one.app, running: true }
  if (app) return { ...app.one, running: false }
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

/** "Calc" is meant by "Office Calc" rather than by "Calculator", and by that rather than by "Recalculate". */
function overlap(one: string, other: string): number {
  const [own, wanted] = [one, other].map(normalizeAppName) as [string, string]
  const isPart = own.length >= 2 && (own.includes(wanted) || (wanted.length >= 3 && wanted.includes(own)))
  if (!isPart) return 0
  const [shorter = '', longer = ''] = [one, other]
    .map(name => ` ${withoutExe(name).replace(betweenWords, ' ').trim()}`)
    .sort((a, b) => a.length - b.length)
  if (`${longer} `.includes(`${shorter} `)) return fits.byWords
  return longer.includes(shorter) ? fits.byStart : fits.byLetters
}

/** The first of those that fit best. */
function best<T>(all: T[], fitOf: (one: T) => number): { one: T; fit: number } | undefined {
  const found = all.map(one => ({ one, fit: fitOf(one) }))
  const highest = Math.max(...found.map(({ fit }) => fit))
  return highest > 0 ? found.find(({ fit }) => fit === highest) : undefined
}
