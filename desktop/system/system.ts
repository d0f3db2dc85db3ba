import type { Socket } from 'node:net'
import type { Readable } from 'node:stream'
import type { Dialogs, Notices, Off, Pictures, Tray } from '../api'
import type { ProxyRules } from '../net/routes'
import type { DisplayServer } from './display'
import type { KeyStore } from './secrets'
import type { Opener } from './shell'

export interface Program {
  name: string
  appId: string
  /** Path of a PNG. */
  icon: string
  /** Folder of its per-user data. */
  root: string
  /** Path of the one that draws its windows. */
  browser: string
}

/** A process, and all that it starts. */
export interface HeldProcess {
  end(): void
  /** To be called when the process itself has ended. What it has left running stays held. */
  forgetIfEnded(): void
}

export interface Pipe {
  /** What is written comes out here. */
  output: Readable
  /** A file number, for a program to write to. Whoever hands it over then closes it. */
  input: number
}

/** What every operating system does in its own way. */
export interface System {
  readProxy(): Promise<ProxyRules>
  /** Whether the other end of a connection within this computer is a program of the same user. */
  isOwnPeer(socket: Socket): Promise<boolean>
  dialogs: Dialogs
  /** Only where they are drawn by a program that may not be installed. */
  hasDialogs?(): boolean
  /** Null where only the browser can speak to the screen. */
  openDisplay(profile: string, pictures: Pictures): Promise<DisplayServer | null>
  openSession(program: Program): Promise<SystemSession>
  /** Tells when the user logs off or the computer shuts down. Elsewhere a signal says so. */
  onSessionEnd?(tell: () => void): void
  /** Empty when the process has gone, or is not ours to look at. */
  commandLineOf(id: number): Promise<string>
  /** Whose valid signature a program bears. Only where programs are signed. */
  signerOf?(path: string): Promise<string>
  /** Has a process end with all that it starts, when told to and when this one ends. */
  holdProcess?(id: number): HeldProcess | null
  /** Only where the pipes that Node gives to a program are no real ones. */
  openPipe?(): Pipe | null
}

/** The user's desktop around us. Null is what it does not have. */
export interface SystemSession {
  opener: Opener
  tray: Tray | null
  notices: Notices | null
  keyStore: KeyStore | null
  keepAwake: ((reason: string) => Off) | null
  /** Tells at once whether the desktop is dark, and whenever that changes. */
  watchDark(tell: (dark: boolean) => void): Promise<void>
}
