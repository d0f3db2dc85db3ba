import { once } from 'node:events'
import type { LanguageSetting } from '../../../shared/settings'
import type { SpeechModel } from '../../../shared/speech/offline-models'
import { translate } from '../../../shared/texts/translate'
import { killProcessTree, log, spawnGuarded } from '../../shell'
import { clearQuarantine, type RecognizerProgram, recognizerEnv } from './find-recognizer'
import { recognizerArgs } from './recognizer-args'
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
}

/** One process for all the files. Answers a text for each. */
export async function runRecognizer(program: RecognizerProgram | null, run: RecognizerRun): Promise<string[]> {
  if (!program) throw new OfflineSpeechError(translate('离线识别程序不见了：重新安装 Tavrin，或者先换用别的识别服务'))
  await clearQuarantine(program)
  const { output, errors, code } = await runToEnd(program, run)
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

async function runToEnd(program: RecognizerProgram, { model, paths, language, timeoutMs, signal }: RecognizerRun) {
  if (signal?.aborted) throw new Error('aborted')
  const [command, ...first] = program.script ? ([process.execPath, program.path] as const) : ([program.path] as const)
  const child = spawnGuarded(command, [...first, ...recognizerArgs(model, language), ...paths], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: recognizerEnv(program),
  })
  const mostErrors = paths.length > 1 ? 400_000 : 20_000
  let [output, errors] = ['', '']
  child.stdout?.setEncoding('utf8').on('data', text => (output += text))
  child.stderr?.setEncoding('utf8').on('data', text => {
    errors += text
    if (errors.length > mostErrors) errors = errors.slice(-mostErrors / 2)
  })

  let timedOut = false
  const end = () => void killProcessTree(child)
  const timer = setTimeout(() => {
    timedOut = true
    end()
  }, timeoutMs)
  signal?.addEventListener('abort', end)
  const [code, killedBy] = await once(child, 'close')
    .catch((error: Error) => {
      throw new OfflineSpeechError(translate('离线识别程序启动不了：{0}', error.message))
    })
    .finally(() => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', end)
    })
  if (signal?.aborted) throw new Error('aborted')
  if (timedOut) throw new OfflineSpeechError(translate('离线识别超时了'))
  return { output, errors, code: (code ?? killedBy) as number | string }
}
