import type { App, HelperWindow } from '../../../desktop'
import type { AppGrant } from '../../../shared/settings/settings'
import type { ComputerSession, Grant } from '../session'
import { type AppIdentity, identifyApp } from './identify'
import { appKeysFor } from './known-apps'
import { isInPlace } from './places'
import { mayPassOn, showsOtherApps } from './tiers'

export interface AppGroup {
  app: AppIdentity
  wins: HelperWindow[]
}

/** A window that an action would touch. */
export interface Target {
  win: HelperWindow
  app: AppIdentity
  grant: Grant | undefined
}

/** Whose a window is, and what the user has allowed there. */
export class Apps {
  constructor(
    private readonly onWindows: boolean,
    private readonly program: Pick<App, 'ownProcesses'>,
    /** Read at every check, so that what the user takes back in the settings holds at once. */
    readonly alwaysAllowed: () => AppGrant[],
  ) {}

  identify(win: HelperWindow): AppIdentity {
    return identifyApp(win, this.onWindows, this.program.ownProcesses())
  }

  grantFor({ grants, successors }: ComputerSession, app: Pick<AppIdentity, 'key' | 'exe'>): Grant | undefined {
    if (app.key === 'tavrin' || showsOtherApps(app.key)) return undefined
    const always = this.alwaysAllowed().map(entry => ({ ...entry, keys: appKeysFor(entry.key, entry.name) }))
    return [...grants.values(), ...always]
      .map(grant => ({ ...grant, successors: successors.get(grant.key) }))
      .find(grant => this.covers(grant, app))
  }

  /** Whether a program is the app that a grant was given for. */
  covers({ tier, keys, successors = [], ...allowed }: Grant, { key, exe }: Pick<AppIdentity, 'key' | 'exe'>): boolean {
    const isSuccessor = successors.some(other => other.key === key && other.exe === exe)
    // A page in a browser may bear any app's name, and the user may raise that app's tier later.
    if (isSuccessor && mayPassOn(tier, key)) return true
    return keys.includes(key) && (!this.onWindows || isInPlace(exe, allowed.exe))
  }

  /** The desktop and the taskbar may always be clicked. */
  targetOf(session: ComputerSession, win: HelperWindow | undefined): Target | undefined {
    if (!win) return undefined
    const app = this.identify(win)
    const grant: Grant | undefined =
      app.key === 'shell' ? { ...app, tier: 'click', keys: [app.key] } : this.grantFor(session, app)
    return { win, app, grant }
  }

  /** The apps that a task can be about, from the top-most one down. */
  groupWindowsByApp(wins: HelperWindow[]): AppGroup[] {
    const groups = new Map<string, AppGroup>()
    for (const win of wins.filter(({ ghost, popup }) => !ghost && !popup)) {
      const app = this.identify(win)
      if (['shell', 'tavrin', 'switcher'].includes(app.key)) continue
      const group = groups.get(app.key) ?? { app, wins: [] }
      groups.set(app.key, group)
      group.wins.push(win)
    }
    return [...groups.values()]
  }
}
