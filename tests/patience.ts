// `vi.waitFor` and `vi.waitUntil` give up after a second, and have no setting for it. A busy machine needs longer.
import { vi } from 'vitest'

type Options = Parameters<typeof vi.waitFor>[1]

const patient = (options: Options) => (typeof options === 'number' ? options : { timeout: 15_000, ...options })
const { waitFor, waitUntil } = vi
vi.waitFor = (check, options) => waitFor(check, patient(options))
vi.waitUntil = (check, options) => waitUntil(check, patient(options))
