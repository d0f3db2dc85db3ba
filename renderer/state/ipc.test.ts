/*
 * Runs the page's client against the main process's request and news functions, with an in-memory
 * port between them. A client call passes through the bridge into the port, which records it in
 * `sent` and runs the handler that `answerRequests` registered. News goes the other way, from
 * `tellPage` through `page.send` to the listeners. Handlers and recorded calls are reset before
 * each test, while the bridge and the listeners last for the whole file.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import openBridge from '../../bridges/zivel'
import type { Channels, Page } from '../../desktop'
import { answerRequests, tellPage } from '../../main/shell'
import { chatNews } from '../../shared/channels/chat'
import { scheduleRequests } from '../../shared/channels/schedule'
import type { PagePort } from '../../shared/page-port'
import { cleanIpcError, ipcClient } from './ipc'

type Call = (...args: unknown[]) => unknown

/** A page and a main process joined in memory, as far as the two halves of the channel table use them. */
const handlers = new Map<string, Call>()
/**
 * Holds a record per subscription, not the bare function, so one function subscribed twice counts
 * twice and each removal takes only its own.
 */
const listeners = new Set<{ channel: string; fn: Call }>()
const sent = vi.fn()

const page = {
  id: 'main page',
  send(channel: string, ...args: unknown[]) {
    for (const listener of listeners) if (listener.channel === channel) listener.fn(...args)
    return true
  },
} as unknown as Page

const port = {
  platform: 'linux',
  titleBar: 'page',
  async invoke(channel: string, ...args: unknown[]) {
    sent(channel, ...args)
    // Without a handler this resolves to undefined, which is enough for tests that only look at
    // what was sent.
    return handlers.get(channel)?.(page, ...args)
  },
  on(channel: string, fn: Call) {
    const listener = { channel, fn }
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
} as unknown as PagePort

openBridge(port)

let channels: Channels
beforeEach(() => {
  handlers.clear()
  sent.mockClear()
  channels = { handle: (name: string, fn: Call) => handlers.set(name, fn) } as unknown as Channels
})

test('a request reaches its handler with the page that asks, and its failure comes back', async () => {
  const { cronStopLoop, scheduleDelete } = scheduleRequests
  answerRequests(
    channels,
    { cronStopLoop, scheduleDelete },
    {
      // True only if both the page and the bare id arrive, so the one assertion covers both.
      cronStopLoop: (from, convId) => from === page && convId === 'chat-1',
      scheduleDelete: async () => {
        throw new Error('disk full')
      },
    },
  )
  expect(await ipcClient.cronStopLoop('chat-1')).toBe(true)
  await expect(ipcClient.scheduleDelete('task-1')).rejects.toThrow('disk full')
})

test.each([
  ["Error invoking remote method 'att:save': Error: no such file", 'no such file'],
  ['ENOSPC: no space left on device, write', '磁盘满了'],
  ["EACCES: permission denied, open '/mnt/a.mp4'", '没有权限，或者文件正被别的程序使用'],
])('of the failure "%s" the user reads "%s"', (message, words) => {
  expect(cleanIpcError(new Error(message))).toBe(words)
})

test('channels of other windows are blocked before anything is sent', async () => {
  await expect(window.zivel.invoke('capture:finish')).rejects.toThrow('blocked channel capture:finish')
  expect(sent).not.toHaveBeenCalled()
})

test('ending a subscription, even twice, leaves the same listener on other ones', () => {
  const listener = vi.fn()
  const end = ipcClient.onFactsRequest(listener)
  ipcClient.onFactsRequest(listener)
  // The second call must find nothing left to remove; the single delivery below comes from the
  // other subscription.
  end()
  end()
  tellPage(page, chatNews.onFactsRequest, { id: '1', src: 'a.mp4' })
  expect(listener.mock.calls).toEqual([[{ id: '1', src: 'a.mp4' }]])
})

test.each([
  [() => ipcClient.setOverlay('#fff', '#000', 'light'), { color: '#fff', symbolColor: '#000', base: 'light' }],
  [() => ipcClient.scheduleRevoke('t', 'web'), { id: 't', scope: 'web' }],
  [() => ipcClient.cronDelete('c', 'id'), { convId: 'c', id: 'id' }],
  [() => ipcClient.cronLoop('c', 'go on', ['/a']), { convId: 'c', text: 'go on', folders: ['/a'] }],
  [() => ipcClient.adminCards(), {}],
])('methods that build a record send that one record: %s', async (call, record) => {
  await call()
  // The first recorded argument is the channel, so slicing from 1 leaves just the payload.
  expect(sent.mock.calls[0]?.slice(1)).toEqual([record])
})

test('a frame gets no bridge', () => {
  // `top` is read before the stub, so it is the real window and differs from the frame, as in an
  // embedded page.
  const frame = { top: window }
  vi.stubGlobal('window', frame)
  openBridge(port)
  vi.unstubAllGlobals()
  expect(frame).not.toHaveProperty('zivel')
})
