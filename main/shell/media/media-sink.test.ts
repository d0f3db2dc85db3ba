import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { AttachmentStore } from '../data/attachment-store'
import { MediaSink } from './media-sink'

let dir: string
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'sink-'))
})
afterEach(() => rmSync(dir, { recursive: true, force: true }))

const png = Buffer.alloc(64)
png.write('\x89PNG', 'latin1')
png.writeUInt32BE(640, 16)
png.writeUInt32BE(480, 20)

/** Answers every address with the same response. */
const sinkOn = (body: BodyInit = '', headers: Record<string, string> = {}, status = 200) => {
  const net = { fetch: async () => new Response(body, { status, headers }) }
  return new MediaSink({ attachments: new AttachmentStore(dir), platform: { net } }, new AbortController().signal)
}
const storedIn = (markdown: string) => markdown.match(/zivel-file:\/\/att\/([^)]+)/)?.[1] ?? ''

test('media in the answer are stored and measured', async () => {
  const sink = sinkOn(png, { 'content-type': 'application/octet-stream' })
  const inline = await sink.toMarkdown(`data:image/jpeg;base64,${png.toString('base64')}`)
  const linked = await sink.toMarkdown('https://service.example/result?id=1', 'A cat')
  expect([inline, linked]).toEqual([
    `\n\n![图片](zivel-file://att/${storedIn(inline)})\n\n`,
    `\n\n![A cat](zivel-file://att/${storedIn(linked)})\n\n`,
  ])
  expect(storedIn(linked)).toMatch(/^[0-9a-f]{32}\.png$/)
  expect(readFileSync(join(dir, 'attachments', storedIn(inline)))).toEqual(png)
  const facts = { kind: 'image', w: 640, h: 480 }
  expect([sink.take(), sink.take()]).toEqual([[facts, facts], []])
})

test.each([
  ['a page', '<html>expired, sign in again</html>', { 'content-type': 'text/html' }, 200],
  ['a failure', png, {}, 404],
  ['too much by its own word', png, { 'content-length': String(2 ** 30) }, 200],
  ['next to nothing', 'no', { 'content-type': 'image/png' }, 200],
])('%s is no medium: the address itself is shown', async (_name, body, headers, status) => {
  const sink = sinkOn(body, headers as Record<string, string>, status)
  expect(await sink.toMarkdown('https://service.example/a.mp4')).toBe('\n\n![视频](https://service.example/a.mp4)\n\n')
  expect(await sink.toMarkdown('file:///etc/hosts')).toBe('')
  expect(sink.saveDataUrl('data:image/png;base64,QUJD')).toBeNull()
  expect(readdirSync(join(dir, 'attachments'))).toEqual([])
})

test('raw speech becomes a playable file', () => {
  const sink = sinkOn()
  const sound = Buffer.alloc(48_000).toString('base64')
  sink.pushAudio(sound.slice(0, 1001))
  sink.pushAudio(sound.slice(1001))
  expect(storedIn(sink.flushAudio())).toMatch(/\.wav$/)
  expect(sink.last).toEqual({ kind: 'audio', seconds: 1 })
  expect(sink.flushAudio()).toBe('')
})
