import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import { deliversNews } from '../../main/chat/requests/cause'
import { recordPattern } from '../../shared/model-texts/own-notes'
import { sentNotePattern } from '../../shared/model-texts/sent-note'
import type { ProviderMessage } from '../../shared/models/provider-messages'
import type { ProviderEntry } from '../../shared/models/providers'
import type { Settings } from '../../shared/settings/settings'
import { Answer, type Said, tokensOf, type Wire } from './answer'
import { chatCompletionsWire } from './chat-completions'
import { failures } from './failures'
import { habits } from './habits'
import { serveLocally } from './local-server'
import { PracticeMedia, practiceMediaModels } from './media'
import { messagesWire } from './messages'
import { answerModelList, practiceModels } from './model-lists'
import { type PracticeProxy, startProxy } from './proxy'
import { messagesFrom, responsesRefusal, responsesWire } from './responses'
import { type Act, scriptIn } from './script'

/**
 * A model service on this computer, for chat completions, Responses and the Messages format. What its model does stands in the
 * user's message, see script.ts.
 */
export interface ModelService {
  /** Its address on this computer, which the program takes for a local model. */
  baseURL: string
  /** The same under a name that only `proxy` leads here: to the program, a service on the internet. */
  remoteURL: string
  proxy: PracticeProxy
  /** Settings with the service under its invented name as the only one. */
  settings: Pick<Settings, 'providers' | 'defaultModel' | 'proxy'>
  /** Its side that makes pictures and videos. */
  media: PracticeMedia
  /** All requests so far, oldest first. */
  requests: ModelRequest[]
  /** The newest request of a turn. Side questions, such as the one for a title, come at any time. */
  lastAsked(): ChatBody | undefined
  /** What its tools had told the model when it was last called with any, oldest first. */
  toolResults(): string[]
  stop(): void
}

export interface ModelRequest {
  path: string
  headers: IncomingHttpHeaders
  body: ChatBody
  /** Tokens, once it is answered. */
  used: Said['usage']
  /** What the service said against it. */
  refused: string | undefined
}

export interface ChatBody {
  model: string
  messages: ProviderMessage[]
  stream?: boolean
  [field: string]: unknown
}

export interface ModelServiceOptions {
  /** The model's way with messages that hold no script: answers the script to play. Default: a short greeting. */
  answer?(asked: string, request: ChatBody): string
  /** Milliseconds before each piece of an answer. Default 0. */
  pause?: number
  /** `settings` has its picture and video models too, so that chats are offered their tools. */
  withMedia?: boolean
  /**
   * Where the program finds it. At the address of a real service, such as "https://api.openai.com/v1", the program has
   * to be started with `trustingProxy`. Default: an invented one.
   */
  address?: string
  /** The models in `settings`; the first is the default. */
  models?: string[]
}

/** What a check of the model asks. It passes every one. */
const checks: [question: RegExp, answer: string][] = [
  [/^Reply with just the word OK/, '#say OK'],
  [/^Count from 1 to 5/, '#say 1 2 3 4 5'],
  [/^What time is it\?/, '#call get_time {}'],
  [/^Is 391 a prime number\?/, '#think 17 × 23 #say No'],
  [/^What colour is this picture\?/, '#say Red'],
]

const wires: Record<string, (body: ChatBody) => Wire> = {
  '/v1/chat/completions': ({ model }) => chatCompletionsWire(model),
  '/v1/messages': ({ model }) => messagesWire(model),
  '/v1/responses': body => responsesWire(body as never),
}

/** Below which the services of our presets answer, instead of "/v1". */
const presetPaths = /^\/(compatible-mode\/v1|api\/v3|api\/paas\/v4|api\/v1(?!\/(services|tasks)))(?=\/)/

export async function startModelService({
  answer = () => '#say Hello! 你好！',
  pause = 0,
  withMedia = false,
  address = 'http://models.practice.test/v1',
  models = practiceModels,
}: ModelServiceOptions = {}): Promise<ModelService> {
  const requests: ModelRequest[] = []
  const tries = new Map<string, number>()
  const media = new PracticeMedia()

  const server = createServer(async (incoming, reply) => {
    incoming.url = incoming.url?.replace(presetPaths, '/v1')
    const { pathname: path, search } = new URL(incoming.url ?? '', 'http://localhost')
    if (/\bwrong\b/.test(`${incoming.headers.authorization} ${incoming.headers['x-api-key']}`))
      return send(reply, failures.auth.status, failures.auth.body)
    if (await answerModelList(path, search, incoming.headers, reply)) return
    if (await media.answer(incoming, reply)) return
    const wireFor = wires[path]
    if (!wireFor) return send(reply, failures.endpoint.status, failures.endpoint.body)

    const sent = JSON.parse(await textOf(incoming))
    const body: ChatBody = sent.input ? { ...sent, messages: messagesFrom(sent.input) } : sent
    const question = JSON.stringify(body.messages)
    const tried = (tries.get(question) ?? 0) + 1
    tries.set(question, tried)
    const request = { tokens: tokensOf(question), tries: tried }
    const habit = habits.get(body.model)
    const wire = wireFor(body)
    const answering = new Answer(reply, habit?.wire?.(wire, body, path) ?? wire, body.stream === true, request, pause)
    const refused = habit?.refuses(body, incoming.headers, path)
    const refusal = refused ? failures[refused] : sent.input && responsesRefusal(sent)
    requests.push({ path, headers: incoming.headers, body, used: answering.used, refused: refusal?.body })
    if (refusal) send(reply, refusal.status, refusal.body)
    else await answering.play(nextActs(body, answer))
  })
  const { port, origin, stop } = await serveLocally(server)
  const proxy = await startProxy({ [new URL(address).hostname]: port })
  return {
    baseURL: `${origin}/v1`,
    remoteURL: address,
    proxy,
    media,
    settings: {
      providers: [providerAt(address, models, withMedia)],
      defaultModel: { providerId: 'practice0001', model: models[0] ?? '' },
      proxy: { mode: 'custom', url: proxy.url },
    },
    requests,
    lastAsked: () => requests.findLast(({ body }) => body.stream)?.body,
    toolResults() {
      const messages = requests.findLast(({ body }) => body.tools)?.body.messages ?? []
      return messages.filter(({ role }) => role === 'tool').map(({ content }) => String(content))
    },
    stop: () => {
      proxy.stop()
      stop()
    },
  }
}

function providerAt(baseURL: string, models: string[], withMedia: boolean): ProviderEntry {
  return {
    id: 'practice0001',
    name: 'Practice',
    preset: 'custom',
    baseURL,
    apiKey: 'practice-key',
    enabled: true,
    models: [...models.map(id => ({ id, enabled: true, vision: true })), ...(withMedia ? practiceMediaModels : [])],
  }
}

/** The acts of this call: a script goes on with each answer that the model has given since. */
export function nextActs(request: ChatBody, answer: (asked: string, request: ChatBody) => string): Act[] {
  const { messages, stream } = request
  const from = messages.findLastIndex(message => message.role === 'user' && !isNote(message))
  const asked = wordsOf(messages[from])
  // Side questions, such as the one for a title, quote the user: there only a script at the start is meant.
  const scripted = stream || asked.startsWith('#') ? scriptIn(asked) : null
  const check = checks.find(([question]) => question.test(asked))?.[1]
  const steps = scripted ?? scriptIn(check ?? answer(asked, request)) ?? []
  const since = messages.slice(from + 1)
  // A turn that news begins is sent the one before as a single answer, however many steps of the script that played.
  const isOver = since.some(message => message.role === 'user' && deliversNews(wordsOf(message)))
  const answered = since.filter(message => message.role === 'assistant').length
  return (isOver ? undefined : steps[answered]) ?? [{ word: 'say', text: 'Done.' }]
}

/** What the user typed, without the notes and the files' texts that the program adds around it. */
function wordsOf(message: ProviderMessage | undefined): string {
  const content = message?.content ?? ''
  const text =
    typeof content === 'string' ? content : content.map(part => (part.type === 'text' ? part.text : '')).join('\n')
  return text
    .replace(/^\[Tavrin: (?:\(\w+\) )?the pictures your last answer made.*\]\s*/, '')
    .replace(recordPattern, '')
    .replace(/\n\n\[Tavrin:.*$/s, '')
    .replace(sentNotePattern, '')
    .replace(/<(file(?:-\d+)?) name="[^"]*">\n.*?\n<\/\1>(\n\n|$)/gs, '')
}

/** Not from the user: a note of the program, or the results of calls, which the Messages format puts here. */
function isNote(message: ProviderMessage): boolean {
  const parts: { type: string }[] = Array.isArray(message.content) ? message.content : []
  const words = wordsOf(message)
  return /^\[Tavrin:/.test(words) || (!scriptIn(words) && parts.some(part => part.type === 'tool_result'))
}

export async function textOf(incoming: IncomingMessage): Promise<string> {
  const parts: Buffer[] = []
  for await (const part of incoming) parts.push(part)
  return Buffer.concat(parts).toString()
}

function send(reply: ServerResponse, status: number, body: string): void {
  reply.writeHead(status, { 'Content-Type': body.startsWith('<') ? 'text/html' : 'application/json' }).end(body)
}
