import { randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { RequestOptions } from '../../../desktop'

/** Only this process knows it, so no message can have a file sent. */
const key = randomUUID()
const standIns = new RegExp(`${key}-(\\d+);`)
/** By the numbers of their stand-ins. No other file can be sent by one. */
const paths: string[] = []

/**
 * Stands for a file's bytes in base64, anywhere in a request. They are read while it is sent: as text, a few videos fill
 * the memory and hold up the program for seconds.
 */
export function base64Later(path: string): string {
  if (!paths.includes(path)) paths.push(path)
  return `${key}-${paths.indexOf(path)};`
}

/** The JSON of a request, with its files in their places. */
export async function jsonBody(data: unknown): Promise<Pick<RequestOptions, 'body' | 'headers'>> {
  const pieces = JSON.stringify(data).split(standIns)
  if (pieces.length === 1) return { body: pieces[0] }
  const parts = pieces.map((piece, i) => (i % 2 === 0 ? Buffer.from(piece) : (paths[Number(piece)] ?? '')))
  const lengths = await Promise.all(parts.map(lengthOf))
  const length = lengths.reduce((sum, one) => sum + one, 0)
  return { body: () => bytesOf(parts), headers: { 'Content-Length': String(length) } }
}

/** Texts are bytes already, files still paths. */
type Part = Buffer | string

async function lengthOf(part: Part): Promise<number> {
  return typeof part === 'string' ? 4 * Math.ceil((await stat(part)).size / 3) : part.length
}

async function* bytesOf(parts: Part[]): AsyncGenerator<Uint8Array> {
  for (const part of parts) {
    if (typeof part === 'string') yield* base64Of(part)
    else yield part
  }
}

/** Three bytes are four letters, so what is left of a piece goes with the next. */
async function* base64Of(path: string): AsyncGenerator<Uint8Array> {
  let left = Buffer.alloc(0)
  for await (const read of createReadStream(path, { highWaterMark: 384 * 1024 })) {
    const bytes = left.length > 0 ? Buffer.concat([left, read]) : read
    const whole = bytes.length - (bytes.length % 3)
    left = bytes.subarray(whole)
    yield Buffer.from(bytes.toString('base64', 0, whole), 'latin1')
  }
  yield Buffer.from(left.toString('base64'), 'latin1')
}
