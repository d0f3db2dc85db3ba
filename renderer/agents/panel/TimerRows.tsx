/*
 * Lists a conversation's timers as panel rows, followed by a row for a loop whose round is
 * running. A timer with a title shows its schedule as the kind, and one without shows the schedule
 * as its label and the prompt as its text. Stopping a loop and deleting a timer are separate
 * calls, chosen by the timer's kind.
 */
import { describeFireTime, namedTime } from '../../../shared/cron/describe'
import type { ConversationCron, ConversationCrons } from '../../../shared/schedule'
import { translate } from '../../../shared/texts/translate'
import { joinFacts } from '../../content/texts/join-facts'
import { IconButton } from '../../kit/IconButton'
import { AlarmIcon, CloseIcon, LoopIcon, StopIcon } from '../../kit/icons'
import { cronLabel, deleteCron, stopLoop } from '../../state'
import { PanelRow } from './PanelRow'

/** The prompts that will come back, and a loop whose round is under way. */
export function TimerRows({ convId, crons, loop }: ConversationCrons & { convId: string }) {
  // Shared by the wakeup row and the loop row. It needs no timer id, because stopLoop works on the
  // conversation.
  const stopButton = (
    <IconButton size="sm" tip={translate('停止循环')} onClick={() => stopLoop(convId)}>
      <StopIcon weight="fill" className="stop-sign" />
    </IconButton>
  )
  // A wakeup row already carries the stop button, so the loop's own row is left out while one
  // exists. Otherwise the same loop would appear twice.
  return (
    <>
      {crons.map(cron => (
        <PanelRow
          key={cron.id}
          mark={isLoop(cron) ? <LoopIcon /> : <AlarmIcon />}
          label={cron.title ?? cronLabel(cron)}
          kind={joinFacts(cron.title ? cronLabel(cron) : kindOf(cron), cron.id)}
          now={cron.reason || (cron.title ? '' : cron.prompt)}
          time={cron.waits ? translate('等这一轮结束') : describeFireTime(namedTime(cron))}
        >
          {cron.kind === 'wakeup' ? (
            stopButton
          ) : (
            <IconButton
              size="sm"
              tip={translate('取消这个定时')}
              of={cron.title ?? cronLabel(cron)}
              onClick={() => deleteCron(convId, cron.id)}
            >
              <CloseIcon />
            </IconButton>
          )}
        </PanelRow>
      ))}
      {loop && !crons.some(({ kind }) => kind === 'wakeup') && (
        <PanelRow
          mark={<LoopIcon className="running" />}
          label={translate('循环')}
          kind={translate('这一轮在做')}
          now={loop.prompt}
        >
          {stopButton}
        </PanelRow>
      )}
    </>
  )
}

/**
 * The loop kinds are tested first, so a loop that also recurs is still named a loop. Of the rest,
 * recurring ones are schedules and the others reminders.
 */
function kindOf(cron: ConversationCron): string {
  return translate(isLoop(cron) ? '循环' : cron.recurring ? '定时' : '提醒')
}

/**
 * Settles the icon and the name, but not the button: a timer of kind loop is cancelled by its id,
 * and only a wakeup stops through stopLoop.
 */
function isLoop({ kind }: ConversationCron): boolean {
  return kind === 'wakeup' || kind === 'loop'
}
