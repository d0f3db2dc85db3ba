import type { ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { FileChangeMeta } from '../../../shared/workspace'
import { UndoButton } from '../../content/steps/UndoButton'
import { closePreviewOf, ipcClient, markFileChangeUndone, showToast } from '../../state'

/** Takes back what a call did to the user's files, the last change first. */
export function UndoChangeButton({ part, changes }: { part: ToolPart; changes: FileChangeMeta[] }) {
  const undo = async (convId: string) => {
    const told = new Set<string>()
    const [first, ...others] = changes
    // What the user may have made of the file since. A command that changed several has no card for each.
    const replaced = first && others.length === 0 ? await ipcClient.fileVersion(first.path) : null
    for (const change of changes.toReversed()) {
      told.add(await ipcClient.undoChange(change))
      closePreviewOf(change.op === 'move' ? (change.to ?? '') : change.created ? change.path : '')
    }
    if (part.meta?.kind === 'cmd') told.add(translate('命令新建的文件（如果有）还在'))
    // It may name the place of a version that came later, which nobody reads in a moment.
    const text = [...told].join('\n')
    showToast(text, 'success', { life: Math.max(2600, 100 * text.length) })
    markFileChangeUndone(convId, part, replaced)
  }
  return <UndoButton undo={undo} />
}
