import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { clamp } from '../../../shared/basics/values'
import type { LanguageSetting } from '../../../shared/settings/settings'
import type { SpeechModel } from '../../../shared/speech/offline-models'
import { translate } from '../../../shared/texts/translate'
import { log, runToEnd } from '../../shell'
import { clearQuarantine, type RecognizerProgram, recognizerEnv } from './find-recognizer'
import { diagnosisIn, textsIn } from './recognizer-output'

/** A failure of offline recognition. Its message is for the user. */
export class OfflineSpeechError extends Error {}

export interface RecognizerRun {
  model: SpeechModel
  /** WAV files. */
  paths: string[]
  language: LanguageSetting
  timeoutMs: number
  signal?: AbortSignal
  /** How many of them have been heard. */
  onHeard?(count: number): void
}

/** One process for all the files. Answers a text for each. */
export async function runRecognizer(program: RecognizerProgram | null, run: RecognizerRun): Promise<string[]> {
  if (!program) throw new OfflineSpeechError(translate('离线识别程序不见了：重新安装 Tavrin，或者先换用别的识别服务'))
  await clearQuarantine(program)
  const { output, errors, code } = await listenTo(program, run)
  const { paths, model } = run
  const texts = textsIn(`${output}\n${errors}`).slice(-paths.length)
  // Of a run that ended well, the first lines may have been cut off. Of one that died the last are missing, and to
  // count from the end would give each recording the words of another.
  const lost = paths.length - texts.length
  if (texts.length > 0 && (lost === 0 || code === 0)) return [...Array<string>(lost).fill(''), ...texts]

  const diagnosis = diagnosisIn(errors)
  log('stt: recogniser failed', model.id, `files ${paths.length}, exit ${code}`, diagnosis.slice(0, 400))
  const reason = diagnosis.replace(/^.*csrc\/\S* /, '').slice(0, 200)
  throw new OfflineSpeechError(
    reason ? translate('离线识别失败：{0}', reason) : translate('离线识别失败（退出码 {0}）', code),
  )
}

async function listenTo(program: RecognizerProgram, recognizing: RecognizerRun) {
  const { model, paths, language, timeoutMs, signal, onHeard } = recognizing
  if (signal?.aborted) throw new Error('aborted')
  const [command, ...first] = program.script ? ([process.execPath, program.path] as const) : ([program.path] as const)
  const args = [...first, ...recognizerArgs(model, language), ...paths]
  let heard = 0
  const onOutput = (piece: Buffer) => {
    heard += String(piece).split('"text"').length - 1
    onHeard?.(Math.min(heard, paths.length))
  }
  const run = await runToEnd(command, args, { env: recognizerEnv(program), timeoutMs, signal, onOutput })
  if (run.failure) throw new OfflineSpeechError(translate('离线识别程序启动不了：{0}', run.failure))
  if (signal?.aborted) throw new Error('aborted')
  if (run.timedOut) throw new OfflineSpeechError(translate('离线识别超时了'))
  const errors = String(run.errors).slice(paths.length > 1 ? -400_000 : -20_000)
  return { output: String(run.out), errors, code: run.code ?? run.signal ?? '' }
}

/** More than four gain little, and the window wants some too. */
const recognizerThreads = clamp(Math.floor(availableParallelism() / 2), 1, 4)

function recognizerArgs({ kind, dir, files }: SpeechModel, language: LanguageSetting): string[] {
  const path = (name = '') => join(dir, name)
  const spoken = language === 'zh' || language === 'en' ? language : ''
  const common = [`--tokens=${path(files.tokens)}`, `--num-threads=${recognizerThreads}`]
  if (kind === 'paraformer') return [...common, `--paraformer=${path(files.model)}`]
  if (kind === 'sense-voice') {
    return [
      ...common,
      `--sense-voice-model=${path(files.model)}`,
      '--sense-voice-use-itn=1',
      `--sense-voice-language=${spoken || 'auto'}`,
    ]
  }
  return [
    ...common,
    `--whisper-encoder=${path(files.encoder)}`,
    `--whisper-decoder=${path(files.decoder)}`,
    `--whisper-language=${spoken}`,
    '--whisper-task=transcribe',
  ]
}
