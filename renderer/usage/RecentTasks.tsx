/*
 * Shows up to twelve tasks that ended within the chosen days, in the reverse of their order in the
 * book. Each row gives the title and facts of a task beside its tokens, and leads to its
 * conversation if the store still has it.
 */
import { dayKey, formatClock, formatCompact, formatInteger } from '../../shared/basics/format'
import type { UsageTask } from '../../shared/chat/usage'
import { modelLabel } from '../../shared/models/model-labels'
import { translate } from '../../shared/texts/translate'
import { powerModeLabels } from '../content/power/labels'
import { joinFacts } from '../content/texts/join-facts'
import { useStore } from '../state'
import { ConversationRow } from './ConversationRow'
import { shareText, toolName } from './texts'
import './RecentTasks.css'

/** The latest tasks of a range. Nothing at all while there are none. */
export function RecentTasks({ tasks, days }: { tasks: UsageTask[]; days: string[] }) {
  const convs = useStore(state => state.convs)
  const range = new Set(days)
  // A task belongs to the day it ended on, and one without steps is left out. The cut comes after
  // the filter, so these are the last twelve of the range and not what the range holds of the last
  // twelve overall.
  const shown = tasks.filter(({ steps, end }) => steps > 0 && range.has(dayKey(end))).slice(-12)
  if (shown.length === 0) return null
  return (
    <section>
      <h4>{translate('最近的任务')}</h4>
      <div className="usage-rows">
        {shown.toReversed().map(task => (
          <TaskRow key={task.id} task={task} linked={convs.some(({ id }) => id === task.convId)} />
        ))}
      </div>
    </section>
  )
}

function TaskRow({ task, linked }: { task: UsageTask; linked: boolean }) {
  // Cached tokens are shown as a share of the input and are not added to the sum: 1200 in, 300 of
  // them cached, and 100 out make 1300.
  const { title, convId, input, output, cached } = task
  const tip = [
    translate('输入 {0}', formatInteger(input)),
    translate('输出 {0}', formatInteger(output)),
    cached > 0 && translate('缓存命中 {0}', formatInteger(cached)),
  ]
  return (
    <ConversationRow className="usage-task" convId={linked ? convId : undefined}>
      <span className="usage-task-text">
        <b className="ell title">{title || translate('（没有文字）')}</b>
        <small className="ell">{joinFacts(...taskDetails(task))}</small>
      </span>
      <span className="usage-task-tokens" data-tip={joinFacts(...tip)}>
        {formatCompact(input + output)}
        {cached > 0 && <small>{translate('缓存 {0}%', shareText(cached, input))}</small>}
      </span>
    </ConversationRow>
  )
}

function taskDetails({ model, provider, steps, mode, tools, helperPages, end }: UsageTask) {
  // The three tools called most. Those called equally often keep the order they have in the
  // record, since the sort is stable.
  const mostCalled = Object.entries(tools)
    .toSorted(([, a], [, b]) => b - a)
    .slice(0, 3)
  // The order here is the order on screen. Facts that do not apply are false or empty and are
  // passed on to joinFacts like that.
  return [
    modelLabel(model, provider),
    translate('{0} 步', steps),
    mode === 'full' && translate(powerModeLabels.full),
    mostCalled.map(([name, count]) => `${toolName(name)}×${count}`).join(' '),
    helperPages > 0 && translate('本机读了 {0} 页', helperPages),
    formatClock(end),
  ]
}
