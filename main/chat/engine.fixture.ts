import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { type FakePage, FakePlatform } from '../../desktop/fake'
import { createNet } from '../../desktop/net/client'
import { Routes, straight } from '../../desktop/net/routes'
import type { ChatRequest } from '../../shared/chat/chat'
import type { ChatEvent } from '../../shared/chat/turn-events'
import type { Settings } from '../../shared/settings/settings'
import type { ToolParameters, ToolResult } from '../../shared/tools/tool'
import { type ModelService, type ModelServiceOptions, startModelService } from '../../tests/services/model'
import { directGeneration, setup as setupGeneration } from '../generation'
import { setup as setupLocal } from '../local'
import { openStores, type Program, Work } from '../shell'
import type { TurnAreas } from './engine'
import { type ChatAreas, setup } from './setup'
import type { ToolFamily, ToolOffer, ToolRun } from './tool-family'

/** The whole chat engine with a page that asks and a model service that answers over HTTP, but no desktop. */
export interface Chat {
  page: FakePage
  service: ModelService
  program: Program
  /** Starts a request and answers its id at once. The message is the model's script. */
  send(message: string, request?: Partial<ChatRequest>): Promise<string>
  /** All events up to the end of the request, or to the first that fits. */
  until(requestId: string, fits?: (event: ChatEvent) => boolean): Promise<ChatEvent[]>
  /** Sends a message and waits for all events of its request. */
  ask(message: string, request?: Partial<ChatRequest>): Promise<ChatEvent[]>
}

type Areas = Omit<ChatAreas, 'forTurns'> & TurnAreas

interface ChatOptions extends Partial<Areas>, Pick<ModelServiceOptions, 'answer' | 'address'> {
  settings?: Partial<Settings>
  /** The data folder of an earlier engine. */
  dataDir?: string
  /** For areas that need the program before they can bring their tools. */
  setUp?(program: Program): Partial<Areas>
}

export const idleAreas: Omit<Areas, 'local' | 'generation'> = {
  families: [],
  watchers: [],
  tasks: { nameOf: () => undefined, allowed: () => false, allow: () => {} },
  notes: {
    ledgerOf: () => ({ spent: 0, limit: 0 }),
    ...{ stopped() {}, take: () => [], used() {}, areExpected: () => false, format: () => '', view: note => note },
  },
  keepPage: () => {},
  drawPdfPage: async () => ({ png: new Uint8Array(), pages: 0 }),
}

export async function startChat({
  settings,
  dataDir,
  setUp,
  answer,
  address,
  ...areas
}: ChatOptions = {}): Promise<Chat> {
  const dir = dataDir ?? mkdtempSync(join(tmpdir(), 'chat-'))
  const service = await startModelService({ answer, ...(address && { address }) })
  const platform = new FakePlatform()
  const stores = openStores(dir)
  stores.settings.replace({ ...stores.settings.current, ...settings })
  const program = { ...stores, platform, work: new Work() } as unknown as Program
  onTestFinished(() => {
    service.stop()
    if (!dataDir) rmSync(dir, { recursive: true, force: true })
  })
  const net = createNet(new Routes(async () => straight))
  net.setProxy(service.settings.proxy) // under its invented name the service counts as an online one
  platform.net.fetch = net.fetch
  const brought = { ...idleAreas, ...areas, ...setUp?.(program) }
  const generation = brought.generation ?? directGeneration(setupGeneration(program))
  setup(program, {
    ...brought,
    local: brought.local ?? setupLocal(program),
    forTurns: async () => ({ ...brought, generation }),
  })
  const page = await platform.page()

  let count = 0
  const chat: Chat = {
    page,
    service,
    program,
    async send(message, request) {
      const requestId = request?.requestId ?? `request${++count}`
      await page.invoke('chat:start', {
        requestId,
        convId: 'conversation',
        target: { convId: 'conversation', msgId: 'message', variantId: 'variant' },
        messages: [{ role: 'user', content: message }],
        model: 'practice-large',
        baseURL: service.remoteURL,
        apiKey: 'practice-key',
        temperature: null,
        maxTokens: null,
        tools: false,
        folders: [],
        memory: false,
        ...request,
      } satisfies ChatRequest)
      return requestId
    },
    async until(requestId, fits = event => ['done', 'error', 'aborted'].includes(event.type)) {
      for (;;) {
        const events = page.heardOn('chat:event').map(([event]) => event as ChatEvent)
        const own = events.filter(event => event.requestId === requestId)
        const end = own.findIndex(fits)
        if (end >= 0) return own.slice(0, end + 1)
        await new Promise(resolve => setTimeout(resolve, 5))
      }
    },
    ask: async (message, request) => chat.until(await chat.send(message, request)),
  }
  return chat
}

/** The answer as the user sees it in the end. */
export function textIn(events: ChatEvent[]): string {
  let text = ''
  for (const event of events) {
    if (event.type === 'text') text += event.delta
    if (event.type === 'retract') text = text.slice(0, -event.text.length)
  }
  return text
}

/** A message with a script for the model that doesn't count as the user's words. */
export function scripted(words: string, script: string): Pick<ChatRequest, 'messages'> {
  const content = [words, script].map(text => ({
    type: 'text' as const,
    text,
    ...(text === script && { _tavrin: true }),
  }))
  return { messages: [{ role: 'user', content }] }
}

type Runner = (call: ToolRun) => ToolResult | Promise<ToolResult>

/** A family of tools that answer with their arguments, unless told otherwise. */
export function familyOf(tools: Record<string, Runner | null>, more: Partial<ToolOffer> = {}): ToolFamily {
  const parameters: ToolParameters = { type: 'object' }
  const echo: Runner = ({ text }) => ({ ok: true, text, meta: { kind: 'other' } })
  return {
    owns: name => name in tools,
    offer: () => ({
      tools: Object.keys(tools).map(name => ({ type: 'function', function: { name, description: '', parameters } })),
      run: async call => (tools[call.name] ?? echo)(call),
      ...more,
    }),
  }
}
