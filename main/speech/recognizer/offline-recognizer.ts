import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { LanguageSetting } from '../../../shared/settings/settings'
import type { SpeechModel } from '../../../shared/speech/offline-models'
import { translate } from '../../../shared/texts/translate'
import { log } from '../../shell'
import { readModelFiles } from '../models/model-files'
import type { SpeechModelList } from '../models/model-list'
import type { RecognizerProgram } from './find-recognizer'
import { OfflineSpeechError, type RecognizerRun, runRecognizer } from './run-recognizer'

export interface Recognized {
  /** One for each recording. */
  texts: string[]
  model: SpeechModel
  ms: number
}

/** The model is loaded once for so many recordings; more would make the command line too long. */
const filesPerRun = 200
/** For so long after its use a model's files are taken to be in memory. */
const warmMs = 600_000

/** Understands recordings on this computer, with an installed model. */
export class OfflineRecognizer {
  private readonly lastUse = new Map<string, number>()

  constructor(
    private readonly list: SpeechModelList,
    private readonly findProgram: () => RecognizerProgram | null,
  ) {}

  has(id: string): boolean {
    return this.list.readySpeechModel(id) !== null
  }

  /** The wanted model, else any. Null when nothing can be recognised offline. */
  usableModel(wanted?: string): SpeechModel | null {
    if (!this.findProgram()) return null
    return this.list.readySpeechModel(wanted ?? '') ?? this.list.models[0] ?? null
  }

  async warmSpeechModel(id: string): Promise<void> {
    const model = this.list.readySpeechModel(id)
    if (!model || Date.now() - (this.lastUse.get(id) ?? 0) < warmMs) return
    this.lastUse.set(id, Date.now())
    await readModelFiles(model)
  }

  async recognizeFile(id: string, wav: Uint8Array, language: LanguageSetting, seconds = 0): Promise<Recognized> {
    return this.recognize([wav], { model: this.modelOf(id), language, timeoutMs: Math.max(60_000, 3000 * seconds) })
  }

  /** `seconds`: of all recordings together. */
  async recognizeBatch(
    id: string,
    wavs: Uint8Array[],
    language: LanguageSetting,
    seconds: number,
    { signal, onHeard }: Pick<RecognizerRun, 'signal' | 'onHeard'> = {},
  ): Promise<Recognized> {
    const timeoutMs = Math.max(120_000, 4000 * seconds)
    return this.recognize(wavs, { model: this.modelOf(id), language, timeoutMs, signal, onHeard })
  }

  /** Rejects when a model, which need not be installed, does not run. */
  async tryOut(model: SpeechModel, wav: Uint8Array): Promise<void> {
    await this.recognize([wav], { model, language: 'auto', timeoutMs: 120_000 })
  }

  private modelOf(id: string): SpeechModel {
    const model = this.list.readySpeechModel(id)
    if (model) return model
    throw new OfflineSpeechError(
      this.list.pending.has(id)
        ? translate('离线识别模型还在准备中，稍等几秒再试')
        : translate('还没有下载离线识别模型：到「设置 → 通用 → 语音输入」下载一个'),
    )
  }

  private async recognize(wavs: Uint8Array[], run: Omit<RecognizerRun, 'paths'>): Promise<Recognized> {
    const since = Date.now()
    const folder = await mkdtemp(join(tmpdir(), 'tavrin-stt-')) // which other users of the computer can't look into
    try {
      const pathOf = (i: number) => join(folder, `${String(i).padStart(4, '0')}.wav`)
      for (const [i, wav] of wavs.entries()) await writeFile(pathOf(i), wav)
      const waiting = wavs.map((_, i) => pathOf(i))
      const texts: string[] = []
      while (waiting.length > 0) {
        const paths = waiting.splice(0, filesPerRun)
        const onHeard = (count: number) => run.onHeard?.(texts.length + count)
        texts.push(...(await runRecognizer(this.findProgram(), { ...run, paths, onHeard })))
      }
      this.lastUse.set(run.model.id, Date.now())
      return { texts, model: run.model, ms: Date.now() - since }
    } finally {
      await rm(folder, { recursive: true, force: true }).catch(error => log('stt: a recording stays behind', error))
    }
  }
}
