// Loaded before every file of tests. Vitest has each process report the modules that it reads, for a watch that nobody
// keeps here. A report that comes when the tests have just ended would fail the whole run.
const modules = require('node:module')
const { register } = modules
modules.register = (hooks, { parentURL }) => register(hooks, { parentURL, data: {} })
