import type { ToolPart } from '../../../shared/conversation'
import type { FileChangeMeta } from '../../../shared/workspace'
import { UndoButton } from '../../content/steps/UndoButton'
import { closePreviewOf, ipcClient, markFileChangeUndone, showToast } from '../../state'

/** Takes back what a call did to the user's files. */
export function UndoChangeButton({ part, meta }: { part: ToolPart; meta: FileChangeMeta }) {
  const undo = async () => {
    showToast(await ipcClient.undoChange(meta), 'success')
    closePreviewOf(meta.op === 'move' ? (meta.to ?? '') : meta.created ? meta.path : '')
    return true
  }
  return <UndoButton undo={undo} onUndone={convId => markFileChangeUndone(convId, part)} />
}
