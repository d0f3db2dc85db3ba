import type { AppGrant } from '../../shared/settings/settings'
import type { AppIdentity } from './apps/identify'
import type { ShotGeometry } from './sight/geometry'

/** Computer use as far as it belongs to one conversation. */
export interface ComputerSession {
  readonly convId: string
  /** By app key, in the order in which they were given. */
  readonly grants: Map<string, Grant>
  /** By the key of an allowed app: the programs to which it has handed over, as launchers do. */
  readonly successors: Map<string, AppIdentity[]>
  /** The id of the display in use. */
  display: string | null
  /** Of the latest screenshot: the model's coordinates are in its pixels. */
  shot: ShotGeometry | null
  /** The user has the computer. */
  paused: boolean
  /** The user has had it since the model last looked. */
  stale: boolean
  /** The key of the app in which a button was pressed, while that is down from one call to the next. */
  holding: string | false
  /** Words for the action under way. */
  doing: string
  /** Stops the turn that made the last call. */
  stop: (() => void) | null
  /** Marks the card of the running call. */
  onPause: (() => void) | null
}

export interface Grant extends AppGrant {
  /** Every app key that counts as this app. */
  keys: string[]
  successors?: AppIdentity[] | undefined
}

export function newSession(convId: string): ComputerSession {
  const flags = { paused: false, stale: false, holding: false } as const
  const allowed = { grants: new Map(), successors: new Map() }
  return { convId, ...allowed, display: null, shot: null, ...flags, doing: '', stop: null, onPause: null }
}
