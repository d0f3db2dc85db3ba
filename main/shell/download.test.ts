/*
 * Runs `downloadWithResume` with the real `fetch` against a local HTTP server that gives scripted
 * answers, and compares the resulting file with random content. `downloading` starts the server,
 * lays down what an earlier run may have left, and returns the running download, the headers of
 * the requests so far and a reader for the file. A test awaits `done` before it looks at either.
 */
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { type Download, DownloadUnwanted, downloadWithResume } from './download'

type Answer = (response: ServerResponse, request: IncomingMessage) => unknown

/**
 * Random, so that bytes joined at a wrong offset would show in the comparison.
 */
const content = randomBytes(200_000)
const half = content.subarray(0, 100_000)
const length = { 'content-length': content.length }

const whole: Answer = response => response.writeHead(200, length).end(content)
/**
 * Without `end`, the client gets 100,000 of the 200,000 announced bytes and then silence. The etag
 * is a strong one, which a Transfer keeps and sends back as `If-Range`.
 */
const stalling: Answer = response => response.writeHead(200, { ...length, etag: '"one"' }).write(half)
const partFrom =
  (from: number): Answer =>
  response =>
    response.writeHead(206, { 'content-range': `bytes ${from}-199999/200000` }).end(content.subarray(from))
const status =
  (code: number): Answer =>
  response =>
    response.writeHead(code).end('no')

/** A server that gives the answers in turn. */
async function downloading(answers: Answer[], options: Partial<Download> = {}, held?: Uint8Array) {
  const asked: IncomingMessage['headers'][] = []
  // `push` returns the new length, so the first request takes answer 0. A request beyond the list
  // gets no response.
  const server = createServer((request, response) => answers[asked.push(request.headers) - 1]?.(response, request))
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const dir = mkdtempSync(join(tmpdir(), 'download-'))
  onTestFinished(() => {
    // `close` alone would leave the connection of a stalling answer open.
    server.close().closeAllConnections()
    rmSync(dir, { recursive: true })
  })
  const path = join(dir, 'file')
  if (held) writeFileSync(path, held)
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const net = { fetch: (address: string, init?: object) => fetch(address, init) }
  const done = downloadWithResume(net, { url, path, signal: new AbortController().signal, ...options })
  return { done, asked, file: () => readFileSync(path) }
}

test('a download that stalls goes on from its last byte', async () => {
  const breaks: unknown[] = []
  const onBreak = (error: Error, received: number) => breaks.push([error.message, received])
  const { done, asked, file } = await downloading([stalling, partFrom(100_000)], { tries: 3, stallMs: 5000, onBreak })
  expect(await done).toBe(content.length)
  expect(file().equals(content)).toBe(true)
  expect(asked[1]).toMatchObject({ range: 'bytes=100000-', 'if-range': '"one"' })
  expect(breaks).toEqual([['半分钟没有收到数据', 100_000]])
})

// A row gives the bytes held, the answers, and the `Range` of each request, undefined where none
// was sent. `tries` stays at 1, so a second request comes from within the same try: `partFrom(7)`
// begins at 7 and not at 100,000, so `ask` removes the file and asks again from 0.
test.each<[string, Uint8Array, Answer[], (string | undefined)[]]>([
  ['is continued', half, [partFrom(100_000)], ['bytes=100000-']],
  ['is replaced when the server ignores ranges', half, [whole], ['bytes=100000-']],
  ['is not joined to another part than the one asked for', half, [partFrom(7), whole], ['bytes=100000-', undefined]],
  ['is dropped when the server has no such range', half, [status(416), whole], ['bytes=100000-', undefined]],
  ['is dropped when it is longer than the file', Buffer.concat([content, half]), [whole], [undefined]],
  ['is enough when it is whole', content, [], []],
])('what an earlier run has left %s', async (_, held, answers, ranges) => {
  const { done, asked, file } = await downloading(answers, { size: content.length }, held)
  await done
  expect(file().equals(content)).toBe(true)
  expect(asked.map(headers => headers.range)).toEqual(ranges)
})

test.each<[string, Answer, object]>([
  ['a refusal', status(403), expect.objectContaining({ status: 403, body: 'no' })],
  [
    'a page',
    response => response.writeHead(200, { 'content-type': 'text/html' }).end('<p>'),
    expect.any(DownloadUnwanted),
  ],
  ['too much, announced', whole, expect.any(DownloadUnwanted)],
  ['too much, unannounced', response => response.write(content), expect.any(DownloadUnwanted)],
])('%s is not tried again', async (_, answer, error) => {
  // With three tries allowed, a single request shows that the error is final. The limit is
  // exceeded either by the announced length, before the file is opened, or by the count of
  // received bytes.
  const { done, asked } = await downloading([answer], { tries: 3, largest: 1000, unwantedTypes: /^text\/html/ })
  await expect(done).rejects.toEqual(error)
  expect(asked).toHaveLength(1)
})

test('stopping ends it at once and keeps what has arrived', async () => {
  const stop = new AbortController()
  // Progress is told after a piece is appended, so at 100,000 the whole half is already in the
  // file.
  const onProgress = (received: number) => received === half.length && stop.abort(new Error('stopped'))
  const { done, file } = await downloading([stalling], { tries: 3, signal: stop.signal, onProgress })
  await expect(done).rejects.toThrow('stopped')
  expect(file().equals(half)).toBe(true)
})
