import koffi, { type LibraryHandle } from 'koffi'

/** What Windows hands out for windows, icons, processes and memory of its own. 0 is none. */
export type Handle = number

/** A value that Windows fills in. */
export type Out<T> = [T]

/**
 * The functions of one of Windows' libraries, each declared as its header has it. A library is loaded at the first call,
 * so reading these files costs nothing, and a function that this Windows lacks is missed by nobody else.
 *
 * Windows tells scaled coordinates to a thread that has not asked for real pixels, so that comes first of all.
 */
export function library(name: string) {
  let loaded: LibraryHandle | undefined
  return <F extends (...args: never[]) => unknown>(declaration: string): F => {
    let call: ((...args: unknown[]) => unknown) | undefined
    return ((...args: unknown[]) => {
      if (!loaded) countInPixels()
      loaded ??= koffi.load(name)
      call ??= loaded.func(declaration)
      return call(...args)
    }) as unknown as F
  }
}

const perMonitor = -4

/** Asks for real pixels also for threads that Windows starts in this process. Only before anything else. */
export const countEverywhereInPixels = (): unknown =>
  koffi.load('user32.dll').func('bool SetProcessDpiAwarenessContext(intptr context)')(perMonitor)

let inPixels = false
function countInPixels(): void {
  if (inPixels) return
  inPixels = true
  koffi.load('user32.dll').func('intptr SetThreadDpiAwarenessContext(intptr context)')(perMonitor)
}

export const kernel = library('kernel32.dll')
export const user = library('user32.dll')
export const gdi = library('gdi32.dll')
export const shell = library('shell32.dll')

/** Gives back a bitmap, a region or the like. */
export const forgetDrawing = gdi<(object: Handle) => boolean>('bool DeleteObject(intptr object)')

/** Sizes and habits of this Windows, by number. */
export const metric = user<(what: number) => number>('int GetSystemMetrics(int what)')

// Structures that several libraries use

export interface Edges {
  left: number
  top: number
  right: number
  bottom: number
}
koffi.struct('RECT', { left: 'int32', top: 'int32', right: 'int32', bottom: 'int32' })
koffi.struct('POINT', { x: 'int32', y: 'int32' })
koffi.struct('SIZE', { width: 'int32', height: 'int32' })

export const areaOf = ({ left, top, right, bottom }: Edges) => ({
  x: left,
  y: top,
  width: right - left,
  height: bottom - top,
})

/** A POINT that is handed over by value travels as one number. */
export const packed = ({ x, y }: { x: number; y: number }): bigint =>
  (BigInt.asIntN(32, BigInt(x)) & 0xffffffffn) | (BigInt(y) << 32n)

// Texts

/** The text that a call writes into the space it is given, in characters. It answers how many it wrote. */
export function written(write: (space: Buffer, size: number) => number, size = 1024): string {
  const space = Buffer.alloc(size * 2)
  return space.toString('utf16le', 0, Math.max(write(space, size), 0) * 2)
}

/** A text that ends with a zero, or with its space. */
export const textIn = (space: Buffer): string => space.toString('utf16le').split('\0', 1)[0] ?? ''

/** A text that lies in Windows' memory, up to its closing zero. */
export const textAt = (pointer: Handle): string => (pointer ? koffi.decode.string16(BigInt(pointer)) : '')

/** Bytes from Windows' memory, copied. */
export const bytesAt = (pointer: Handle, count: number): Buffer =>
  Buffer.from(new Uint8Array(koffi.view(BigInt(pointer), count)))

// Errors

export const lastError = kernel<() => number>('uint32 GetLastError()')
const FormatMessageW = kernel<
  (flags: number, source: null, code: number, language: number, text: Buffer, size: number, values: null) => number
>(
  'uint32 FormatMessageW(uint32 flags, void *source, uint32 code, uint32 language, _Out_ uint8 *text, uint32 size, void *values)',
)
const [fromSystem, ignoreInserts] = [0x1000, 0x200]

/** Why Windows refused something, in the user's language. */
export class WindowsError extends Error {
  constructor(
    /** Of a call that just failed, unless given. Results of COM and numbers of `GetLastError` alike. */
    readonly code = lastError(),
    what = '',
  ) {
    const said = written((text, size) =>
      FormatMessageW(fromSystem | ignoreInserts, null, code >>> 0, 0, text, size, null),
    )
    const reason = said.trim() || `Windows error 0x${(code >>> 0).toString(16)}`
    super(reason.includes('%1') ? reason.replace('%1', what) : what ? `${what}: ${reason}` : reason)
  }
}

/** For calls that answer false, 0 or null when they fail. */
export function sure<T>(answer: T, what?: string): T {
  if (!answer) throw new WindowsError(undefined, what)
  return answer
}

/** Throws when the result says that the call has failed. */
export function succeeded(result: number, what?: string): void {
  if (result < 0) throw new WindowsError(result, what)
}
