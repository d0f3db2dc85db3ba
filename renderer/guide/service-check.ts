import { randomId } from '../../shared/basics/random-id'
import type { ListedModel } from '../../shared/channels/chat'
import { apiFormatOf } from '../../shared/models/api-format'
import type { ApiFormat, ProbeStep, ProviderEntry } from '../../shared/models/providers'
import { translate } from '../../shared/texts/translate'
import { cleanIpcError, findModels, ipcClient, listModels, mergeModelList, modelsToOffer } from '../state'
import { storeFindings, storeService } from './store-service'

/** "bad" ended the check; "no" and the rest only say something about the model. */
export type RowState = 'wait' | 'run' | 'ok' | 'bad' | 'no' | 'skip' | 'unknown'

export type RowKey = 'conn' | 'format' | 'models' | ProbeStep

export interface CheckRow {
  key: RowKey
  label: string
  /** What it is good for, or why it failed. */
  note: string
  state: RowState
  /** What was found, once it is "ok". */
  text?: string
}

export interface CheckState {
  status: 'idle' | 'running' | 'done' | 'failed'
  /** The service has answered: the user can go on. */
  usable: boolean
  rows: CheckRow[]
  /** Ids of the models to choose from. */
  models: string[]
  /** Whose they are, among the user's services. Empty until it is stored. */
  serviceId: string
}

export const noCheck: CheckState = { status: 'idle', usable: false, rows: [], models: [], serviceId: '' }

const abilities: Record<ProbeStep, [label: string, note: string]> = {
  chat: ['回答', '能正常回答问题'],
  stream: ['流式输出', '回答边写边显示'],
  tools: ['工具调用', '联网搜索、读写文件'],
  thinking: ['深度思考', '先想清楚再回答'],
  vision: ['识图', '看懂图片和截图'],
  cache: ['提示词缓存', '长对话更省 token'],
}
const abilityKeys = Object.keys(abilities) as ProbeStep[]

/** What the service says it has: its models, or why there are none. */
interface Listed {
  models: ListedModel[]
  error?: string
}

/** One check of a service that was just entered. As soon as the service has answered once, it is stored. */
export class ServiceCheck {
  private state: CheckState
  private stopped = false

  constructor(
    private service: ProviderEntry,
    /** Null: whichever the service answers in. */
    private readonly format: ApiFormat | null,
    private readonly show: (state: CheckState) => void,
  ) {
    const rows = this.isLocal
      ? [row('conn', '连接', '本机的 Ollama'), row('models', '本机模型', '已下载到这台电脑的模型')]
      : [
          row('conn', '连接', '地址和 Key'),
          ...(this.findsFormat ? [row('format', '接口格式', '自动判断')] : []),
          ...abilityKeys.map(key => row(key, ...abilities[key])),
        ]
    this.state = { ...noCheck, status: 'running', rows }
  }

  /** From now on nothing of it is shown or stored. */
  stop(): void {
    this.stopped = true
  }

  async run(): Promise<void> {
    this.setRow('conn', 'run')
    if (this.findsFormat) this.setRow('format', 'run')
    const listed = await this.listModels()
    if (this.stopped) return
    if (this.findsFormat) {
      const text = this.service.format === 'anthropic' ? 'Anthropic' : translate('OpenAI 兼容')
      this.setRow('format', listed.models.length > 0 ? 'ok' : 'unknown', text)
    }
    const offered = modelsToOffer(this.service, listed.models)
    if (this.isLocal) this.endLocal(listed, offered)
    else await this.findFirst(listed, offered)
  }

  private get isLocal(): boolean {
    return this.service.preset === 'ollama'
  }

  private get findsFormat(): boolean {
    return this.service.preset === 'custom' && this.format === null
  }

  /** A service that the user has described is kept with the address and the format at which it has answered. */
  private async listModels(): Promise<Listed> {
    try {
      if (this.service.preset !== 'custom') return { models: await listModels(this.service, true) }
      const entered = { ...this.service, format: this.format ?? undefined }
      const { listed, found } = await findModels(entered, true)
      this.service = { ...entered, ...found, format: found?.format ?? apiFormatOf(entered) }
      return { models: listed }
    } catch (error) {
      return { models: [], error: cleanIpcError(error) }
    }
  }

  /** These are not tried: loading them takes minutes, and Ollama says what each can do. */
  private endLocal({ models, error }: Listed, offered: string[]): void {
    if (error !== undefined) {
      this.fail('conn', error || translate('没有找到本机的 Ollama：先打开 Ollama 再试'))
      return
    }
    this.setRow('conn', 'ok')
    const [first] = offered
    if (!first) {
      this.fail('models', translate('还没有下载模型：在 Ollama 里下载一个再试'))
      return
    }
    this.setRow('models', 'ok', translate('{0} 个', offered.length))
    this.store(models, first)
    this.change({ status: 'done', usable: true, models: offered })
  }

  private async findFirst({ models, error }: Listed, offered: string[]): Promise<void> {
    if (offered.length === 0) {
      this.fail('conn', error || translate('这个服务没有列出可以对话的模型'))
      return
    }
    const isListed = models.length > 0
    if (isListed) this.setRow('conn', 'ok')
    this.setRow('chat', 'run')
    try {
      const answer = await ipcClient.firstAnswer(this.service, offered)
      if (this.stopped) return
      if ('error' in answer) {
        this.fail(isListed && !answer.unreached ? 'chat' : 'conn', answer.error)
        return
      }
      const { model } = answer
      const at = offered.indexOf(model)
      this.setRow('conn', 'ok')
      this.setRow('chat', 'ok')
      this.store(models, model, offered.slice(0, at))
      this.change({ usable: true, models: offered.slice(at) })
      await this.probe(model)
    } catch (failure) {
      this.fail('chat', cleanIpcError(failure))
    }
  }

  /** What it can do besides. The user may go on meanwhile. */
  private async probe(model: string): Promise<void> {
    const token = randomId(8)
    const unfollow = ipcClient.onProbeProgress(({ token: asked, key, state }) => {
      if (asked === token && key !== 'chat') this.setRow(key, state)
    })
    const result = await ipcClient.probeProvider(this.service, model, token).finally(unfollow)
    if (this.stopped) return
    storeFindings(this.service, result)
    const untried = result.chat === 'ok' ? 'skip' : 'unknown'
    const rows = this.state.rows.map(
      (entry): CheckRow => (isOpen(entry) ? { ...entry, state: result[entry.key as ProbeStep] ?? untried } : entry),
    )
    this.change({ status: 'done', rows })
  }

  /** As the settings would have it. Models that were tried and did not answer begin switched off. */
  private store(listed: ListedModel[], first: string, failed: string[] = []): void {
    const models = mergeModelList(this.service.models, listed, first).map(model => ({
      ...model,
      enabled: model.id === first || (model.enabled && !failed.includes(model.id)),
    }))
    const id = storeService({ ...this.service, models })
    this.service = { ...this.service, id, models }
    this.change({ serviceId: id })
  }

  /** The spinner moves on to the next row that waits. */
  private setRow(key: RowKey, state: RowState, text?: string): void {
    const rows = this.state.rows.map(entry => (entry.key === key ? { ...entry, state, text } : entry))
    const next = rows.findIndex(entry => entry.state === 'wait')
    const idle = state !== 'run' && next >= 0 && rows.every(entry => entry.state !== 'run')
    this.change({ rows: idle ? rows.map((entry, i) => (i === next ? { ...entry, state: 'run' } : entry)) : rows })
  }

  private fail(key: RowKey, reason: string): void {
    const rows = this.state.rows.map((entry): CheckRow => {
      if (entry.key === key) return { ...entry, state: 'bad', note: reason }
      return entry.state === 'run' ? { ...entry, state: 'wait' } : entry
    })
    this.change({ status: 'failed', rows })
  }

  private change(fields: Partial<CheckState>): void {
    if (this.stopped) return
    this.state = { ...this.state, ...fields }
    this.show(this.state)
  }
}

const isOpen = ({ state }: CheckRow) => state === 'wait' || state === 'run'

function row(key: RowKey, label: string, note: string): CheckRow {
  return { key, label: translate(label), note: translate(note), state: 'wait' }
}
