import type { ToolPart } from '../../../shared/chat/conversation'
import type { FileChangeMeta } from '../../../shared/workspace'
import { UndoButton } from '../../content/steps/UndoButton'
import { closePreviewOf, ipcClient, markFileChangeUndone, showToast } from '../../state'

/** Takes back what a call did to the user's files. */
export function UndoChangeButton({ part, meta }: { part: ToolPart; meta: FileChangeMeta }) {
  const undo = async () => {
    const done = await ipcClient.undoChange(meta)
    // It may name the place of a version that came later, which nobody reads in a moment.
    showToast(done, 'success', { life: Math.max(2600, 100 * done.length) })
    closePreviewOf(meta.op === 'move' ? (meta.to ?? '') : meta.created ? meta.path : '')
    return true
  }
  return <UndoButton undo={undo} onUndone={convId => markFileChangeUndone(convId, part)} />
}
