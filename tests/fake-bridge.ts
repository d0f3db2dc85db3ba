import { vi } from 'vitest'
import type { pageRequests } from '../shared/channels'
import { type Answers, pageBridge } from './page-bridge'

/**
 * A main process for tests of pages, which keeps what it was asked. To be called before the page's own modules ask for
 * anything.
 */
export function fakeBridge(answers: Answers = {}) {
  const asked = vi.fn<(method: string, ...args: unknown[]) => void>()
  const { bridge, tell } = pageBridge(answers, asked)
  vi.stubGlobal('zivel', bridge)
  return {
    answers,
    asked,
    /** The arguments of every call of one method so far. */
    callsOf: (method: keyof typeof pageRequests) =>
      asked.mock.calls.filter(([name]) => name === method).map(([, ...args]) => args),
    tell,
  }
}
