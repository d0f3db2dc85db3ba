import { FileBytes } from '../api'

type Key = string | number

/** Where the bytes of that name belong in a message. */
export interface Place {
  path: Key[]
  name: string
}
interface Taken {
  path: Key[]
  bytes: Uint8Array | FileBytes
}

/** Up to here the socket is the faster way. Beyond it the bytes would block this process and the page. */
const socketLimit = 8 * 1024 * 1024
/** Smaller arrays are not worth a request of their own. */
const smallest = 64 * 1024

/** Takes the large byte arrays out of a message that holds too many of them. Files always go beside the socket. */
export function takeOut<T extends object>(message: T): { rest: T; taken: Taken[] } {
  const found = findBytes(message, [], [], [])
  const total = found.reduce((sum, { bytes }) => sum + (bytes instanceof FileBytes ? 0 : bytes.length), 0)
  const taken = found.filter(
    ({ bytes }) => bytes instanceof FileBytes || (total > socketLimit && bytes.length >= smallest),
  )
  return { rest: taken.reduce((rest, { path }) => withValue(rest, path, null), message), taken }
}

export function putBack<T>(message: T, parts: { path: Key[]; bytes: Uint8Array }[]): T {
  return parts.reduce((whole, { path, bytes }) => withValue(whole, path, bytes), message)
}

/**
 * Looks into plain objects and arrays. `above` holds the containers on the way down, as values may contain themselves.
 * Every message passes here, so what can hold no bytes is skipped early.
 */
function findBytes(value: object, path: Key[], above: object[], found: Taken[]): Taken[] {
  const look = (key: Key, inner: unknown) => {
    if (typeof inner !== 'object' || inner === null) return
    path.push(key)
    findBytes(inner, path, above, found)
    path.pop()
  }
  if (value instanceof Uint8Array || value instanceof FileBytes) found.push({ path: [...path], bytes: value })
  else if (!above.includes(value)) {
    above.push(value)
    if (Array.isArray(value)) for (let index = 0; index < value.length; index++) look(index, value[index])
    else if (isPlain(value)) for (const key of Object.keys(value)) look(key, value[key])
    above.pop()
  }
  return found
}

function isPlain(value: object): value is Record<string, unknown> {
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}

/** Copies the containers on the way, so that the sender's own value stays as it is. */
function withValue<T>(container: T, [key, ...rest]: Key[], value: unknown): T {
  if (key === undefined) return value as T
  const copy = (Array.isArray(container) ? [...container] : { ...container }) as Record<Key, unknown>
  copy[key] = withValue(copy[key], rest, value)
  return copy as T
}
