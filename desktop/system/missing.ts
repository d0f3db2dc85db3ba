/*
 * Answers for desktop services that do not exist. Lookups give null, an empty list or an empty
 * picture, and subscriptions give back a function that has nothing to end. Hidden pages, the trash
 * and secrets fail instead, as a quiet answer would pass for success. Network requests still work,
 * through the global `fetch` and `WebSocket`. Whoever builds a `Platform` from this has to add the
 * members that the type omits.
 */
import type { GlobalKeys, HiddenPages, Net, Notices, Picture, Pictures, Platform, Screen, Tray } from '../api'

const noPicture: Picture = {
  width: 0,
  height: 0,
  empty: true,
  bgra: new Uint8Array(),
  // Can name the constant that is still being made, as it runs only when called. Chained calls
  // thus stay on the same empty picture.
  crop: () => noPicture,
  resize: async () => noPicture,
  png: async () => new Uint8Array(),
  jpeg: async () => new Uint8Array(),
}
const display = { x: 0, y: 0, width: 1280, height: 800 }
/**
 * Being async, it rejects rather than throws at the call. `Promise<never>` fits wherever a promise
 * of something is expected.
 */
const absent = async (): Promise<never> => {
  throw new Error('Not available on this desktop')
}

/** Services as they answer where the desktop has nothing of the kind. */
export const missing: Omit<Platform, 'caps' | 'app' | 'windows' | 'channels' | 'schemes' | 'proxyForPrograms'> = {
  hidden: { open: absent, profile: () => ({ clear: async () => {} }) } satisfies HiddenPages,
  net: {
    setProxy: () => {},
    fetch: (url, o) => fetch(url, o as RequestInit),
    webSocket: async (url, protocols) => new WebSocket(url, protocols),
    addressesOf: () => [],
  } satisfies Net,
  shell: {
    openAddress: async () => false,
    openPath: async () => 'Not available on this desktop',
    showInFolder: () => {},
    trash: absent,
    readShortcut: async () => null,
    programIcon: async () => null,
  },
  dialogs: {
    openFiles: async () => [],
    openFolders: async () => [],
    save: async () => null,
    // The same as a user who dismisses the question, so nothing gets confirmed unseen.
    ask: async (_over, o) => o.cancel,
  },
  tray: { create: () => null } satisfies Tray,
  notices: { show: async () => false } satisfies Notices,
  clipboard: { writeText: async () => {}, readText: async () => '', writePicture: async () => {} },
  pictures: {
    decode: async () => noPicture,
    lighten: async () => null,
    encode: async () => null,
    fromPixels: () => noPicture,
  } satisfies Pictures,
  screen: {
    on: () => () => {},
    displays: () => [{ id: '0', bounds: display, workArea: display, scale: 1 }],
    primary: () => ({ id: '0', bounds: display, workArea: display, scale: 1 }),
    nearest: () => ({ id: '0', bounds: display, workArea: display, scale: 1 }),
    pointer: async () => ({ x: 0, y: 0 }),
    // Both conversions can return their input because the made-up display has a scale of 1.
    toPixels: area => area,
    fromPixels: point => point,
    capture: async () => new Map(),
  } satisfies Screen,
  keys: { take: async () => null } satisfies GlobalKeys,
  light: { surround: () => {}, ripple: () => {} },
  power: { on: () => () => {}, keepAwake: () => () => {} },
  secrets: {
    available: false,
    unread: true,
    prepare: async () => false,
    // Throws at once, unlike `absent`, so a `catch` on a promise would not see it. `available` is
    // false to tell callers beforehand.
    seal: () => {
      throw new Error('Not available on this desktop')
    },
    open: () => {
      throw new Error('Not available on this desktop')
    },
  },
  theme: { on: () => () => {}, set: () => {}, systemDark: false },
}
