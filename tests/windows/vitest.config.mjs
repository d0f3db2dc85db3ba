/** For the tests that build-tests.mjs has put together. In Wine everything takes longer. */
export default {
  test: {
    // A file whose tests are all left out here may end while a piece of it still loads. All other errors count.
    onUnhandledError: error => error.name !== 'EnvironmentTeardownError',
    include: ['**/*.test.js'],
    exclude: ['pieces'],
    setupFiles: ['tests/set-up.js'],
    experimental: { viteModuleRunner: false, nodeLoader: false },
    expect: { poll: { timeout: 60_000 } },
    testTimeout: 180_000,
    hookTimeout: 180_000,
  },
}
