import { afterEach, beforeAll, beforeEach, vi } from 'vitest'
import type { LiveReply } from '../../shared/channels/chat'
import type { ChatRequest } from '../../shared/chat/chat'
import type { Conversation } from '../../shared/chat/conversation'
import type { ChatEvent, TurnEvent } from '../../shared/chat/turn-events'
import type { ConversationCron } from '../../shared/schedule'
import { type Settings, settingsDefaults } from '../../shared/settings/settings'
import { fakeBridge } from '../../tests/fake-bridge'

export type Page = typeof import('.')

/** A page with its whole state, and a main process that keeps conversations while pages come and go. */
export const practice = {
  disk: new Map<string, Conversation>(),
  diskFull: false,
  live: [] as LiveReply[],
  /** Prompts whose time has come. */
  due: [] as ConversationCron[],
  settings: settingsDefaults,
  main: fakeBridge(),
  /** Happens while the page reads a conversation. */
  whileReading() {},
}

export const provider = {
  id: 'service',
  name: 'Service',
  preset: 'custom',
  baseURL: 'http://localhost:1/v1',
  apiKey: '',
  enabled: true,
  models: [{ id: 'model-a', enabled: true, vision: false }],
}

/** To be called by a test file before its tests. Time then only passes when a test says so. */
export function startPractice(settings: Partial<Settings> = {}): void {
  // The first load reads all files, which takes a while on a busy computer.
  beforeAll(async () => void (await loadPage()), 60_000)
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
    Object.assign(practice, { disk: new Map(), diskFull: false, live: [], due: [], whileReading() {} })
    practice.settings = { ...settingsDefaults, autoTitle: false, providers: [provider], ...settings }
  })
  afterEach(() => void vi.useRealTimers())
}

/** Loads the page afresh: its modules forget everything, as after a reload. */
export async function loadPage(): Promise<Page> {
  const { disk } = practice
  vi.resetModules()
  practice.main = fakeBridge({
    getSettings: () => practice.settings,
    listConvs: () => [...disk.values()],
    getConv(id: string) {
      practice.whileReading()
      return structuredClone(disk.get(id) ?? null)
    },
    saveConv: (conversation: Conversation) => write(() => disk.set(conversation.id, structuredClone(conversation))),
    setSettings: (settings: Settings) => write(() => (practice.settings = settings)),
    deleteConv: (id: string) => disk.delete(id),
    branchConv: ({ convId }: { convId: string }) => ({
      conv: { ...disk.get(convId), id: 'branch' },
      text: '',
      atts: [],
    }),
    chatStart: ({ cronId = '' }: ChatRequest) => waitsNoLonger(cronId),
    chatLive: () => practice.live,
    cronList: (convId: string) => ({ crons: practice.due.filter(cron => cron.convId === convId), loop: null }),
    cronSkip: ({ id }: ConversationCron) => waitsNoLonger(id),
    cronDelete: ({ id }: ConversationCron) => waitsNoLonger(id),
    scheduleReady() {
      for (const { convId } of practice.due) practice.main.tell('onScheduleChanged', { convId })
    },
  })
  const page = await import('.')
  await (await import('./window/boot')).bootRenderer()
  return page
}

function write(step: () => unknown): boolean {
  if (practice.diskFull) throw new Error('ENOSPC: no space left on device')
  step()
  return true
}

/** The time of a prompt has come. */
export function comesDue(
  cron: Pick<ConversationCron, 'id' | 'convId' | 'prompt' | 'kind'> & Partial<ConversationCron>,
) {
  const due: ConversationCron = { recurring: false, nextAt: 0, createdAt: 0, ...cron, waits: true }
  practice.due.push(due)
  practice.main.tell('onCronFire', due)
  practice.main.tell('onScheduleChanged', { convId: due.convId })
}

function waitsNoLonger(cronId: string): boolean {
  const cron = practice.due.find(({ id }) => id === cronId)
  practice.due = practice.due.filter(one => one !== cron)
  if (cron) practice.main.tell('onScheduleChanged', { convId: cron.convId })
  return true
}

/** Answers what the user was told before. */
export async function deleteChat(page: Page, id: string): Promise<string | undefined> {
  const deleting = page.deleteConversation(id)
  await pass()
  const { confirm } = page.getStoreState()
  confirm?.resolve(true)
  await deleting
  return confirm?.message
}

/** Lets everything happen that is due within this time. */
export const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

export const requests = () => practice.main.callsOf('chatStart').map(([request]) => request as ChatRequest)

/** Starts a conversation with a message, and gives the request that went out. */
export async function ask(page: Page, text: string) {
  page.newChat()
  await page.sendMessage(text)
  await pass()
  const request = requests().at(-1)
  if (!request?.convId) throw new Error('No request went out')
  return { request, convId: request.convId }
}

let seq = 0

export function tell({ requestId }: ChatRequest, ...events: TurnEvent[]): void {
  for (const event of events) practice.main.tell('onChatEvent', { requestId, seq: ++seq, ...event } as ChatEvent)
}

/** What background work tells after its turn has ended. */
export function tellLate({ requestId, target }: ChatRequest, ...events: TurnEvent[]): void {
  for (const event of events) {
    practice.main.tell('onChatEvent', { requestId, seq: ++seq, late: target, ...event } as ChatEvent)
  }
}

/** The conversation as it would be read back from the disk: texts, and the state of each answer. */
export function stored(id: string): string[] | undefined {
  return practice.disk.get(id)?.messages.map(message => {
    if (message.role === 'user') return message.text
    const [{ status, parts } = { status: '', parts: [] }] = message.variants
    return `${status}: ${parts.map(part => ('text' in part ? part.text : part.type)).join('|')}`
  })
}

export const text = (delta: string): TurnEvent => ({ type: 'text', delta })
export const done: TurnEvent = { type: 'done' }
