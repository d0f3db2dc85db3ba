/*
 * Records one long streamed answer from the practice service and replays it from a plain local
 * server to two clients, the program's own and the openai package. The file runs itself for this:
 * with a reader's name as argument it does a single reading and prints it as JSON, and without one
 * it starts those processes, compares their medians and prints the rows. Last, wholeWay starts the
 * whole program and takes the main process's share of a core while a fast answer streams into the
 * window.
 */
import { execFile } from 'node:child_process'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { promisify } from 'node:util'
import OpenAI from 'openai'
import { createNet } from '../desktop/net/client'
import { Routes, straight } from '../desktop/net/routes'
import { streamChatCompletion } from '../main/models/chat-completions/chat-completions'
import { callWith } from '../main/models/model-call.fixture'
import { startProgram } from '../tests/program/program'
import { serveLocally } from '../tests/services/local-server'
import { startModelService } from '../tests/services/model'
import { cpuTime, median, ms, row, times } from './measure'

/**
 * What one child process prints, and also the medians over several of them.
 */
interface Reading {
  /** Until the first text, in ms. */
  first: number
  /** Processor time, in ms. */
  cpu: number
  /** Memory that reading has taken, in MB. */
  memory: number
  /**
   * Length of the text that was read; it gives the size named in the row.
   */
  letters: number
}

/**
 * The keys double as the command-line argument that tells a child process which reader to run.
 */
const readers = { ours: readOurs, openai: readOpenai }

/** Reading a long streamed answer, beside the official client for such services; then the whole way to the page. */
export async function main([reader, baseURL = '']: string[] = []): Promise<void> {
  if (reader) {
    // Each reader has a process of its own, so that their memory can be told apart.
    console.log(JSON.stringify(await measure(readers[reader as keyof typeof readers], baseURL)))
    return
  }
  const service = await startModelService()
  const recorded = await serveRecorded(await record(service.baseURL))
  // One after the other, so that the two never compete for the processor.
  const [ours, openai] = [await several('ours', recorded.url), await several('openai', recorded.url)]
  recorded.stop()
  const size = `${(ours.letters / 1e6).toFixed(1)} million letters`
  row(`A streamed answer of ${size}: processor`, ms(ours.cpu), `${times(ours.cpu, openai.cpu)} the openai package`, '1')
  row('  until its first text', ms(ours.first), `${times(ours.first, openai.first)} the openai package`, '1')
  row('  memory', `${Math.round(ours.memory)} MB`, `${times(ours.memory, openai.memory)} the openai package`, '1')
  service.stop()
  await wholeWay()
}

async function record(baseURL: string): Promise<Buffer> {
  const messages = [{ role: 'user', content: '#flood 1000000' }]
  const body = JSON.stringify({ model: 'practice-large', messages, stream: true })
  const response = await fetch(`${baseURL}/chat/completions`, { method: 'POST', body })
  // The answer is held whole, so the replay spends no time on making it.
  return Buffer.from(await response.arrayBuffer())
}

async function serveRecorded(answer: Buffer): Promise<{ url: string; stop(): void }> {
  // Pieces of 4096 bytes cut without regard to events or letters, so a reader must join what was
  // split: 10,000 bytes make 4096, 4096 and 1808.
  const pieces = Array.from({ length: Math.ceil(answer.length / 4096) }, (_, i) =>
    answer.subarray(i * 4096, (i + 1) * 4096),
  )
  const server = createServer((_, reply) => {
    reply.writeHead(200, { 'Content-Type': 'text/event-stream' })
    Readable.from(pieces).pipe(reply)
  })
  const { origin, stop } = await serveLocally(server)
  return { url: `${origin}/v1`, stop }
}

async function several(reader: keyof typeof readers, url: string): Promise<Reading> {
  const script = join(import.meta.dirname, '../scripts/run.mjs')
  const readings: Reading[] = []
  for (let i = 0; i < 5; i++) {
    const { stdout } = await promisify(execFile)(process.execPath, [script, 'bench/chat.bench.ts', reader, url])
    // The reading is the last line printed; whatever came before it is ignored.
    readings.push(JSON.parse(stdout.trim().split('\n').at(-1) ?? ''))
  }
  // Each figure has its own median, so the four may come from different runs.
  const middle = (key: keyof Reading) => median(readings.map(reading => reading[key]))
  return { first: middle('first'), cpu: middle('cpu'), memory: middle('memory'), letters: middle('letters') }
}

/** Gets ready, and answers what reads an answer. */
type Reader = (baseURL: string) => (onText: () => void) => Promise<string>

async function measure(reader: Reader, baseURL: string): Promise<Reading> {
  // Setting up the client comes before the clock and the first counters, so only the reading is
  // measured.
  const read = reader(baseURL)
  const before = process.resourceUsage()
  const start = performance.now()
  let first = 0
  const text = await read(() => {
    // Only the first text sets it; later calls find it filled.
    first ||= performance.now() - start
  })
  const after = process.resourceUsage()
  // Node gives these times in microseconds.
  const cpu = (after.userCPUTime + after.systemCPUTime - before.userCPUTime - before.systemCPUTime) / 1000
  // maxRSS is the peak in kilobytes, so this is how far reading raised it. At least 1, or a
  // reading that stays below the earlier peak would give 0 and spoil the ratio.
  return { first, cpu, memory: Math.max(1, (after.maxRSS - before.maxRSS) / 1024), letters: text.length }
}

function readOurs(baseURL: string) {
  const { fetch } = createNet(new Routes(async () => straight))
  return async (onText: () => void) => {
    // Other kinds of events pass unheeded, so the first time means the same for both readers: the
    // first text.
    const call = callWith('hi', { baseURL }, { fetch, emit: event => event.type === 'text' && onText() })
    await streamChatCompletion(call)
    return call.result.content
  }
}

function readOpenai(baseURL: string) {
  const client = new OpenAI({ baseURL, apiKey: 'key' })
  const messages = [{ role: 'user' as const, content: 'hi' }]
  return async (onText: () => void) => {
    let text = ''
    for await (const chunk of await client.chat.completions.create({ model: 'm', messages, stream: true })) {
      const delta = chunk.choices[0]?.delta.content
      // Some chunks carry no text, such as one that only ends the answer.
      if (!delta) continue
      onText()
      text += delta
    }
    return text
  }
}

/** A fast answer on its way into the window. */
async function wholeWay(): Promise<void> {
  const service = await startModelService()
  const program = await startProgram({ settings: { ...service.settings, introSeen: true } })
  try {
    const field = program.page.locator('textarea').first()
    await field.fill('#rate 2000 #flood 200000')
    await field.press('Enter')
    // The start of the answer is left out; what follows is a steady stretch.
    await program.page.waitForTimeout(3000)
    const before = cpuTime(program.process.pid)
    await program.page.waitForTimeout(8000)
    // Processor time over the time passed, both in milliseconds: 2400 of 8000 gives 30 %.
    const share = (cpuTime(program.process.pid) - before) / 8000
    row('2,000 pieces of text a second, main process', `${Math.round(share * 100)} % of one core`, '', '33 %')
  } finally {
    await program.stop()
    service.stop()
  }
}
