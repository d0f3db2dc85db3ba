/*
 * Checks the channels and their helpers against awkward input: silence, split bytes, endless
 * lines, foreign encodings, bad headers. PaperChannel replaces a transport: it records what is
 * sent and lets a test play the server through hear. Endless output and the encoding are also
 * tried on real child processes, run with the Node binary that runs the tests, hence the 30 second
 * waits.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { McpProgram } from '../../../shared/settings/settings'
import { encodeLikeFile } from '../../shell/disk/text-encoding'
import { headerParamRules, headerValue } from './header-params'
import type { Fields, RpcMessage } from './json-rpc'
import { McpChannel } from './mcp-channel'
import { readSseEvents } from './sse-events'
import { StdioChannel } from './stdio-channel'

class PaperChannel extends McpChannel {
  readonly sent: RpcMessage[] = []
  hear = (message: Fields) => this.receive(message)
  protected send = async (message: RpcMessage) => void this.sent.push(message)
  protected release = async () => {}
}

test('a request lives as long as it reports progress, and is taken back when it falls silent', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const channel = new PaperChannel({ ended() {}, noticed() {} })
  const ask = (id: number) => channel.request({ id, method: 'tools/call', params: {}, ms: 600_000 })
  // The catch is attached at once, since request 2 is rejected in the middle of the loop below.
  const [busy, silent] = [ask(1), ask(2).catch(error => error.message)]
  // Request 1 hears progress each minute, so its ten minutes start anew and it outlasts thirty.
  // Request 2 runs out at the tenth.
  for (let minute = 0; minute < 30; minute++) {
    channel.hear({ method: 'notifications/progress', params: { progressToken: '1' } })
    vi.advanceTimersByTime(60_000)
  }
  // Id '1' as text still finds request 1; 2 was already taken out and 99 was never asked, so both
  // are ignored.
  for (const id of ['1', 2, 99]) channel.hear({ id, result: { done: true } })

  expect([await busy, await silent]).toEqual([{ done: true }, '等了太久没有回应'])
  expect(channel.sent.slice(2)).toMatchObject([{ method: 'notifications/cancelled', params: { requestId: 2 } }])
  expect(vi.getTimerCount()).toBe(0)
})

test('events are read however the bytes are cut, and the last needs no empty line', async () => {
  // One space after a colon is dropped, the second kept; bare data adds an empty line; the event
  // named lost has no data, so it isn't yielded and its name doesn't carry over.
  const bytes = Buffer.from(': note\r\nevent: a\r\ndata:  一\r\ndata\r\n\r\nevent: lost\n\nid: 1\ndata:b: c')
  const body = new ReadableStream({
    start(stream) {
      for (const byte of bytes) stream.enqueue(new Uint8Array([byte]))
      stream.close()
    },
  })
  const events = []
  for await (const event of readSseEvents(new Response(body))) events.push(event)
  expect(events).toEqual([
    { event: 'a', data: ' 一\n' },
    { event: 'message', data: 'b: c' },
  ])
})

test('a server that never ends its line is given up', async () => {
  const piece = new Uint8Array(4 * 1024 * 1024).fill(97)
  let sent = 0
  const endless = (pull: (stream: ReadableStreamDefaultController) => void) =>
    new Response(new ReadableStream({ pull }))
  const one = endless(stream => stream.enqueue(sent++ === 0 ? Buffer.from('data:') : piece))
  // Here each line ends but no empty line closes the event, so it is the length summed over lines
  // that passes the limit.
  const many = endless(stream => stream.enqueue(Buffer.concat([Buffer.from('data:'), piece, Buffer.from('\n')])))
  for (const response of [one, many]) await expect(readSseEvents(response).next()).rejects.toThrow('太长')
  const ended = vi.fn()
  const script = `const a = 'a'.repeat(1e6); const go = () => process.stdout.write(a, go); go()`
  const server = { command: process.execPath, args: ['-e', script] } as McpProgram
  new StdioChannel(server, { ended, noticed() {} }, () => {})
  await vi.waitFor(() => expect(ended).toHaveBeenCalledWith(expect.stringContaining('太长')), 30_000)
})

test('what Windows says of a program that is missing can be read in any language', async () => {
  const words = "'python' 不是内部或外部命令，也不是可运行的程序"
  // Hex keeps the script plain ASCII, so the gb18030 bytes reach stderr unchanged.
  const bytes = Buffer.from(encodeLikeFile(words, 'gb18030')).toString('hex')
  const script = `process.stderr.write(Buffer.from('${bytes}', 'hex'))`
  const logged = vi.fn()
  const server = { command: process.execPath, args: ['-e', script] } as McpProgram
  new StdioChannel(server, { ended() {}, noticed() {} }, logged)
  await vi.waitFor(() => expect(logged).toHaveBeenCalledWith([words]), 30_000)
})

test('no argument can forge or break a header', () => {
  const marked = (header: unknown) => ({ type: 'string', 'x-mcp-header': header })
  // 'region' is taken once case is ignored, 7 isn't a string, and the others aren't header tokens.
  for (const other of ['region', 'a b', 'a:\n', '', 7]) {
    expect(headerParamRules({ properties: { a: marked('Region'), b: marked(other) } }), String(other)).toBeNull()
  }
  for (const text of [' a', 'a\r\nb: c', '=?base64?YQ==?=']) expect(headerValue(text)).toBe(`=?base64?${btoa(text)}?=`)
  expect(headerValue('us west')).toBe('us west')
})
