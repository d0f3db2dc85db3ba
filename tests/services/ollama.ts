/*
 * A local server that speaks Ollama's own chat format and lists its models, with a set of names
 * standing for its memory. Each request is read whole, recorded if it has a body, and matched to a
 * model; the lists are answered before a model is required. Other calls then load or unload the
 * model, and a chat plays the acts that nextActs finds in the messages, written through
 * ollamaWire.
 */
import { createServer, type IncomingMessage } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { Answer, type Said, type Wire } from './answer'
import { serveLocally } from './local-server'
import { type ChatBody, nextActs, textOf } from './model'

/** A model that the practice Ollama has. */
export interface OllamaModel {
  /**
   * With its tag, if it has one: a request for "small" also finds "small:latest".
   */
  name: string
  /** As `/api/show` tells it. */
  facts?: object
  size?: number
  /** It runs elsewhere, under this name. */
  remote_model?: string
}

/** A small Ollama. Its models follow the scripts of script.ts, and need time to load. */
export interface PracticeOllama {
  origin: string
  /** Names of the models in memory. */
  loaded: Set<string>
  /**
   * Only requests with a body are kept, among them those refused later. The key is the whole
   * authorization header as it came.
   */
  requests: { path: string; body: ChatBody & { keep_alive?: unknown }; key: string | undefined }[]
  stop(): void
}

export async function startOllama(
  models: OllamaModel[],
  loadMs = 0,
  answer = '#say Hello! 你好！',
): Promise<PracticeOllama> {
  const loaded = new Set<string>()
  const requests: PracticeOllama['requests'] = []
  // Serves both the installed and the loaded models, so the memory fields stand in both lists.
  const listed = (list: OllamaModel[]) => ({
    models: list.map(({ name, size = 5e9, remote_model }) => ({
      name,
      remote_model,
      model: name,
      size,
      size_vram: size,
      expires_at: '2300-01-01',
    })),
  })
  // The name is added only after the wait, so "/api/ps" does not show a model that is still
  // loading. Requests that arrive meanwhile each wait the full time themselves.
  const load = async (name: string) => {
    if (loaded.has(name)) return
    await sleep(loadMs)
    loaded.add(name)
  }

  const server = createServer(async (incoming: IncomingMessage, reply) => {
    const path = incoming.url ?? ''
    const text = await textOf(incoming)
    const body = text ? JSON.parse(text) : {}
    if (text) requests.push({ path, body, key: incoming.headers.authorization })
    const model = models.find(({ name }) => name === body.model || name === `${body.model}:latest`)
    const send = (answer: unknown, status = 200) =>
      reply.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(answer))

    if (path === '/v1/models') return send({ object: 'list', data: models.map(({ name: id }) => ({ id })) })
    if (path === '/api/tags') return send(listed(models))
    if (path === '/api/ps') return send(listed(models.filter(({ name }) => loaded.has(name))))
    if (!model) return send({ error: `model '${body.model}' not found` }, 404)
    if (path === '/api/show') return send(model.facts ?? {})
    // Zero unloads at once; any other value, or none, loads the model before the answer goes on.
    if (body.keep_alive === 0) loaded.delete(model.name)
    else await load(model.name)
    if (path !== '/api/chat') return send({ done: true })
    // Tools are refused only if the facts list capabilities without them. A model with no such
    // list accepts them.
    const { capabilities } = (model.facts ?? {}) as { capabilities?: string[] }
    if (capabilities && body.tools && !capabilities.includes('tools')) {
      return send({ error: `${model.name} does not support tools` }, 400)
    }
    // Streams unless told not to: a request that leaves the field out gets a stream.
    const playing = new Answer(reply, ollamaWire(), body.stream !== false, { tokens: 1, tries: 1 }, 0)
    await playing.play(nextActs(body, () => answer))
  })
  const { origin, stop } = await serveLocally(server)
  return { origin, loaded, requests, stop }
}

/** One JSON object per line. Calls come whole. */
function ollamaWire(): Wire {
  const line = (data: object) => `${JSON.stringify(data)}\n`
  const message = (fields: object) => line({ message: { role: 'assistant', content: '', ...fields }, done: false })
  const last = ({ finish, usage }: Said) => ({
    done: true,
    done_reason: finish ?? 'stop',
    prompt_eval_count: usage.input,
    eval_count: usage.output,
  })
  return {
    contentType: 'application/x-ndjson',
    start: () => '',
    text: content => message({ content }),
    thinking: thinking => message({ thinking }),
    // Empty arguments become an empty object, as JSON.parse would throw on them.
    call: ({ name, arguments: args }) =>
      message({ tool_calls: [{ function: { name, arguments: args ? JSON.parse(args) : {} } }] }),
    // The call has already carried its arguments, so the pieces add nothing.
    callArguments: () => '',
    end: said => line({ message: { role: 'assistant', content: '' }, ...last(said) }),
    failure: (_status, body) => line({ error: body }),
    whole: said => ({ message: { role: 'assistant', content: said.text }, ...last(said) }),
  }
}
