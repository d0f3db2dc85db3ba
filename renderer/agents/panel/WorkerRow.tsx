/*
 * Shows one background worker with the buttons that fit its state, and under a live teammate a box
 * for writing to it. Status, task and team membership decide which buttons appear. Whether the box
 * is open is held by the parent and changed through onWrite, while the focus is moved here: into
 * the field on opening, back to the button on closing.
 */
import { useEffect, useRef } from 'react'
import { isAtWork } from '../../../shared/agents'
import { translate } from '../../../shared/texts/translate'
import { IconButton } from '../../kit/IconButton'
import { BackgroundIcon, ChatIcon, PauseIcon, StopIcon } from '../../kit/icons'
import { Collapse } from '../../kit/motion/Collapse'
import { useLinger } from '../../kit/motion/use-linger'
import { byOnePress } from '../../kit/one-press'
import { backgroundAgents, focusAgent, interruptAgent, stopAgent, workerWaits } from '../../state'
import { timeTaken } from '../labels'
import { type MarkState, StateMark } from '../StateMark'
import { TeammateMessageBox } from '../TeammateMessageBox'
import { PanelRow } from './PanelRow'
import { isLiveTeammate, isTeammate, type Worker } from './panel-items'
import { agentStatusText, workerKindText, workerName } from './worker-texts'

interface WorkerRowProps {
  convId: string
  worker: Worker
  depth: number
  /** The box for a message to it is open. */
  writing: boolean
  onWrite(open: boolean): void
}

/**
 * A waiting worker keeps the running mark; that it needs the user is shown by the row's asking
 * state instead.
 */
const marks: Record<Worker['status'], MarkState> = {
  queued: 'pending',
  running: 'running',
  waiting: 'running',
  idle: 'idle',
  done: 'done',
  failed: 'failed',
  stopped: 'stopped',
}

/** An agent, command or monitor, and what the user can do to it. */
export function WorkerRow({ convId, worker, depth, writing, onWrite }: WorkerRowProps) {
  const { id, status, task, background } = worker
  // For an active worker only startedAt goes to timeTaken, so the time runs on even if an endedAt
  // is present: started at 10 000 ms and read at 25 000 ms, it gives 15 seconds. An ended worker
  // passes both, and an idle one shows no time.
  const active = isAtWork(worker)
  // A live teammate has three places for buttons: message, interrupt and stop. Other workers have
  // two, the first for moving to the background. The team check comes first, so a teammate is not
  // offered that move. Places without a button hold an empty element to keep the columns aligned.
  const onTeam = isLiveTeammate(worker)
  const writeButton = useRef<HTMLButtonElement>(null)
  // The focused field goes away with the box, so the focus returns to the button that opened it
  // and keyboard users keep their place.
  const closeBox = () => {
    onWrite(false)
    writeButton.current?.focus()
  }
  return (
    <>
      <PanelRow
        mark={<StateMark state={marks[status]} />}
        label={workerName(worker)}
        kind={workerKindText(worker)}
        now={agentStatusText(worker)}
        time={status === 'idle' ? '' : timeTaken(active ? { startedAt: worker.startedAt } : worker)}
        tokens={worker.tokens}
        depth={depth}
        asking={workerWaits(worker)}
        show={{ tip: translate(task ? '看它的输出' : '看它的全过程'), onClick: () => void focusAgent(worker) }}
      >
        {onTeam ? (
          <IconButton
            ref={writeButton}
            size="sm"
            tip={translate('给它发消息')}
            active={writing}
            onClick={() => onWrite(!writing)}
          >
            <ChatIcon />
          </IconButton>
        ) : active && !background ? (
          <IconButton size="sm" tip={translate('放到后台：模型不用等它')} onClick={() => backgroundAgents(convId, id)}>
            <BackgroundIcon />
          </IconButton>
        ) : (
          <i />
        )}
        {onTeam &&
          (active ? (
            <IconButton
              size="sm"
              tip={translate('打断这一轮（它留在团队里）')}
              onClick={byOnePress(() => interruptAgent(convId, id))} // in its next one it reads the user's message
            >
              <PauseIcon />
            </IconButton>
          ) : (
            <i />
          ))}
        {active || onTeam ? (
          <IconButton size="sm" tip={stopTip(worker)} onClick={() => stopAgent(convId, id)}>
            <StopIcon weight="fill" className="stop-sign" />
          </IconButton>
        ) : (
          <i />
        )}
      </PanelRow>
      {onTeam && <RowMessageBox open={writing} convId={convId} id={id} name={workerName(worker)} onClose={closeBox} />}
    </>
  )
}

/**
 * The task is checked before the team, so commands and monitors get the plain word for stopping.
 */
function stopTip(worker: Worker): string {
  return translate(worker.task ? '停止' : isTeammate(worker) ? '让它离开团队' : '停下这个子智能体')
}

interface RowMessageBoxProps {
  open: boolean
  convId: string
  id: string
  name: string
  onClose(): void
}

function RowMessageBox({ open, ...box }: RowMessageBoxProps) {
  const field = useRef<HTMLInputElement>(null)
  // Keeps the box mounted for a while after open turns false, so that it does not go blank during
  // the fold.
  const drawn = useLinger(open, 420)
  // Depends on open alone: later renders, such as those of the running clock, do not pull the
  // focus back into the field.
  useEffect(() => {
    if (open) field.current?.focus()
  }, [open])
  return <Collapse open={open}>{drawn && <TeammateMessageBox field={field} {...box} />}</Collapse>
}
