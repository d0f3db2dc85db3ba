/*
 * Gathers the current conversation's agents, team tasks, workflow runs and timers from the store
 * and shows them as a head line that unfolds into rows. usePanelItems yields the items or null,
 * and null folds the whole panel away. Panel holds what is open: the list, the task section, the
 * surplus idle rows and at most one message box. The head sums up the same items and offers the
 * actions that concern several workers at once.
 */
import { useRef, useState } from 'react'
import { isAtWork } from '../../../shared/agents'
import { translate } from '../../../shared/texts/translate'
import { useClock } from '../../content/texts/clock'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { AlarmIcon, BotIcon, type Icon, RightIcon, TeamIcon, WorkflowIcon } from '../../kit/icons'
import { letterOf } from '../../kit/letter-of'
import { Collapse } from '../../kit/motion/Collapse'
import { scrollBehavior } from '../../kit/motion/motion'
import { useLinger, useLingerValue } from '../../kit/motion/use-linger'
import { useWindowKeys } from '../../kit/use-window-keys'
import { backgroundAgents, stopAllAgents, useStore } from '../../state'
import { isWorkflowActive } from '../workflows/run-texts'
import { isTeammate, type PanelItems, panelItems, surplusIdleRows } from './panel-items'
import { type PanelSummary, panelSummary } from './panel-summary'
import { TaskSection } from './TaskSection'
import { TimerRows } from './TimerRows'
import { WorkerRow } from './WorkerRow'
import { WorkflowRow } from './WorkflowRow'
import './AgentPanel.css'

/** All that works for the conversation in the background: one line at the top of the message box that opens to a list. */
export function AgentPanel() {
  const current = usePanelItems()
  // The fold follows current while the content follows shown, so the last items can stay drawn as
  // the panel closes instead of vanishing at once.
  const shown = useLingerValue(current)
  return (
    <Collapse className="agent-panel-fold" open={current !== null}>
      {shown && <Panel {...shown} />}
    </Collapse>
  )
}

interface PanelProps {
  convId: string
  items: PanelItems
}

/**
 * Null means there is nothing to show. The hooks run in that case too, since React needs the same
 * hooks in the same order at each render.
 */
function usePanelItems(): PanelProps | null {
  const convId = useStore(({ currentId }) => currentId) ?? ''
  // The fallback stands outside the selector, which so returns the stored value itself and not a
  // fresh array at each call.
  const workers = useStore(({ agentsLive }) => agentsLive[convId]) ?? []
  const tasks = useStore(({ teamTasks }) => teamTasks[convId]) ?? []
  const timers = useStore(({ crons }) => crons[convId]) ?? { crons: [], loop: null }
  // Runs are not stored by conversation as the other lists are, so those of other conversations
  // are filtered out here.
  const runs = Object.values(useStore(({ workflows }) => workflows)).filter(run => run.convId === convId)
  const items = panelItems({ workers, tasks, runs, ...timers }, Date.now())
  // Times count, and what has ended leaves. Where only timers are, "tomorrow" becomes "today".
  useClock(items !== null, items && items.rows.length + items.runs.length > 0 ? 1000 : 60_000)
  return items && { convId, items }
}

/**
 * Serves both as the time the list lingers after closing and as the wait before scrolling to the
 * tasks, so it has to cover the fold's movement.
 */
const foldMs = 420

function Panel({ convId, items }: PanelProps) {
  const root = useRef<HTMLDivElement>(null)
  const [expanded, setExpanded] = useState(false)
  // Starts open, so that unfolding the list for the first time shows the tasks as well.
  const [tasksOpen, setTasksOpen] = useState(true)
  const [showAllIdle, setShowAllIdle] = useState(false)
  // A single id and not a flag per row: opening the box of one worker closes that of another.
  const [messageTo, setMessageTo] = useState<string | null>(null)
  // The rows are mounted by this value and not by expanded, which lets them outlast the click that
  // closes the list until the fold has run.
  const listDrawn = useLinger(expanded, foldMs)
  useTasksKey(items.tasks.length > 0, () => {
    // The key closes the tasks only if they are in view. With the list folded it opens both, a
    // second press closes the tasks and leaves the list open, and a third opens the tasks again.
    setTasksOpen(!(expanded && tasksOpen))
    setExpanded(true)
    // It may lie below many rows.
    setTimeout(
      () =>
        root.current?.querySelector('.team-tasks')?.scrollIntoView({ block: 'nearest', behavior: scrollBehavior() }),
      foldMs,
    )
  })

  // Worked out from the full rows, whether or not they are all shown. Counted from the visible
  // ones it would drop to zero after the surplus is hidden, and the button that brings it back
  // would go too.
  const surplus = surplusIdleRows(items.rows, messageTo)
  // Rows are compared by identity, so surplusIdleRows has to return the very objects it was given,
  // not copies.
  const rows = showAllIdle ? items.rows : items.rows.filter(row => !surplus.includes(row))
  return (
    <div ref={root} className="agent-panel">
      <Head convId={convId} items={items} expanded={expanded} onToggle={() => setExpanded(!expanded)} />
      <Collapse open={expanded}>
        {listDrawn && (
          <div className={classNames('agent-panel-list', rows.some(({ worker }) => isTeammate(worker)) && 'with-team')}>
            {rows.map(({ worker, depth }) => (
              <WorkerRow
                key={worker.id}
                convId={convId}
                worker={worker}
                depth={depth}
                writing={messageTo === worker.id}
                onWrite={open => setMessageTo(open ? worker.id : null)}
              />
            ))}
            {items.runs.map(run => (
              <WorkflowRow key={run.id} run={run} />
            ))}
            {surplus.length > 0 && (
              <button
                type="button"
                className="link-button agent-panel-more"
                onClick={() => setShowAllIdle(!showAllIdle)}
              >
                {translate(showAllIdle ? '收起空闲的队友' : '还有 {0} 个空闲的队友', surplus.length)}
              </button>
            )}
            {items.tasks.length > 0 && (
              <TaskSection tasks={items.tasks} open={tasksOpen} onToggle={() => setTasksOpen(!tasksOpen)} />
            )}
            <TimerRows convId={convId} crons={items.crons} loop={items.loop} />
          </div>
        )}
      </Collapse>
    </div>
  )
}

const subjectIcons: Record<PanelSummary['about'], Icon> = {
  workflows: WorkflowIcon,
  team: TeamIcon,
  agents: BotIcon,
  timers: AlarmIcon,
}

function Head({ convId, items, expanded, onToggle }: PanelProps & { expanded: boolean; onToggle(): void }) {
  const { text, about, busy, asking } = panelSummary(items)
  const SubjectIcon = subjectIcons[about]
  // Idle and ended workers do not count here. One active worker in the foreground is enough for
  // the background button. The button that stops everything needs two, for example one agent and
  // one workflow, since a single one has a stop button in its own row.
  const active = items.rows.map(({ worker }) => worker).filter(isAtWork)
  const runs = items.runs.filter(isWorkflowActive)
  return (
    <div className="agent-panel-head">
      <button
        type="button"
        className={classNames('agent-panel-toggle', busy && 'busy', asking && 'asking')}
        aria-expanded={expanded}
        onClick={onToggle}
      >
        <SubjectIcon className="agent-panel-icon" />
        <span key={text} className="ell arrives">
          {text}
        </span>
        <RightIcon className="agent-panel-caret" weight="bold" />
      </button>
      {active.some(({ background }) => !background) && (
        <Button
          variant="ghost"
          size="sm"
          data-tip={translate('模型不用再等它们，接着往下做；它们做完了结果自动交回')}
          onClick={() => backgroundAgents(convId)}
        >
          {translate('放到后台')}
        </Button>
      )}
      {active.length + runs.length > 1 && (
        <Button variant="ghost" size="sm" onClick={() => stopAllAgents(convId)}>
          {translate('全部停止')}
        </Button>
      )}
    </div>
  )
}

/** Ctrl+T, anywhere in the window. */
function useTasksKey(enabled: boolean, toggle: () => void): void {
  // Made anew at each render, so it carries the toggle that closes over that render's expanded and
  // tasksOpen.
  const onKeyDown = (event: KeyboardEvent) => {
    const { ctrlKey, metaKey, altKey, shiftKey } = event
    // Ctrl or Cmd must be held, without Alt or Shift. Other combinations return before
    // preventDefault and keep their usual effect.
    if (letterOf(event) !== 't' || !(ctrlKey || metaKey) || altKey || shiftKey) return
    event.preventDefault()
    toggle()
  }
  // Without tasks the key is not taken, and the press is left to whatever else uses it.
  useWindowKeys(onKeyDown, { enabled })
}
