/** The timers of a page end with it, as in a browser. Node's would go on after the test and find no window. */
import { afterAll } from 'vitest'

const { setTimeout: start, clearTimeout: stop } = globalThis
const timers = new Set<ReturnType<typeof start>>()

globalThis.setTimeout = Object.assign((...args: Parameters<typeof start>) => {
  const timer = start(...args)
  timers.add(timer)
  return timer
}, start)

afterAll(() => {
  for (const timer of timers) stop(timer)
})
