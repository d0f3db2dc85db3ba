import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { picture } from '../../../desktop/fake'
import { createNet } from '../../../desktop/net/client'
import { Routes, straight } from '../../../desktop/net/routes'
import { AttachmentStore } from '../data/attachments/attachment-store'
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

const decoded = Object.assign(picture({ width: 2, height: 1 }), { png: async () => png })

/** Answers every address with the same response. */
const sinkOn = (body: BodyInit = '', headers: Record<string, string> = {}, status = 200) => {
  const net = { fetch: async () => new Response(body, { status, headers }), addressesOf: () => [] }
  const platform = { net, pictures: { decode: async () => decoded } }
  return new MediaSink({ attachments: new AttachmentStore(dir), platform }, new AbortController().signal)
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
  expect(await sink.saveDataUrl('data:image/png;base64,QUJD')).toBeNull()
  expect(readdirSync(join(dir, 'attachments'))).toEqual([])
})

test('a service from outside has nothing fetched from this network, whatever its name; one that lies here does', async () => {
  const asked: string[] = []
  const server = createServer(({ headers }, response) => {
    asked.push(headers.host ?? '')
    response.end(png)
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  const platform = { net: createNet(new Routes(async () => straight)), pictures: { decode: async () => decoded } }
  const services = { attachments: new AttachmentStore(dir), platform }
  const keptFor = async (service: string) => {
    const sink = new MediaSink(services, new AbortController().signal, service)
    const shown = await Promise.all(
      ['localhost', '127.0.0.1'].map(host => sink.toMarkdown(`http://${host}:${port}/a.png`)),
    )
    return shown.map(storedIn).filter(Boolean).length
  }
  expect([await keptFor('https://192.0.2.1/v1'), asked]).toEqual([0, []])
  expect(await keptFor('http://localhost:1/v1')).toBe(2)
})

test('a drawing without a label keeps its kind, and TIFF becomes a picture that can be shown', async () => {
  const sink = sinkOn()
  const store = async (content: string) => storedIn(await sink.keep(Buffer.from(content, 'latin1'), '', 'png'))
  expect(await store('<?xml version="1.0"?>\n<svg width="9"></svg>')).toMatch(/\.svg$/)
  const shown = await store(`II*\0${' '.repeat(99)}`)
  expect(readFileSync(join(dir, 'attachments', shown))).toEqual(png)
  expect(sink.take()).toEqual([{ kind: 'image' }, { kind: 'image', w: 640, h: 480 }])
})

test.each([
  ['', 0],
  ['pcm16', 0xff], // an MP3 may begin like that too
])('raw speech becomes a playable file (%s)', async (format, level) => {
  const sink = sinkOn()
  const sound = (length: number) => Buffer.alloc(length, level).toString('base64')
  sink.pushAudio(sound(24_000).slice(0, 1001), format)
  sink.pushAudio(sound(24_000).slice(1001))
  for (const length of [10_000, 14_000]) sink.pushAudio(sound(length)) // encoded each for itself, with "=" at the end
  expect(storedIn(await sink.flushAudio())).toMatch(/\.wav$/)
  expect(sink.last).toEqual({ kind: 'audio', seconds: 1 })
  expect(await sink.flushAudio()).toBe('')
})

/** As most encoders write it: what tells its size and length stands behind the pictures. */
function video(megabytes: number): Buffer {
  const box = (name: string, content: Buffer) => {
    const head = Buffer.from(`....${name}`)
    head.writeUInt32BE(content.length + 8)
    return Buffer.concat([head, content])
  }
  const [movie, track] = [Buffer.alloc(100), Buffer.alloc(84)]
  movie.writeUInt32BE(1000, 12)
  movie.writeUInt32BE(5000, 16)
  track.writeUInt16BE(1280, 76)
  track.writeUInt16BE(720, 80)
  return Buffer.concat([
    box('ftyp', Buffer.from('isom....')),
    box('mdat', Buffer.alloc(megabytes * 1024 * 1024, 'pictures may spell mvhd')),
    box('moov', Buffer.concat([box('mvhd', movie), box('trak', box('tkhd', track))])),
  ])
}

test('a large video is stored whole and measured, in whichever way it comes', async () => {
  const bytes = video(3)
  const sink = sinkOn(new Uint8Array(bytes))
  const draft = new AttachmentStore(dir).draftPath()
  writeFileSync(draft, bytes)
  const shown = [
    await sink.keep(bytes, 'Film', 'bin'),
    await sink.keepDraft(draft, 'Film'),
    await sink.toMarkdown('https://service.example/result'),
    await sink.toMarkdown(`data:;base64,${bytes.toString('base64').replace(/.{77}/g, '$&\r\n')}`),
  ].map(storedIn)
  expect(readdirSync(join(dir, 'attachments')).sort()).toEqual([...shown].sort())
  for (const name of shown) expect(readFileSync(join(dir, 'attachments', name)).equals(bytes)).toBe(true)
  expect(sink.take()).toEqual(Array(4).fill({ kind: 'video', w: 1280, h: 720, seconds: 5 }))
})

test('a download that breaks off leaves nothing behind', async () => {
  const body = new ReadableStream({
    start: stream => stream.enqueue(video(1)),
    pull: stream => stream.error(new Error('ERR_CONNECTION_RESET')),
  })
  const sink = sinkOn(body)
  expect(await sink.fetchRemote('https://service.example/a.mp4')).toBeNull()
  expect([readdirSync(join(dir, 'attachments')), sink.take()]).toEqual([[], []])
})
