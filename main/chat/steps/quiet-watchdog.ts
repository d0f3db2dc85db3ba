import { translate } from '../../../shared/texts/translate'
import type { ModelCall } from '../../models'

/** How long a model may be silent before the status line says what is going on, and before it gives advice. */
const quietTimes = {
  label: numberFrom(process.env.TAVRIN_QUIET_LABEL_MS, 4000),
  hint: numberFrom(process.env.TAVRIN_QUIET_HINT_MS, 45_000),
}

/** After so long without a sign of the service a task that nobody watches ends. The longest thoughts take half of it. */
const longestSilence = 20 * 60_000
const tick = 1000

type WatchedCall = Pick<ModelCall, 'emit' | 'result' | 'signal' | 'tools' | 'think'>

interface WatchOptions {
  isLocal: boolean
  loading?: { readonly loading: boolean } | null
  /** Present when nobody is there to end it. */
  giveUp?: ((reason: Error) => void) | undefined
}

/** Tells the user why nothing has come yet, or nothing more. */
export function startQuietWatchdog(
  call: WatchedCall,
  { isLocal, loading, giveUp }: WatchOptions,
): { connected(): void; stop(): void } {
  const { emit, result, signal } = call
  const since = Date.now()
  const slow = !isLocal && (writesSlides(call) || thinksDeeply(call))
  const hintAfter = quietTimes.hint * (slow ? 2 : 1)
  let connected = false
  let labelled = false
  let advised = false
  let stalled = false
  let heardAt: number | undefined
  let silence = 0

  const timer = setInterval(() => {
    if (signal.aborted) return stop()
    if (loading?.loading) return // its own progress is on show
    silence = result.heardAt === heardAt ? silence + tick : 0 // without the time for which the computer slept
    heardAt = result.heardAt
    if (silence >= longestSilence) giveUp?.(new Error(translate('模型服务 {0} 分钟没有任何动静', silence / 60_000)))
    else if (result.emitted) tellOfBreak()
    else tellOfWait()
  }, tick)

  const tellOfBreak = () => {
    const isLong = silence >= quietTimes.hint
    if (isLong && !stalled)
      emit({ type: 'progress', label: translate('模型没有再发来内容'), since: Date.now() - silence, stage: 'stalled' })
    stalled = isLong
  }
  const tellOfWait = () => {
    const quiet = Date.now() - since
    if (quiet >= hintAfter && !advised) {
      emit({ type: 'progress', label: labelOf(connected), since, hint: hintFor(call, isLocal) })
      advised = true
    } else if (connected && !labelled && !advised && quiet >= quietTimes.label) {
      emit({ type: 'progress', label: labelOf(connected), since })
      labelled = true
    }
  }
  const stop = () => clearInterval(timer)
  return {
    connected: () => {
      connected = true
    },
    stop,
  }
}

function labelOf(connected: boolean): string {
  return connected ? translate('已连上，模型正在生成') : translate('正在连接模型')
}

function hintFor(call: WatchedCall, isLocal: boolean): string {
  if (isLocal) {
    return call.tools.length > 0
      ? translate(
          '本地模型带着工具（联网搜索、文件夹）时，偶尔会一直生成却不输出任何内容。可以点「停止」，关掉联网后再问一次，或者换一个模型。',
        )
      : translate('本地模型第一次加载、或者对话很长时会慢一些；如果一直没有动静，可以点「停止」后重试。')
  }
  const reason = writesSlides(call)
    ? translate('模型可能正在写整份幻灯片，有的服务商要等它写完才一起发过来，一两分钟都正常。')
    : thinksDeeply(call)
      ? translate('思考深度设得高时，模型可能要先想一两分钟。')
      : translate('可能是服务商那边比较忙或网络不稳。')
  return reason + translate('服务商出错时 Tavrin 会自动重试；等了几分钟还没有动静，再点「停止」或换一个模型。')
}

function writesSlides({ tools }: WatchedCall): boolean {
  return tools.some(tool => tool.type === 'function' && tool.function.name === 'make_slides')
}

function thinksDeeply({ think }: WatchedCall): boolean {
  return think !== undefined && ['high', 'xhigh', 'max'].includes(think.effort)
}

function numberFrom(text: string | undefined, standard: number): number {
  return Number(text) || standard
}
