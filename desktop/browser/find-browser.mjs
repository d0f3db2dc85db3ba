// The set-up looks for the browser, too, before there are any packages, so this is plain JavaScript.
import { closeSync, openSync, readSync, realpathSync } from 'node:fs'
import { basename } from 'node:path'
import { findProgram } from '../system/find-program.mjs'

const names = {
  linux: [
    'chromium',
    'chromium-browser',
    'google-chrome-stable',
    'google-chrome',
    'microsoft-edge-stable',
    'microsoft-edge',
  ],
  darwin: [
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  ],
  win32: [
    'Google\\Chrome\\Application\\chrome.exe',
    'Chromium\\Application\\chrome.exe',
    'Microsoft\\Edge\\Application\\msedge.exe',
  ],
}

export const noBrowser = [
  'Tavrin draws its windows with a browser, and finds none that it can use.',
  'Please install Google Chrome, Microsoft Edge or Chromium, which must not be a snap, as Ubuntu has it.',
  'TAVRIN_BROWSER can name the path of one that lies elsewhere.',
].join('\n')

/** The browser that `TAVRIN_BROWSER` names, or else the first one installed that can work for us. Null without any. */
export function findBrowser() {
  if (process.env.TAVRIN_BROWSER) return process.env.TAVRIN_BROWSER
  const folders =
    process.platform === 'win32'
      ? ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].map(name => process.env[name] ?? '')
      : undefined
  return findProgram(names[process.platform] ?? [], folders, path => !isSnap(path))
}

/** These can't write into hidden folders, where the browser's own files lie. A script may stand before one. */
function isSnap(path) {
  try {
    return basename(realpathSync(path)) === 'snap' || /^#!.*\/snap\/bin\//s.test(startOf(path))
  } catch {
    return false // it may be run, but not read
  }
}

function startOf(path) {
  const start = Buffer.alloc(8192)
  const file = openSync(path, 'r')
  try {
    return start.toString('latin1', 0, readSync(file, start, 0, start.length, 0))
  } finally {
    closeSync(file)
  }
}
