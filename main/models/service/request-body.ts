import { randomUUID } from 'node:crypto'
import { open, stat } from 'node:fs/promises'
import type { RequestOptions } from '../../../desktop'

/** A request in any format, with the fields that are changed when a service refuses them. */
export interface RequestBody {
  model: string
  stream?: boolean
  max_tokens?: number
  max_completion_tokens?: number
  max_output_tokens?: number
  temperature?: number
  /** In chat completions. */
  reasoning_effort?: string
  /** In the Responses interface, and at OpenRouter. */
  reasoning?: { effort?: string; summary?: 'auto' }
  thinking?: { budget_tokens?: number; display?: string; block_binding?: object }
  [field: string]: unknown
}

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
  const pieces = JSON.stringify(data, withPlainText).split(standIns)
  if (pieces.length === 1) return { body: pieces[0] }
  const parts = pieces.map((piece, i) => (i % 2 === 0 ? Buffer.from(piece) : (paths[Number(piece)] ?? '')))
  const lengths = await Promise.all(parts.map(lengthOf))
  const length = lengths.reduce((sum, one) => sum + one, 0)
  return { body: () => bytesOf(parts), headers: { 'Content-Length': String(length) } }
}

/**
 * A text that was shortened may end in half an emoji, and commands write zero bytes, between names or when they show a
 * program. Strict services refuse such a request, and with it all that follow in its chat.
 */
function withPlainText(_: string, value: unknown): unknown {
  return typeof value === 'string' ? value.toWellFormed().replace(/\0+/g, '␀') : value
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

const pieceLength = 384 * 1024

async function* base64Of(path: string): AsyncGenerator<Uint8Array> {
  for (let at = 0; ; ) {
    const bytes = await pieceOf(path, at)
    if (bytes.length === 0) return
    // Three bytes are four letters, so what is left of a piece goes with the next.
    const whole = bytes.length < 3 ? bytes.length : bytes.length - (bytes.length % 3)
    yield Buffer.from(bytes.toString('base64', 0, whole), 'latin1')
    at += whole
  }
}

/** Opens the file for each piece: when a service refuses the request halfway, nobody would close it. */
async function pieceOf(path: string, at: number): Promise<Buffer> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(pieceLength), 0, pieceLength, at)
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}
