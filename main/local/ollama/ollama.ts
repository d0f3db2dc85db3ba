import type { Platform } from '../../../desktop'
import type { LoadedLocalModel } from '../../../shared/models/local-models'
import type { ModelCaps } from '../../../shared/models/providers'
import { parseModelCaps } from '../../models'

export type Fetch = Platform['net']['fetch']

/** What Ollama tells of a model. Null: nothing. */
export interface OllamaModelInfo {
  /** Tokens of context that it was trained for. */
  trained: number | null
  layers: number | null
  kvHeads: number | null
  headDim: number | null
  /** Billions of parameters. */
  params: number | null
  caps: ModelCaps
}

/** What Ollama's list tells of a model. */
interface ListedFacts {
  /** Bytes on the disk. */
  size: number | null
  /** It runs at Ollama's own service, not on this computer. */
  isRemote: boolean
}

const minutes = 60_000
const year = 365 * 24 * 60 * minutes

/** Asks Ollama about its models. `origin` is the address of one server, without a path. */
export class Ollama {
  private readonly infos = new Memory<OllamaModelInfo>(30 * minutes)
  private readonly listed = new Memory<ListedFacts>(10 * minutes)

  constructor(private readonly fetch: Fetch) {}

  /** Fails when the server can't be asked. */
  async modelInfo(origin: string, model: string): Promise<OllamaModelInfo> {
    return this.infos.get(`${origin}|${model}`, async () =>
      infoIn(model, (await this.ask(`${origin}/api/show`, { model })) as Partial<ShownModel>),
    )
  }

  /** Fails when the server can't be asked. */
  async listedFacts(origin: string, model: string): Promise<ListedFacts> {
    return this.listed.get(`${origin}|${model}`, async () => {
      const { models } = (await this.ask(`${origin}/api/tags`)) as { models?: ListedModel[] }
      const found = models?.find(({ name, model: id }) => id === model || isSameModel(name, model))
      return { size: Number(found?.size) > 0 ? Number(found?.size) : null, isRemote: Boolean(found?.remote_model) }
    })
  }

  /** Fails when the server can't be asked. */
  async loadedModels(origin: string): Promise<LoadedLocalModel[]> {
    const { models } = (await this.ask(`${origin}/api/ps`, undefined, 2000)) as { models?: ListedModel[] }
    return (models ?? []).map(({ name, size_vram = 0, size = 0, expires_at = '' }) => {
      const expiresAt = Date.parse(expires_at)
      return { name, vram: size_vram, size, ...(expiresAt - Date.now() < year && { expiresAt }) }
    })
  }

  /** Loads a model, keeps it for longer, or lets it go. */
  async hold(origin: string, model: string, keepAlive: string, context = 0): Promise<void> {
    const options = context > 0 ? { options: { num_ctx: context } } : {}
    const body = { model, keep_alive: keepAliveOf(keepAlive), ...options }
    await this.ask(`${origin}/api/generate`, body, keepAlive === '0' ? 15_000 : 180_000)
  }

  private async ask(url: string, body?: object, timeoutMs = 4000): Promise<unknown> {
    const request = body && { method: 'POST', headers: json, body: JSON.stringify(body) }
    const response = await this.fetch(url, { ...request, timeoutMs })
    if (!response.ok) throw new Error(`${response.status} ${(await response.text()).slice(0, 300)}`)
    return response.json()
  }
}

const json = { 'Content-Type': 'application/json' }

/** Ollama adds the word "latest" where no version is given. */
export function isSameModel(a: string, b: string): boolean {
  return a === b || a === `${b}:latest` || b === `${a}:latest`
}

/** A time as Ollama reads it: whole numbers are seconds, and -1 means for ever. */
export function keepAliveOf(setting: string): number | string {
  return /^-?\d+$/.test(setting) ? Number(setting) : setting || '30m'
}

interface ListedModel {
  name: string
  model?: string
  size?: number
  size_vram?: number
  expires_at?: string
  remote_model?: string
}

interface ShownModel {
  model_info: Record<string, unknown>
  capabilities: string[]
  thinking: object
  details: { parameter_size?: string }
}

function infoIn(model: string, shown: Partial<ShownModel>): OllamaModelInfo {
  const { model_info = {}, details } = shown
  const architecture = model_info['general.architecture']
  const number = (name: string) => {
    const value = model_info[`${architecture}.${name}`]
    return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null
  }
  const { thinking, ...caps } = parseModelCaps({ ...shown }) ?? {}
  // Before Ollama told the values, this was the only family that had others than on and off.
  const isSure = thinking && (shown.thinking || !/gpt-oss/i.test(model))
  const [heads, width] = [number('attention.head_count'), number('embedding_length')]
  const [, amount, unit = ''] = /(\d+(?:\.\d+)?)\s*([BM])/i.exec(details?.parameter_size ?? '') ?? []
  return {
    trained: number('context_length'),
    layers: number('block_count'),
    kvHeads: number('attention.head_count_kv') ?? heads,
    headDim: number('attention.key_length') ?? (width && heads && width / heads),
    params: amount ? Number(amount) / (/m/i.test(unit) ? 1000 : 1) : null,
    caps: { ...caps, ...(isSure && { thinking }) },
  }
}

/** Answers that stay true for a while. Failures are not kept. */
class Memory<Value> {
  private readonly entries = new Map<string, { value: Value; until: number }>()

  constructor(private readonly lifetime: number) {}

  async get(key: string, ask: () => Promise<Value>): Promise<Value> {
    const known = this.entries.get(key)
    if (known && known.until > Date.now()) return known.value
    const value = await ask()
    this.entries.set(key, { value, until: Date.now() + this.lifetime })
    return value
  }
}
