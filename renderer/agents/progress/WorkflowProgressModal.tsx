/*
 * Holds the place within the dialog and turns it, with the live runs and the fetched details, into
 * one scene that the head, the levels and the keys all work from. Every move goes through `go`,
 * which changes the place; `sceneAt` then derives what is shown and which row is highlighted. The
 * store brings news of runs, and `useDetail` answers each with a new read of the run in view. The
 * script and the save form are parts of the same place.
 */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import type { WorkflowRunDetail, WorkflowRunView } from '../../../shared/workflows'
import { useClock } from '../../content/texts/clock'
import { Modal } from '../../kit/layers/Modal'
import { Collapse } from '../../kit/motion/Collapse'
import { useLingerValue } from '../../kit/motion/use-linger'
import { closeWorkflows, ipcClient, useStore } from '../../state'
import { isWorkflowActive } from '../workflows/run-texts'
import { AgentLevel } from './AgentLevel'
import { type LevelProps, PhaseLevel, RunLevel, RunsLevel } from './levels'
import { ProgressHead } from './ProgressHead'
import { listedRuns, type Move, type Place, sceneAt, startPlace } from './place'
import { useProgressKeys } from './progress-keys'
import { SaveWorkflowForm } from './SaveWorkflowForm'
import './progress.css'

/** Where runs are watched and steered: from the list of runs down to a single agent. */
export function WorkflowProgressModal() {
  const asked = useStore(({ workflowsOpen }) => workflowsOpen)
  // `open` follows the request itself, but the content follows this value, which is kept for the
  // time of closing.
  const shown = useLingerValue(asked)
  return (
    <Modal open={asked !== null} className="wf-progress" onClose={closeWorkflows}>
      {shown && <Progress asked={shown} />}
    </Modal>
  )
}

/**
 * Every level takes the same props, so a new one only needs an entry here.
 */
const levels: Record<Place['level'], (props: LevelProps) => ReactNode> = {
  runs: RunsLevel,
  run: RunLevel,
  phase: PhaseLevel,
  agent: AgentLevel,
}

function Progress({ asked }: { asked: { runId: string | null } }) {
  const workflows = useStore(state => state.workflows)
  const convId = useStore(({ currentId }) => currentId)
  const runs = useMemo(() => listedRuns(Object.values(workflows), convId), [workflows, convId])
  const [moved, setMoved] = useState(() => ({ asked, place: startPlace(asked.runId, runs) }))
  // Set during rendering, so the old place is never painted for a new request. The objects are
  // compared and not the ids, so asking for the same run again also leads back to its start.
  if (moved.asked !== asked) setMoved({ asked, place: startPlace(asked.runId, runs) })

  const { place } = moved
  // Undefined on the list, and also when the store doesn't have the run.
  const live = place.runId === null ? undefined : workflows[place.runId]
  // The highlighted row, remembered with the place it belongs to. After a move the places differ,
  // so `sceneAt` gets nothing remembered and picks the row afresh.
  const [seen, setSeen] = useState<{ place: Place; cursor: number; item?: string }>({ place, cursor: 0 })
  const scene = sceneAt(place, runs, live, useDetail(place, live), seen.place === place ? seen : undefined)
  const { item } = scene
  // Also set during rendering. It settles because `sceneAt`, given its own cursor and item back,
  // is expected to return them unchanged; a result that kept shifting would loop.
  if (seen.place !== place || seen.cursor !== scene.cursor || seen.item !== item) {
    setSeen({ place, cursor: scene.cursor, item })
  }
  const { level, run, cursor, showScript, script } = scene
  const main = useRef<HTMLElement>(null)
  // Takes only the fields that change. The place becomes a new object each time, even if the
  // values are equal, and that is what resets the remembered row.
  const go = (move: Move) => {
    setMoved(before => ({ ...before, place: { ...before.place, ...move } }))
    main.current?.closest<HTMLElement>('.modal')?.focus() // else Enter would press again what was clicked last
  }
  useProgressKeys(scene, go, main)
  // The clock is asked for only while a run in the list is active, as times taken stand still
  // otherwise.
  useClock(runs.some(isWorkflowActive))
  const [chosen, setChosen] = useState('')
  // biome-ignore lint/correctness/useExhaustiveDependencies: another row is highlighted
  useEffect(() => {
    // Finds the row by its classes in the rendered page, which is why it must be done in an
    // effect. `nearest` avoids scrolling when the row is already in sight.
    const row = main.current?.querySelector('.wf-item.on')
    row?.scrollIntoView({ block: 'nearest' })
    setChosen([...(row?.querySelectorAll('b, small') ?? [])].map(({ textContent }) => textContent).join(' '))
  }, [level, cursor])

  const Level = levels[level]
  // Until the script has arrived the level stays in view, so switching it on doesn't blank the
  // dialog.
  const withScript = showScript && script !== undefined
  return (
    <>
      <ProgressHead scene={scene} go={go} />
      {run && (
        <Collapse open={scene.saveOpen}>
          <SaveWorkflowForm key={run.id} run={run} onDone={() => go({ saveOpen: false })} />
        </Collapse>
      )}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus */}
      <section key={withScript ? 'script' : level} ref={main} className="modal-body" tabIndex={0}>
        {withScript ? <pre className="wf-script">{script}</pre> : <Level scene={scene} go={go} />}
      </section>
      {/* The dialog keeps the focus, so a screen reader doesn't learn of the row by itself. */}
      <p className="only-spoken" role="status">
        {chosen}
      </p>
      <p className="wf-keys">
        {translate('↑↓ 选择 · Enter 进入 · Esc 返回 · f 筛选 · p 暂停 · x 停止 · r 重来 · s 保存 · j/k 滚动')}
      </p>
    </>
  )
}

/** The run with its agents, read again when there is news of it, but not before the last answer is there. */
function useDetail(place: Place, live: WorkflowRunView | undefined): WorkflowRunDetail | undefined {
  const { runId, level, showScript } = place
  // Null above the agent level, so a leftover agent in the place doesn't cause its texts to be
  // fetched.
  const agentId = level === 'agent' ? place.agentId : null
  const [detail, setDetail] = useState<WorkflowRunDetail | null>(null)
  // The end of a chain of requests: each waits for the one before it, so answers can't overtake
  // each other.
  const lastAnswer = useRef(Promise.resolve())
  // biome-ignore lint/correctness/useExhaustiveDependencies: `live` is news
  useEffect(() => {
    // Cleared as soon as the effect runs again. If three pieces of news come during one request,
    // the first two find it false when their turn comes, and only the third asks.
    let newest = runId !== null
    lastAnswer.current = lastAnswer.current.then(async () => {
      if (!newest || runId === null) return
      // A failure becomes null, which keeps the last details on show. A rejection would also break
      // the chain, and no later request would ever start.
      const answer = await ipcClient.workflowGet(runId, { agentId, script: showScript }).catch(() => null)
      if (answer) setDetail(answer)
    })
    return () => {
      newest = false
    }
  }, [runId, agentId, showScript, live])
  // Details of the run shown before may still be held after a move, and a late answer may bring
  // them too; the id keeps them out.
  return detail?.id === runId ? detail : undefined
}
