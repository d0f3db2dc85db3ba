import koffi from 'koffi'
import { type Handle, library, type Out, succeeded, textAt } from './library'

/** Objects of Windows' component model: each has a table of methods, which are called by their place in it. */

const ole = library('ole32.dll')
const CoInitializeEx = ole<(reserved: null, how: number) => number>('int32 CoInitializeEx(void *reserved, uint32 how)')
const CoCreateInstance = ole<(kind: Buffer, outer: null, where: number, face: Buffer, object: Out<Handle>) => number>(
  'int32 CoCreateInstance(uint8 *kind, void *outer, uint32 where, uint8 *face, _Out_ intptr *object)',
)
const CoTaskMemFree = ole<(memory: Handle) => void>('void CoTaskMemFree(intptr memory)')

const oneThread = 2
const inThisProcess = 1

/** Once in each thread that makes objects. They belong to it. */
export const startCom = (): void => void CoInitializeEx(null, oneThread)

/** What a call writes into the place that it is given. */
export function answered<T extends number | bigint = Handle>(call: (out: Out<T>) => void): T {
  const out = [0] as Out<T>
  call(out)
  return out[0]
}

/** As headers write it: "43826d1e-e718-42ee-bc55-a1e261c37bfe". */
export function guid(text: string): Buffer {
  const bytes = Buffer.from(text.replaceAll('-', ''), 'hex')
  bytes.subarray(0, 4).reverse()
  bytes.subarray(4, 6).reverse()
  bytes.subarray(6, 8).reverse()
  return bytes
}

export const create = (kind: string, face: string): Handle =>
  answered(object => succeeded(CoCreateInstance(guid(kind), null, inThisProcess, guid(face), object), kind))

/** The method at a place of the table, counted from 0, with what its header has after the object itself. */
export function method<A extends unknown[] = []>(place: number, values = ''): (object: Handle, ...values: A) => void {
  let type: ReturnType<typeof koffi.proto> | undefined
  return (object, ...given) => {
    type ??= koffi.proto(`int32 (intptr self${values && `, ${values}`})`)
    const table = koffi.decode.int64(BigInt(object))
    const address = koffi.decode.int64(BigInt(table) + BigInt(place * 8))
    succeeded(koffi.call(BigInt(address), type, object, ...given))
  }
}

const releaseIt = method(2)
export function release(object: Handle): void {
  if (object) releaseIt(object)
}

/** An object by another of its faces. Throws when it lacks that. */
const queryInterface = method<[face: Buffer, object: Out<Handle>]>(0, 'uint8 *face, _Out_ intptr *object')
export const faceOf = (object: Handle, face: string): Handle =>
  answered(other => queryInterface(object, guid(face), other))

/** A text that was made for us, and has to be given back. */
export function takeText(pointer: Handle): string {
  const text = textAt(pointer)
  CoTaskMemFree(pointer)
  return text
}

const SysFreeString = library('oleaut32.dll')<(text: Handle) => void>('void SysFreeString(intptr text)')

/** A text that an object for scripts made for us, and that has to be given back. */
export function takeString(pointer: Handle): string {
  const text = textAt(pointer)
  SysFreeString(pointer)
  return text
}

/** Null where the system, or the app that is asked, doesn't know how to answer. */
export function attempt<T>(ask: () => T): T | null {
  try {
    return ask()
  } catch {
    return null
  }
}
