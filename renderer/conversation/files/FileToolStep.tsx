/*
 * Shows a call that read, listed, searched, moved or deleted files as one line, with a count where
 * the tool has one. The tool's name picks the icon and words, and the result's paths go before
 * those in the arguments. A finished read can open a preview on click, while a move, a delete or a
 * new folder may open a part that offers to undo it.
 */
import { memo, type ReactNode } from 'react'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { FileChangeMeta } from '../../../shared/workspace'
import { PathText } from '../../content/steps/PathText'
import { baseName, useWorkspaceFolders } from '../../content/steps/paths'
import { stepFailure } from '../../content/steps/step-failure'
import { stepVerb } from '../../content/steps/step-verb'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgsLoose, textArg } from '../../content/steps/tool-args'
import { UndoButton } from '../../content/steps/UndoButton'
import { undoCall } from '../../state'
import { fileToolWords } from './file-tools'
import { previewPath } from './preview-path'

/** A call that looked at files, or moved or deleted them. */
export const FileToolStep = memo(function FileToolStep({ part }: { part: ToolPart }) {
  const { name, status } = part
  const folders = useWorkspaceFolders()
  const meta = toolMeta<FileChangeMeta>(part, 'fs')
  const args = parseToolArgsLoose(part.args)
  // A call that moves a file may name its source "from" instead of "path", so this is the last
  // place to look.
  const path = meta?.path || textArg(args, 'path') || textArg(args, 'from')
  // Empty for any other tool, which also keeps the arrow out of the line.
  const to = name === 'move_file' ? meta?.to || textArg(args, 'to') : ''
  const words = fileToolWords(name)
  const { icon: Icon, count } = words
  const isInFolder = path !== '' && !meta?.sent && !meta?.inner
  const canPreview = name === 'read_file' && status === 'done' && isInFolder

  let detail: ReactNode = <Places path={path} to={to} />
  const query = textArg(args, 'query')
  // A search shows its words instead of a path, and nothing if they are empty. A listing without a
  // path shows the name of the first workspace folder.
  if (name === 'search_files' || name === 'look_back') detail = query && translate('「{0}」', query)
  else if (!path) detail = name === 'list_directory' && baseName(folders[0] ?? '')
  return (
    <ToolStep
      part={part}
      icon={<Icon />}
      verb={stepVerb(part, words)}
      detail={detail}
      tip={canPreview ? translate('{0} · 点击预览', path) : path}
      result={count && meta?.count !== undefined && translate(count, meta.count)}
      onClick={canPreview ? previewPath(path) : undefined}
      reveal={status === 'done' && (name === 'move_file' || name === 'delete_file')}
    >
      {outcome(part, meta)}
    </ToolStep>
  )
})

/** Where something is and, when it was moved, where it went. A name that stays is said once. */
function Places({ path, to }: { path: string; to: string }) {
  // Moving docs/a.txt to old/a.txt shows "old/" as the target; a new name is shown with its whole
  // path. The last match is cut, since a folder further up may bear the same name.
  const name = baseName(to)
  return (
    <span className="places">
      <PathText path={path} />
      {to && '→'}
      {to && <PathText path={name === baseName(path) ? to.slice(0, to.lastIndexOf(name)) : to} />}
    </span>
  )
}

/** What the line opens: why the call failed, or what became of the files and how to take it back. */
function outcome(part: ToolPart, meta: FileChangeMeta | undefined): ReactNode {
  if (part.status === 'error') return stepFailure(part)
  if (part.status !== 'done' || !meta || meta.undone) return null
  const { op, to = '', backup, created } = meta
  // Each operation needs something to go back from: a move its target, a delete its backup, a new
  // folder that this call really made it.
  const canUndo = op === 'move' ? to !== '' : op === 'delete' ? Boolean(backup) : op === 'mkdir' && created
  // A delete goes on even without undo, because the user should still learn that the file is in
  // the recycle bin.
  if (op !== 'delete' && !canUndo) return null
  return (
    <div className="step-outcome">
      {op === 'delete' && (
        <p>
          {translate(
            backup ? '已移到回收站，Tavrin 也留了一份备份，可以撤销。' : '已移到回收站，需要时可以从回收站还原。',
          )}
        </p>
      )}
      {canUndo && <UndoButton undo={convId => undoCall(convId, part)} />}
    </div>
  )
}
