import { useState } from 'react'
import type { ToolPart } from '../../../shared/conversation'
import { translate } from '../../../shared/texts/translate'
import type { FileChangeMeta } from '../../../shared/workspace'
import { Button } from '../../kit/Button'
import { UndoIcon } from '../../kit/icons'
import { cleanIpcError, getStoreState, ipcClient, markFileChangeUndone, showToast } from '../../state'

/** Takes back what a call did to the user's files. */
export function UndoChangeButton({ part, meta }: { part: ToolPart; meta: FileChangeMeta }) {
  const [busy, setBusy] = useState(false)
  const undo = async () => {
    const { currentId } = getStoreState() // the user may open another chat meanwhile
    setBusy(true)
    try {
      showToast(await ipcClient.undoChange(meta), 'success')
      if (currentId !== null) markFileChangeUndone(currentId, part.id)
    } catch (error) {
      showToast(cleanIpcError(error), 'error')
    } finally {
      setBusy(false)
    }
  }
  return (
    <Button variant="ghost" size="sm" className="step-undo" loading={busy} onClick={undo}>
      {!busy && <UndoIcon />}
      {translate('撤销')}
    </Button>
  )
}
