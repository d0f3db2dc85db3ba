// Runs before every test file.
import { mkdirSync } from 'node:fs'
import { tmpdir, userInfo } from 'node:os'
import { join } from 'node:path'
import { vi } from 'vitest'

// Commands and tool servers start login shells. The profile of whoever runs the tests may take seconds, and a shell
// that a test kills in the middle of it may leave a lock behind, for which every later one waits.
process.env.HOME = join(tmpdir(), `tavrin-test-home-${userInfo().uid}`)
mkdirSync(process.env.HOME, { recursive: true, mode: 0o700 })

// These two give up after a second, and have no setting for it. A busy machine needs longer.
const { waitFor, waitUntil } = vi
const patient = (options: Parameters<typeof waitFor>[1]) =>
  typeof options === 'number' ? options : { timeout: 60_000, ...options }
vi.waitFor = (check, options) => waitFor(check, patient(options))
vi.waitUntil = (check, options) => waitUntil(check, patient(options))
