import { join } from 'node:path'

/** For the tests that build-tests.mjs has put together. In Wine everything takes longer. */
export default {
  test: {
    include: ['**/*.test.js'],
    exclude: ['pieces'],
    setupFiles: ['tests/set-up.js'],
    execArgv: ['--enable-source-maps', `--require=${join(import.meta.dirname, 'test-process.cjs')}`],
    experimental: { viteModuleRunner: false, nodeLoader: false },
    expect: { poll: { timeout: 60_000 } },
    testTimeout: 180_000,
    hookTimeout: 180_000,
  },
}
