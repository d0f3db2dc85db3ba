import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { CommandMeta, FileChangeMeta } from '../../../shared/workspace'
import { fileNames } from '../../content/steps/paths'
import { UndoButton } from '../../content/steps/UndoButton'
import { askConfirm, closePreviewOf, ipcClient, keepUndone, markFileChangeUndone, showToast } from '../../state'

const wholeFiles = (paths: string[]) => ({
  title: translate('之后的改动也一起撤掉？'),
  message: translate('{0} 里也许有你之后改的内容。这一处不能单独撤销，整个文件会回到它之前的样子。', fileNames(paths)),
  okText: translate('全部撤掉'),
})

/** In a shorter time nobody works on a file that a command is changing. */
const momentMs = 3000

/** Takes back what a call did to the user's files, the last change first. */
export function UndoChangeButton({ part, changes }: { part: ToolPart; changes: FileChangeMeta[] }) {
  const undo = async (convId: string) => {
    const told = new Set<string>()
    const [only, ...others] = changes
    // A command that changed several has no card for each.
    const versionOf = (path = '') => (others.length === 0 && path ? ipcClient.fileVersion(path) : null)
    const replaced = await versionOf(only?.path)
    const left: FileChangeMeta[] = []
    const command = toolMeta<CommandMeta>(part, 'cmd')
    const isCommand = command !== undefined
    const { endedAt = Number.POSITIVE_INFINITY } = command?.bg ?? part
    const isLong = isCommand && endedAt - (only?.at ?? 0) > momentMs // what the user saved meanwhile counts as its work
    const changedSince: string[] = [] // the user may have worked on these
    for (const change of changes) {
      const now = change.backup || (isCommand && change.created) ? await ipcClient.fileVersion(change.path) : null
      const hasLater = now !== null && now !== change.after
      const alone = hasLater ? await ipcClient.undoChange(change, true) : ''
      if (alone) told.add(alone)
      else left.push(change)
      if (now !== null && (hasLater || isLong) && !alone) changedSince.push(change.path)
    }
    if (changedSince.length > 0 && !(await askConfirm(wholeFiles(changedSince)))) return
    for (const change of left.toReversed()) {
      told.add(await ipcClient.undoChange(change))
      closePreviewOf(change.op === 'move' ? (change.to ?? '') : change.created ? change.path : '')
    }
    if (isCommand) {
      told.delete(translate('已恢复成修改前的内容')) // it would seem to speak of all that the command did
      told.add(translate('只恢复了文件，命令做的其他事没有撤销'))
    }
    const isAsBefore = (await versionOf(only?.path)) === (await versionOf(only?.backup))
    if (isAsBefore) await keepUndone(convId, changes)
    const lostMore = isAsBefore && only?.after !== undefined && replaced !== only.after
    // It may name the place of a version that came later, which nobody reads in a moment.
    const text = [...told].join('\n')
    showToast(text, lostMore ? 'info' : 'success', { life: Math.max(2600, 100 * text.length) })
    markFileChangeUndone(convId, part, { replaced, isAsBefore })
  }
  return <UndoButton undo={undo} />
}
