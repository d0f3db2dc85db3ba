/** The timers of a page end with it, as in a browser. Node's would go on after the test and find no window. */
import { configure } from '@testing-library/react'
import { afterAll, vi } from 'vitest'

configure({ asyncUtilTimeout: 60_000 }) // a busy computer needs more than a second

const { setTimeout: start, clearTimeout: stop } = globalThis
const timers = new Set<ReturnType<typeof start>>()

globalThis.setTimeout = Object.assign((...args: Parameters<typeof start>) => {
  const timer = start(...args)
  timers.add(timer)
  return timer
}, start)

afterAll(async () => {
  await vi.dynamicImportSettled() // nor would a library that is still on its way
  for (const timer of timers) stop(timer)
}, 60_000)
