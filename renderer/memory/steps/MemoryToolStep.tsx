/*
 * Draws one memory tool call as a step in the chat: a verb, the file concerned, a short outcome
 * and, once the call is done, the removed and added lines as a diff. Nearly all of it is derived
 * from the call's metadata, with the call's arguments as a second source for the path. An undo
 * goes through undoMemoryChange first and is marked in the app's state only when that succeeds.
 */
import { memo, type ReactNode } from 'react'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { MemoryToolMeta } from '../../../shared/tools/tool-cards'
import type { DiffRow } from '../../../shared/workspace'
import { DiffLines } from '../../content/steps/DiffLines'
import { stepFailure } from '../../content/steps/step-failure'
import { stepVerb } from '../../content/steps/step-verb'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgsLoose, textArg } from '../../content/steps/tool-args'
import { UndoButton } from '../../content/steps/UndoButton'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { MemoryIcon } from '../../kit/icons'
import { markMemoryChangeUndone, openSettings, showToast } from '../../state'
import { undoMemoryChange } from '../change-memory'
import { cleanMemoryLine, memoryFileLabel } from '../labels'
import './steps.css'

/** A change of no more lines shows itself. */
const smallChange = 6

/** The model reads or changes what is remembered of the user. */
export const MemoryToolStep = memo(function MemoryToolStep({ part }: { part: ToolPart }) {
  // A call may have no metadata yet. The empty default lets everything below read its fields
  // without a null test.
  const meta = toolMeta<MemoryToolMeta>(part, 'memory') ?? { kind: 'memory', op: '' }
  const path = meta.path || textArg(parseToolArgsLoose(part.args), 'path')
  // Removed lines come before added ones, as in a usual diff. Any status but done gives no rows,
  // so a failed call shows its failure and is never revealed as a small change.
  const rows = part.status === 'done' ? [...rowsOf('-', meta.removed), ...rowsOf('+', meta.added)] : []
  let detail: ReactNode = null
  if (part.status === 'error') detail = stepFailure(part)
  else if (rows.length > 0) detail = <DiffLines lines={rows} max={60} />
  return (
    <ToolStep
      part={part}
      className={classNames('memory-step', meta.undone && 'undone')}
      icon={<MemoryIcon />}
      verb={verbOf(part, meta, path)}
      detail={path && memoryFileLabel(path)}
      result={<Outcome isEdit={part.name === 'memory_edit'} meta={meta} />}
      reveal={rows.length > 0 && rows.length <= smallChange}
    >
      {detail && (
        <>
          {detail}
          <div className="step-acts">
            <Button variant="ghost" size="sm" onClick={() => openSettings('memory')}>
              {translate('查看全部记忆')}
            </Button>
            {meta.changeId && !meta.undone && <UndoMemoryButton changeId={meta.changeId} />}
          </div>
        </>
      )}
    </ToolStep>
  )
})

const rowsOf = (t: DiffRow['t'], lines: string[] = []): DiffRow[] =>
  lines.map(line => ({ t, s: cleanMemoryLine(line) }))

const editWords = {
  update: { doing: '正在更新记忆', done: '更新记忆', wanted: '更新记忆@@wanted' },
  forget: { doing: '正在更新记忆', done: '从记忆中删除', wanted: '从记忆中删除@@wanted' },
}

function verbOf(part: ToolPart, { op, added = [], removed = [] }: MemoryToolMeta, path: string): string {
  if (part.name === 'memory_view') {
    return stepVerb(part, { doing: '正在查看记忆', done: op === 'list' || !path ? '查看记忆目录' : '查看记忆' })
  }
  // An edit that only takes lines away counts as forgetting, whatever its op: 2 removed and 0
  // added is forget, 1 removed and 1 added is update. With neither, it is an update unless op is
  // delete.
  const forgets = op === 'delete' || (removed.length > 0 && added.length === 0)
  return stepVerb(part, forgets ? editWords.forget : editWords.update)
}

function Outcome({ isEdit, meta: { files, added = [], removed = [] } }: { isEdit: boolean; meta: MemoryToolMeta }) {
  // The test is against undefined, so that a count of 0 is still shown.
  if (!isEdit) return files !== undefined && translate('{0} 个文件', files)
  // An edit that finished without changing a line has nothing to count, so it gets a tag in place
  // of +0 and −0.
  if (added.length + removed.length === 0) return <span className="tag">{translate('已经记得')}</span>
  return (
    <>
      {added.length > 0 && <span className="add">+{added.length}</span>}
      {removed.length > 0 && <span className="del">−{removed.length}</span>}
    </>
  )
}

function UndoMemoryButton({ changeId }: { changeId: string }) {
  const undo = async (convId: string) => {
    // A falsy result ends it here: no toast, and the change isn't marked, so the step doesn't
    // claim an undo that didn't happen.
    if (!(await undoMemoryChange(changeId))) return
    showToast(translate('已撤销这次记忆修改'), 'success')
    markMemoryChangeUndone(convId, changeId)
  }
  return <UndoButton undo={undo} />
}
