import { defineConfig } from 'vitest/config'
import { bundled } from './scripts/bundled.mjs'

/** These limits only end what hangs: a busy machine takes ten times as long as a quiet one. */
const expect = { poll: { timeout: 30_000 } }
const limits = (testTimeout: number) => ({ testTimeout, hookTimeout: testTimeout })
const setupFiles = ['tests/set-up.ts']

/** Folders of code that only runs on another system than this. */
const otherSystems = ['linux', 'darwin', 'win32']
  .filter(name => name !== process.platform)
  .map(name => `desktop/${name}/**`)

/** Three kinds of test: plain ones in Node, pages in a made-up DOM, and what needs a real browser. */
export default defineConfig({
  test: {
    projects: [
      {
        plugins: [bundled()],
        test: {
          name: 'plain',
          expect,
          setupFiles,
          include: ['{shared,desktop,main,bridges,scripts}/**/*.test.{ts,mjs}'],
          exclude: ['**/*.browser.test.ts', ...otherSystems],
          environment: 'node',
          ...limits(60_000),
        },
      },
      {
        test: {
          name: 'pages',
          expect,
          setupFiles: [...setupFiles, 'tests/page-timers.ts'],
          include: ['renderer/**/*.test.{ts,tsx}'],
          environment: 'happy-dom',
          ...limits(60_000),
        },
      },
      {
        plugins: [bundled()],
        test: {
          name: 'program',
          expect,
          setupFiles,
          include: ['tests/**/*.test.ts', '**/*.browser.test.ts'],
          exclude: ['node_modules', 'dist'],
          environment: 'node',
          ...limits(120_000),
          // After the quick ones, and few at a time: each starts browsers, and what they show depends on time.
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
