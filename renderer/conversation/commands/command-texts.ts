import type { ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { CommandMeta } from '../../../shared/workspace'
import { stepVerb } from '../../content/steps/step-verb'

/** What is said of a command that has come to an end, or that goes on in the background. */
export interface CommandOutcome {
  text: string
  /** Look: a word, a muted tag, a tag of something that still runs, a failure. */
  kind: 'text' | 'tag' | 'live' | 'fail'
}

export function commandVerb(part: ToolPart, meta: CommandMeta | undefined): string {
  const inBackground = meta?.bg?.running === true
  if (part.name === 'monitor') return translate(part.status === 'running' || inBackground ? '监视中' : '监视')
  if (inBackground) return translate('在后台运行')
  const ran = typeof meta?.exitCode === 'number'
  return stepVerb(part, { done: '运行', doing: '正在运行', wanted: ran ? '运行' : '运行@@wanted' })
}

/** What came of a command. Null when only the state of the call is known. */
export function commandOutcome({ name }: ToolPart, meta: CommandMeta | undefined): CommandOutcome | null {
  if (!meta || meta.error) return null
  const { bg, monitor, exitCode } = meta
  const events = monitor?.events ?? 0
  if (bg?.running) {
    return { text: name === 'monitor' ? translate('{0} 次', events) : translate('后台'), kind: 'live' }
  }
  if (monitor?.tooMany) return { text: translate('太频繁，已停'), kind: 'tag' }
  if (bg?.stopped) return { text: translate('已停止'), kind: 'tag' }
  if (name === 'monitor' && bg) {
    const key = monitor?.expired ? '到时间了 · {0} 次' : '结束 · {0} 次'
    return { text: translate(key, events), kind: 'tag' }
  }
  if (typeof exitCode !== 'number') return null
  return exitCode === 0
    ? { text: translate('完成'), kind: 'text' }
    : { text: translate('退出码 {0}', exitCode), kind: 'fail' }
}
