import type { AppGrant } from '../../shared/settings/settings'
import type { ShotGeometry } from './sight/geometry'

/** Computer use as far as it belongs to one conversation. */
export interface ComputerSession {
  readonly convId: string
  /** By app key, in the order in which they were given. */
  readonly grants: Map<string, Grant>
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
  /** The paths of programs to which it has handed over, as launchers do. */
  successors?: string[]
}

export function newSession(convId: string): ComputerSession {
  const flags = { paused: false, stale: false, holding: false } as const
  return { convId, grants: new Map(), display: null, shot: null, ...flags, doing: '', stop: null, onPause: null }
}
