// What files are put together from, byte by byte. Numbers are big-endian unless their name says otherwise.

export type Bytes = Uint8Array<ArrayBuffer>

export const bytesOf = (...values: number[]): Bytes => Uint8Array.from(values)
export const zeroBytes = (count: number): Bytes => new Uint8Array(count)
export const asciiBytes = (text: string): Bytes => Uint8Array.from(text, letter => letter.charCodeAt(0))
export const le16 = (value: number): Bytes => bytesOf(value, value >> 8)
export const be16 = (value: number): Bytes => bytesOf(value >> 8, value)

/** Any number of them in a row. A negative one is written as its two's complement. */
export function be32(values: number | readonly number[]): Bytes {
  const list = typeof values === 'number' ? [values] : values
  const view = new DataView(new ArrayBuffer(4 * list.length))
  for (const [i, value] of list.entries()) view.setUint32(4 * i, value)
  return new Uint8Array(view.buffer)
}

export function be64(value: number): Bytes {
  return be32([Math.floor(value / 2 ** 32), value])
}

export function sizeOfAll(parts: readonly Uint8Array[]): number {
  return parts.reduce((size, part) => size + part.length, 0)
}

export function concatBytes(parts: readonly Uint8Array[]): Bytes {
  const whole = new Uint8Array(sizeOfAll(parts))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

export function viewOf(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
}

export function asciiOf(bytes: Uint8Array): string {
  return bytes.reduce((text, byte) => text + String.fromCharCode(byte), '')
}
