import { defineConfig } from 'vitest/config'
import { bundled } from './scripts/bundled.mjs'
import { iconOutlines } from './scripts/icon-outlines.mjs'

/** They only end what hangs: a busy machine takes twenty times as long as a quiet one. */
const limits = { expect: { poll: { timeout: 60_000 } }, testTimeout: 300_000, hookTimeout: 300_000 }
const setupFiles = ['tests/set-up.ts']

/** Newer versions of Node have a `localStorage` of their own, which would take the place of the page's. */
const noStorage = ['--no-experimental-webstorage'].filter(name => process.allowedNodeEnvironmentFlags.has(name))

/** Folders of code that only runs on another system than this. */
const otherSystems = ['linux', 'darwin', 'win32']
  .filter(name => name !== process.platform)
  .map(name => `desktop/${name}/**`)

/** Three kinds of test: plain ones in Node, pages in a made-up DOM, and what needs a real browser. */
export default defineConfig({
  test: {
    globalSetup: 'tests/temporary-files.ts',
    projects: [
      {
        plugins: [bundled()],
        test: {
          name: 'plain',
          setupFiles,
          include: ['{shared,desktop,main,bridges,scripts}/**/*.test.{ts,mjs}'],
          exclude: ['**/*.browser.test.ts', ...otherSystems],
          environment: 'node',
          ...limits,
        },
      },
      {
        plugins: [iconOutlines()],
        test: {
          name: 'pages',
          setupFiles: [...setupFiles, 'tests/page-timers.ts', 'tests/page-readers.ts'],
          include: ['renderer/**/*.test.{ts,tsx}'],
          environment: 'happy-dom',
          execArgv: noStorage,
          ...limits,
        },
      },
      {
        plugins: [bundled()],
        test: {
          name: 'program',
          setupFiles,
          include: ['tests/**/*.test.ts', '**/*.browser.test.ts'],
          exclude: ['node_modules', 'dist'],
          environment: 'node',
          ...limits,
          // After the quick ones, and few at a time: each starts browsers, and what they show depends on time.
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
