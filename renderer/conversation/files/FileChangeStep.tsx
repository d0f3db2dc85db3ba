/*
 * Shows a call that writes or edits a file as a step, from the first arguments to the finished
 * change. Path, diff and created state come from the result if it is there; before that, the
 * arguments and the request for approval fill in. From these the step picks its words and icon,
 * what it opens and whether it opens by itself. Preview, source and undo buttons appear only with
 * a finished result.
 */
import { memo, type ReactNode, useState } from 'react'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { isReadAsPage } from '../../../shared/formats/file-kinds'
import { translate } from '../../../shared/texts/translate'
import { extentText, type FileChangeMeta } from '../../../shared/workspace'
import { showInFolder } from '../../content/media/open-file'
import { DiffLines } from '../../content/steps/DiffLines'
import { PathText } from '../../content/steps/PathText'
import { stepFailure } from '../../content/steps/step-failure'
import { stepVerb } from '../../content/steps/step-verb'
import { ToolStatusTag } from '../../content/steps/ToolStatusTag'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgsLoose, textArg } from '../../content/steps/tool-args'
import { UndoButton } from '../../content/steps/UndoButton'
import { Button } from '../../kit/Button'
import { EditIcon, NewFileIcon } from '../../kit/icons'
import { undoCall } from '../../state'
import { changeWords } from './file-tools'
import { previewPath } from './preview-path'

/** A call that wrote or edited a file, with what it changed. */
export const FileChangeStep = memo(function FileChangeStep({ part }: { part: ToolPart }) {
  const { status } = part
  const meta = toolMeta<FileChangeMeta>(part, 'fs')
  // Lets the user see the diff before agreeing to it, when there is no result yet.
  const asked = part.approval?.risk === 'write' ? part.approval : undefined
  const diff = meta?.diff ?? asked?.diff ?? []
  const path = meta?.path || textArg(parseToolArgsLoose(part.args), 'path')
  // An edit never counts as creating a file, whatever the result says.
  const created = part.name === 'write_file' && (meta?.created ?? asked?.created)
  const running = status === 'running'
  const words = changeWords[part.name === 'edit_file' ? 'edit' : created ? 'create' : 'replace']
  // Small changes show themselves once they are made; in a chat that is opened later only the smallest do.
  const [mostShown] = useState(status === 'done' ? 18 : 40)
  // For such a file the diff stays behind the source button, and the step opens by itself however
  // long the diff is.
  const isPage = status === 'done' && isReadAsPage(path, part.name === 'edit_file' ? 'edit' : 'write')
  const [showsSource, setShowsSource] = useState(false)

  let detail: ReactNode = null
  // A failed call shows its reason and no diff, even if the approval still holds one. A running
  // call opens nothing; a call that waits shows its diff without the buttons.
  if (status === 'error') detail = stepFailure(part)
  else if (!running && (diff.length > 0 || (status === 'done' && meta))) {
    detail = (
      <>
        {diff.length > 0 && (!isPage || showsSource) && <DiffLines lines={diff} />}
        {status === 'done' && meta && (
          <ChangeActions part={part} meta={meta} path={path}>
            {isPage && diff.length > 0 && (
              <Button
                variant="ghost"
                size="sm"
                aria-expanded={showsSource}
                onClick={() => setShowsSource(!showsSource)}
              >
                {translate('源码')}
              </Button>
            )}
          </ChangeActions>
        )}
      </>
    )
  }
  // With a limit of 18 for a call that was done when first shown, a diff of 30 lines stays closed;
  // one whose end was watched has 40 and opens.
  return (
    <ToolStep
      part={part}
      className={meta?.undone ? 'undone' : undefined}
      icon={created ? <NewFileIcon /> : <EditIcon />}
      verb={stepVerb(part, words)}
      detail={path && <PathText path={path} />}
      tip={path}
      status={running && !meta && part.args.length > 160 ? <WrittenSoFar part={part} /> : undefined}
      result={meta && <Extent meta={meta} />}
      reveal={status === 'done' && (isPage || diff.length <= mostShown)}
    >
      {detail}
    </ToolStep>
  )
})

/** A long file takes a while to write: the count shows that it goes on. */
function WrittenSoFar({ part }: { part: ToolPart }) {
  // Counts the raw arguments, so the path and the JSON signs are included. 9999 is shown in full,
  // and 12345 becomes 12.3k.
  const { length } = part.args
  return (
    <>
      {translate('{0} 字', length < 10_000 ? length : `${(length / 1000).toFixed(1)}k`)}
      <ToolStatusTag part={part} />
    </>
  )
}

function Extent({ meta }: { meta: FileChangeMeta }) {
  const { added = 0, removed = 0, size } = meta
  // A known size takes the place of the line counts, even when it is 0; hence the test for
  // undefined.
  if (size !== undefined) return extentText(meta)
  if (added + removed === 0) return null
  return (
    <>
      <span className="add">+{added}</span>
      <span className="del">−{removed}</span>
    </>
  )
}

interface ChangeActionsProps {
  part: ToolPart
  meta: FileChangeMeta
  path: string
  children: ReactNode
}

/**
 * Once the change is undone, preview and undo go away, while the folder button and the source
 * toggle stay. Undo is offered only if there is a backup or the call created the file.
 */
function ChangeActions({ part, meta, path, children }: ChangeActionsProps) {
  return (
    <div className="step-acts">
      {!meta.undone && (
        <Button variant="ghost" size="sm" onClick={previewPath(path)}>
          {translate('预览')}
        </Button>
      )}
      {children}
      <Button variant="ghost" size="sm" onClick={() => showInFolder(path)}>
        {translate('在文件夹中显示')}
      </Button>
      {!meta.undone && (meta.backup || meta.created) && <UndoButton undo={convId => undoCall(convId, part)} />}
    </div>
  )
}
