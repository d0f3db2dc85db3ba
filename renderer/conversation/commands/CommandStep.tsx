/*
 * Shows a command, or something watched, as a step with its terminal, its outcome, the files it
 * changed and the buttons to act on it. CommandStep takes its values from the call's meta and
 * falls back on the arguments where the meta has none. Overwritten sorts the changes into groups
 * and offers to undo them, and CommandActions offers to send a running command to the background
 * or to stop it. Nothing is kept here: the buttons call functions of the state module with the id
 * of the chat.
 */
import { memo } from 'react'
import { ellipsize } from '../../../shared/basics/values'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { CommandMeta, RewindEntry } from '../../../shared/workspace'
import { fileNames } from '../../content/steps/paths'
import { Terminal } from '../../content/steps/Terminal'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgsLoose, textArg } from '../../content/steps/tool-args'
import { UndoButton } from '../../content/steps/UndoButton'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { CommandIcon, WatchIcon } from '../../kit/icons'
import { backgroundAgents, stopAgent, undoCall, useStore, wasStopped } from '../../state'
import { type CommandOutcome, commandOutcome, commandVerb } from './command-texts'
import './CommandStep.css'

/** A command, or something watched, with its terminal. */
export const CommandStep = memo(function CommandStep({ part }: { part: ToolPart }) {
  const { name, status } = part
  const meta = toolMeta<CommandMeta>(part, 'cmd')
  const args = parseToolArgsLoose(part.args)
  // A call without a command may name a socket instead, whose address then stands in its place.
  const command = meta?.command || textArg(args, 'command') || socketAddress(args)
  const description = meta?.description || textArg(args, 'description')
  const running = status === 'running'
  // The call can be over while its task still runs. This flag keeps the terminal live and the
  // actions in reach for that time.
  const inBackground = meta?.bg?.running === true
  // After the run an empty output in the meta still counts; the output of the call is used only
  // when the meta has none at all.
  const output = (running ? part.output : (meta?.output ?? part.output)) ?? ''
  // A stopped call can also have the status error; its error text is held back.
  const error = status === 'error' && !wasStopped(part) ? part.meta?.error : undefined
  const outcome = status === 'done' || status === 'error' ? commandOutcome(part, meta) : null
  return (
    <ToolStep
      part={part}
      className={classNames(outcome?.kind === 'fail' && 'failed', inBackground && 'background')}
      icon={name === 'monitor' ? <WatchIcon /> : <CommandIcon />}
      verb={commandVerb(part, meta)}
      detail={description || <code>{ellipsize(command, 300)}</code>}
      tip={description || command.length > 60 ? ellipsize(command, 300) : undefined}
      status={outcome ? <Outcome {...outcome} /> : undefined}
      below={!running && <Overwritten part={part} meta={meta} />}
      reveal={running}
    >
      {(running || inBackground || output || error) && (
        <>
          {error && <p className="tool-text">{error}</p>}
          {(running || inBackground || output) && (
            <Terminal
              command={command}
              cwd={meta?.cwd || textArg(args, 'cwd')}
              output={output}
              running={running || inBackground}
            />
          )}
          <CommandActions part={part} meta={meta} />
        </>
      )}
    </ToolStep>
  )
})

/**
 * Lists what the command did to files, each group in a line of its own with the full paths as a
 * tip. Undo applies to the call as a whole, not to single files.
 */
function Overwritten({ part, meta }: { part: ToolPart; meta: CommandMeta | undefined }) {
  const { undone, exitCode } = meta ?? {}
  // When only unlisted changes are left, nothing is drawn, not even the undo button.
  const changes = (meta?.changes ?? []).filter(({ unlisted }) => !unlisted)
  if (changes.length === 0) return null
  // Exit code 0 counts as known, since only undefined is tested for.
  const isKnown = exitCode !== undefined // else it still runs, or was cut short
  const created = changes.filter(change => change.created)
  const moved = changes.filter(({ to }) => to)
  // A missing after means deletion only once the command has ended. A change with just a path is
  // listed as deleted with exit code 0, but without an exit code it falls to changed, with the
  // wording 也许.
  const deleted = changes.filter(({ to, after }) => isKnown && !to && !after)
  // Takes what no other group holds. The comparison is by object identity, which works because
  // filter passes on the same objects.
  const changed = changes.filter(change => ![created, moved, deleted].some(others => others.includes(change)))
  return (
    <div className="step-outcome">
      {changed.length > 0 && (
        <p data-tip={pathsOf(changed)}>{translate(isKnown ? '改动了 {0}。' : '也许改动了 {0}。', namesOf(changed))}</p>
      )}
      {created.length > 0 && <p data-tip={pathsOf(created)}>{translate('新建了 {0}。', namesOf(created))}</p>}
      {moved.length > 0 && <p data-tip={pathsOf(moved)}>{translate('移动了 {0}。', namesOf(moved))}</p>}
      {deleted.length > 0 && <p data-tip={pathsOf(deleted)}>{translate('删除了 {0}。', namesOf(deleted))}</p>}
      {undone ? (
        <span className="tag step-undo">{translate('文件已恢复')}</span>
      ) : (
        <UndoButton undo={convId => undoCall(convId, part)} />
      )}
    </div>
  )
}

/**
 * One line for each change; a moved file reads "a.txt → b.txt".
 */
const pathsOf = (changes: RewindEntry[]) => changes.map(({ path, to }) => (to ? `${path} → ${to}` : path)).join('\n')

/**
 * Uses only the path, so a moved file is named by where it was, and its tip tells where it went.
 */
const namesOf = (changes: RewindEntry[]) => fileNames(changes.map(({ path }) => path))

function socketAddress({ ws }: Record<string, unknown>): string {
  // typeof null is also 'object', so null is ruled out first. A ws of another type gives an empty
  // string, not an error.
  return ws !== null && typeof ws === 'object' ? textArg({ ...ws }, 'url') : ''
}

function Outcome({ text, kind }: CommandOutcome) {
  return <span className={lookOf[kind]}>{text}</span>
}

/**
 * The Record type makes the compiler ask for an entry here whenever a kind is added to
 * CommandOutcome.
 */
const lookOf: Record<CommandOutcome['kind'], string | undefined> = {
  text: undefined,
  tag: 'tag',
  live: 'tag wait',
  fail: 'fail',
}

/** While a command runs the user can let the model go on without it, or stop it. */
function CommandActions({ part, meta }: { part: ToolPart; meta: CommandMeta | undefined }) {
  // Both actions need a chat to act on, so without an open one there are no buttons.
  const convId = useStore(({ currentId }) => currentId)
  const task = meta?.bg
  // Holds only while the call waits and has no task yet. The button for the background and the one
  // to stop therefore never appear together: once there is a task, its id and the stop button take
  // over until it ends.
  const waitedFor = part.name === 'run_command' && part.status === 'running' && !task
  if (convId === null || !(waitedFor || task?.running)) return null
  return (
    <div className="step-acts">
      {waitedFor && (
        <Button
          variant="ghost"
          size="sm"
          data-tip={translate('模型不用等它，接着往下做；它结束时会告诉模型')}
          onClick={() => backgroundAgents(convId, part.id)}
        >
          {translate('放到后台')}
        </Button>
      )}
      {task && <code className="command-id">{task.id}</code>}
      {task?.running && (
        <Button variant="ghost" size="sm" onClick={() => stopAgent(convId, task.id)}>
          {translate('停止')}
        </Button>
      )}
    </div>
  )
}
