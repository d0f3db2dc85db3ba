/*
 * Turns the timer of a message into an icon and a few translated words, and shows them as a tag.
 * `timerMark` makes that choice for the due card as well, so a kind added to `tags` appears in
 * both places.
 */
import { lookUp } from '../../shared/basics/look-up'
import type { MessageTimer } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { AlarmIcon, type Icon, LoopIcon, ReminderIcon, ScheduleIcon } from '../kit/icons'
import { openSchedules } from '../state'
import './ScheduleTag.css'

const tags = {
  task: { Icon: ScheduleIcon, text: (label: string) => translate('定时任务「{0}」', label) },
  reminder: { Icon: ReminderIcon, text: () => translate('提醒') },
  wakeup: { Icon: LoopIcon, text: () => translate('循环 · 下一轮') },
  loop: { Icon: LoopIcon, text: (label: string) => translate('循环 · {0}', label) },
  cron: { Icon: AlarmIcon, text: (label: string) => translate('定时 · {0}', label) },
}

export function timerMark({ kind, label }: MessageTimer): [Icon, words: string] {
  // A kind that is not in the table is shown like `cron`.
  const { Icon, text } = lookUp(tags, kind) ?? tags.cron
  return [Icon, text(label)]
}

/** Above a message that a timer sent in the user's place. */
export function ScheduleTag({ timer }: { timer: MessageTimer }) {
  const [Icon, words] = timerMark(timer)
  const content = (
    <>
      <Icon />
      <span className="ell">{words}</span>
    </>
  )
  // Only for a task does the tag use `timer.id`, as the id of the scheduled task to open in the
  // editor; the other kinds remain plain text.
  if (timer.kind !== 'task') return <p className="schedule-tag">{content}</p>
  return (
    <button
      type="button"
      className="schedule-tag"
      data-tip={translate('打开这个定时任务')}
      onClick={() => openSchedules({ edit: timer.id })}
    >
      {content}
    </button>
  )
}
