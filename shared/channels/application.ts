import { ask, tell } from './row'

/** What pages know about the program they belong to. */
export interface AppInfo {
  platform: string
  version: string
  runtimeVersion: string
  engineVersion: string
  dataDir: string
  /** For the program's notes to models. */
  noteCode: string
  /** This desktop lets the user cut pieces out of the screen. */
  canCapture: boolean
  /** The program can stay in a tray when its window is closed. */
  hasTray: boolean
  /** Quiet time before memory is learned from a conversation, in ms. */
  learnIdleMs: number
  /** Wait before memory is tidied, in ms. */
  tidyDelayMs: number
}

export interface DesktopNote {
  title: string
  body: string
  /** Opened by a click on the note. */
  convId?: string
  /** Only when the window is out of sight. */
  hiddenOnly?: boolean
}

export interface TitleBarColours {
  color: string
  symbolColor: string
  base: string
}

/** Addresses of ours lead nowhere outside: where one stands, the text is to hold the picture itself. */
export type TextWithPictures = (string | { picture: string })[]

export const applicationRequests = {
  info: ask<[], AppInfo>('app:info'),
  notify: ask<[note: DesktopNote], boolean>('app:notify'),
  openExternal: ask<[address: string], void>('shell:openExternal'),
  openDataDir: ask<[], string>('shell:openDataDir'),
  setOverlay: ask<[colours: TitleBarColours], void>('window:overlay'),
  reloadWindow: ask<[], void>('window:reload'),
  setArtifact: ask<[id: string, html: string], boolean>('artifact:set'),
  saveFile: ask<[name: string, text: string | TextWithPictures], boolean>('artifact:save'),
  openInBrowser: ask<[name: string, html: string], boolean>('artifact:openInBrowser'),
}

export const applicationNews = {
  /** The id of a conversation to open. */
  onOpenConv: tell<string>('app:open-conv'),
}
