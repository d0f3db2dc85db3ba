/*
 * Lets the user pick one of their earlier messages and rewind files, conversation or both to it,
 * or summarise a stretch. The outer component follows the store and keeps the modal up while work
 * is going on; the inner one holds the selection, the note and the running action. A selected turn
 * yields the file changes after it, then a plan for restoring them and the list of possible
 * actions. Clicks and keys both end in run, which asks for a note or a confirmation where needed,
 * performs the action and closes the dialog if it succeeded.
 */
import { useMemo, useRef, useState } from 'react'
import type { Conversation } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { baseName } from '../content/steps/paths'
import { Button } from '../kit/Button'
import { Modal } from '../kit/layers/Modal'
import { ModalHead } from '../kit/layers/ModalHead'
import { useLingerValue } from '../kit/motion/use-linger'
import { useWindowKeys } from '../kit/use-window-keys'
import { askConfirm, closeRewind, fileChangesAfter, getStoreState, useStore } from '../state'
import { RewindActionList } from './RewindActionList'
import { RewindFiles } from './RewindFiles'
import { RewindTurnList } from './RewindTurnList'
import { type RewindAction, type RewindActionId, rewindActions } from './rewind-actions'
import { otherVersionsOf, rewindTurns } from './rewind-turns'
import { type RewindPlan, useRewindPlan } from './use-rewind-plan'
import './RewindDialog.css'

/** Goes back to one of the user's messages, in several ways. */
export function RewindDialog() {
  const asked = useStore(state => state.rewind)
  // The dialog opens only once the conversation is in the cache, since everything inside is worked
  // out from its messages.
  const conversation = useStore(({ cache }) => (asked ? cache[asked.convId] : undefined))
  // Keeps the content for 220 ms after closing, so the modal doesn't go blank at once.
  const shown = useLingerValue(asked && conversation ? { conversation, msgId: asked.msgId } : null, 220)
  // A ref, because run sets it and closing reads it right away, without waiting for a render.
  const busy = useRef(false)
  return (
    <Modal
      className="rewind-modal"
      open={conversation !== undefined}
      onClose={() => {
        if (!busy.current) closeRewind()
      }}
    >
      {shown && <Rewind key={`${shown.conversation.id} ${shown.msgId}`} {...shown} busy={busy} />}
    </Modal>
  )
}

interface RewindProps {
  conversation: Conversation
  msgId: string | null
  /** Set while something is being done, which keeps the dialog open. */
  busy: { current: boolean }
}

function Rewind({ conversation, msgId, busy }: RewindProps) {
  const settings = useStore(state => state.settings)
  const streaming = useStore(state => conversation.id in state.streaming)
  const turns = useMemo(() => rewindTurns(conversation), [conversation])
  // Starts at the message that was asked for, or at the latest turn when there is none or it can't
  // be found. It stays undefined if the conversation has no turns.
  const [selectedId, setSelectedId] = useState(
    () => (turns.find(({ message }) => message.id === msgId) ?? turns.at(-1))?.message.id,
  )
  const [asking, setAsking] = useState<RewindActionId>()
  const [note, setNote] = useState('')
  const [working, setWorking] = useState<RewindActionId>()
  const [pointed, setPointed] = useState<RewindAction>()
  // Without a match this is -1, so turn is undefined, index becomes -1 and the list of actions
  // stays empty.
  const place = turns.findIndex(({ message }) => message.id === selectedId)
  const turn = turns[place]
  const index = turn?.index ?? -1
  const since = useMemo(() => fileChangesAfter(conversation, index), [conversation, index])
  const { plan, arrived } = useRewindPlan(since)
  const otherVersions = useMemo(() => otherVersionsOf(conversation.messages.slice(index)), [conversation, index])
  const actions = turn && settings ? rewindActions(turn, { isFirst: place === 0, otherVersions }, since, settings) : []

  const select = (id: string | undefined) => {
    // Stepping past either end of the list passes undefined, which leaves the selection where it
    // is.
    if (!id || id === selectedId) return
    setSelectedId(id)
    // A note that was being asked for belonged to the former turn.
    setAsking(undefined)
  }
  const run = async (action: RewindAction) => {
    // Checked here for every way in, because digit keys and the note field don't go through the
    // disabled state of the buttons.
    if (!turn || busy.current || streaming || action.off) return
    // The first run of an action that takes a note only opens an empty field; the second, with the
    // field open, does the work.
    if (action.note && asking !== action.id) {
      setAsking(action.id)
      return setNote('')
    }
    // Set before the first await, so a second press can't slip in while the plan or the
    // confirmation is pending.
    busy.current = true
    setWorking(action.id)
    try {
      // Only actions that touch files wait for the plan. It has to be complete before the user can
      // be asked about overwriting.
      const plans = action.files && (await arrived())
      if (plans && !(await mayOverwrite(plans))) return
      // The paths the user has just agreed to overwrite are handed on. If the files couldn't be
      // looked at, there are no such paths and the list is empty.
      const agreed = plans && 'changedSince' in plans ? plans.changedSince : []
      // The dialog stays open when the action reports no success, so another one can be tried.
      if (await action.run(conversation.id, turn.message.id, note, agreed)) closeRewind()
    } finally {
      // Also runs after a refused confirmation, which makes the dialog usable again.
      busy.current = false
      setWorking(undefined)
    }
  }

  const onKey = (event: KeyboardEvent) => {
    const { rewind, confirm } = getStoreState()
    if (!rewind || confirm || busy.current || event.isComposing) return // closed, it is drawn for a moment longer
    // The note, or another dialog over this one.
    if (event.target instanceof Element && event.target.closest('input, [data-layer]:not(.rewind-modal)')) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    // Digits count from one: "2" gives index 1. Letters give NaN and "0" gives -1, and neither
    // finds an action. With a modifier held, the key is left to other shortcuts.
    const action = event.ctrlKey || event.metaKey || event.altKey ? undefined : actions[Number(event.key) - 1]
    if (!step && !action) return
    // Reached only by keys that mean something here; the rest go on as usual.
    event.preventDefault()
    event.stopPropagation()
    if (step) select(turns[place + step]?.message.id)
    if (action) void run(action)
  }
  // Listens in the capture phase, so an arrow or a digit is handled before the focused element
  // inside the dialog sees it.
  useWindowKeys(onKey, { capture: true })

  return (
    <>
      <ModalHead title={translate('回到之前')} locked={working !== undefined} onClose={closeRewind} />
      <p className="rewind-lead">
        {translate('选一条你发过的消息：文件和对话可以回到它之前的样子，也可以把一段对话总结起来，腾出上下文。')}
      </p>
      {turn ? (
        <div className="rewind-body">
          <RewindTurnList turns={turns} selected={turn} disabled={working !== undefined} onSelect={select} />
          <div className="rewind-side">
            {streaming && <p className="rewind-busy">{translate('这个对话正在回答，等它结束（或停下）再回到之前')}</p>}
            <RewindActionList
              actions={actions}
              disabled={streaming || working !== undefined}
              working={working}
              asking={asking}
              note={note}
              onNote={setNote}
              onRun={action => void run(action)}
              onAsked={() => setAsking(undefined)}
              onPoint={setPointed}
            />
            <RewindFiles
              convId={conversation.id}
              since={since}
              plan={plan}
              listed={pointed === undefined || pointed.files === true}
            />
          </div>
        </div>
      ) : (
        <p className="rewind-empty">{translate('这个对话里还没有你发过的消息')}</p>
      )}
      <footer className="modal-foot">
        <p>{translate('↑ ↓ 选消息，数字键选操作；还原之后可以撤销')}</p>
        <Button variant="ghost" disabled={working !== undefined} onClick={closeRewind}>
          {translate('算了')}
        </Button>
      </footer>
    </>
  )
}

/** Files that others have changed since, and files nobody could look at, are restored only when the user says so. */
async function mayOverwrite(plan: RewindPlan): Promise<boolean> {
  const question = 'error' in plan ? unknownFiles(plan.error) : changedFiles(plan.changedSince)
  // With nothing to ask about, the answer is yes and no dialog appears.
  return !question || (await askConfirm({ ...question, okText: translate('仍然还原'), danger: true }))
}

function unknownFiles(error: string) {
  return {
    title: translate('没能查看这些文件'),
    message: translate('{0}\n还原可能会盖掉后来的改动（还原后可以撤销）。', error),
  }
}

function changedFiles(paths: string[]) {
  // No question is needed when nobody else has touched the files.
  if (paths.length === 0) return undefined
  return {
    title: translate('有文件在 Tavrin 改过之后又被改过'),
    message: translate(
      '{0} 后来又被改过（可能是你或别的程序）。还原会盖掉这些改动（还原后可以撤销）。',
      paths.map(baseName).join(translate('、')),
    ),
  }
}
