import { createRequire } from 'node:module'
import { Socket } from 'node:net'
import type { Pipe } from '../system/system'

const closeInChildren = 0x80000 // O_CLOEXEC
let open: ((ends: [number, number], flags: number) => number) | undefined

/** Null when there is none to be had. */
export function openPipe(): Pipe | null {
  try {
    open ??= load().func('int pipe2(_Out_ int *ends, int flags)')
  } catch {
    return null // the library has no build for this processor
  }
  const ends: [number, number] = [0, 0]
  if (open(ends, closeInChildren) !== 0) return null
  return { output: new Socket({ fd: ends[0], readable: true, writable: false }), input: ends[1] }
}

/** It takes 15 ms to load: time that a start without commands saves. */
function load() {
  const koffi: typeof import('koffi') = createRequire(import.meta.url)('koffi')
  return koffi.load(null)
}
