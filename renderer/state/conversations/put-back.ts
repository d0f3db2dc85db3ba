import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { baseName, fileNames } from '../../../shared/texts/file-names'
import { translate } from '../../../shared/texts/translate'
import type { CommandMeta, PutBackOptions, PutBackResult, RewindEntry, UndonePath } from '../../../shared/workspace'
import { ipcClient } from '../ipc'
import { askConfirm, closePreviewOf } from '../panels'
import { getStoreState } from '../renderer-store'
import { showToast } from '../toasts'
import { changesOf, goneWith, heldByMoves } from './file-journal'
import { markFileChanges } from './tool-marks'

/** Takes changes of the user's files back. Null when somebody has worked on them since, and the user wants to keep that. */
export async function putBack(changes: RewindEntry[], options: PutBackOptions = {}): Promise<PutBackResult | null> {
  const { agreed = [] } = options
  const result = await ipcClient.putBack(changes, options)
  const { changedSince } = result
  if (changedSince.length === 0) return result
  return (await mayGo(changedSince)) ? putBack(changes, { ...options, agreed: [...agreed, ...changedSince] }) : null
}

/** Asks whether later work on files may go with what is taken back. */
export function mayGo(paths: string[]): Promise<boolean> {
  return askConfirm({
    title: translate('之后的改动也一起撤掉？'),
    message: translate('{0} 里也许有你之后改的内容，会一起撤掉。撤掉的内容留有备份。', fileNames(paths)),
    okText: translate('全部撤掉'),
  })
}

export function tellSkipped(skipped: PutBackResult['skipped']): void {
  if (skipped.length === 0) return
  const some = skipped.slice(0, 3).map(({ path, why }) => baseName(path) + translate('（{0}）', why))
  showToast(translate('{0} 处没有还原：{1}', skipped.length, some.join(translate('、'))), 'error', { life: 8000 })
}

/** Takes back what a call did to the user's files. What stays can be tried again. */
export async function undoCall(convId: string, call: ToolPart): Promise<void> {
  const changes = changesOf(call, getStoreState().cache[convId])
  const own = changes.filter(({ undoneAt, stays }) => !undoneAt && !stays)
  const [first] = own
  const command = toolMeta<CommandMeta>(call, 'cmd')
  const { endedAt = Number.MAX_SAFE_INTEGER } = command?.bg ?? call
  const held = heldByMoves(call, getStoreState().cache[convId])
  if (held.length > 0) return tellSkipped(held)
  const result = await putBack(changes, { alone: true, took: command && first ? endedAt - first.at : 0 })
  if (!result || !first) return
  const { done, skipped, opposite } = result
  tellSkipped(skipped)
  const told = new Set<string>()
  const whole = new Set<string>()
  let lostMore = false
  for (const one of done) {
    const { op, to = '', created } = own.find(({ path }) => path === one.path) ?? first
    closePreviewOf(op === 'move' ? to : created ? one.path : '')
    if (!one.alone && (op !== 'move' || one.copy)) whole.add(one.path)
    const hasLater = !created && !one.alone && one.later && one.replaced !== undefined
    const hadGone = !created && !one.copy && opposite.some(change => change.created)
    if (hasLater) lostMore = true
    if (hasLater) told.add(undoneText(one, 'later'))
    else if (!command) told.add(undoneText(one, hadGone ? 'delete' : created && op === 'write' ? 'created' : op))
  }
  if (command) told.add(translate('只恢复了文件，命令做的其他事没有撤销'))
  // It may name the place of a version that came later, which nobody reads in a moment.
  const text = [...told].join('\n')
  if (skipped.length === 0) showToast(text, lostMore ? 'info' : 'success', { life: Math.max(2600, 100 * text.length) })
  const left = new Set(skipped.map(({ path }) => path))
  const gone = goneWith(call, getStoreState().cache[convId], { whole, left })
  markFileChanges(convId, gone, true, done.length === 1 ? done[0]?.replaced : undefined)
}

function undoneText({ alone, copy = '', trashed }: UndonePath, what: keyof typeof undoneTexts): string {
  if (alone) return translate('已撤销这一处修改，文件的其他内容没有动')
  if (what === 'created' && copy && !trashed) return translate('已撤销。这个盘没有回收站，新建的文件留在 {0}', copy)
  return translate(undoneTexts[what], copy)
}

const undoneTexts = {
  later: '整个文件回到了修改前，之后的改动也撤掉了。有这些改动的那一版留在 {0}',
  created: '已撤销：新建的文件已移到回收站',
  write: '已恢复成修改前的内容',
  edit: '已恢复成修改前的内容',
  move: '已移回原位置',
  mkdir: '已删除新建的空文件夹',
  delete: '已从备份恢复',
}
