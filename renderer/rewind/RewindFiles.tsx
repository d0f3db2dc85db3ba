/*
 * Shows what restoring would do to each file changed since the selected message, with warnings
 * below about what can't be fully taken back. The changes come from the conversation's journal,
 * while the plan, which arrives later, tells which files would be skipped or were changed by
 * others. Until it arrives the list shows a spinner, and if it failed, its error.
 */
import { translate } from '../../shared/texts/translate'
import type { RewindEntry } from '../../shared/workspace'
import { baseName } from '../content/steps/paths'
import { classNames } from '../kit/class-names'
import { DeleteIcon, FileIcon, type Icon, UndoIcon, WarningIcon } from '../kit/icons'
import { type FileJournal, useStore } from '../state'
import type { RewindPlan } from './use-rewind-plan'

interface RewindFilesProps {
  convId: string
  since: FileJournal
  plan: RewindPlan | undefined
  /** What is about to be done would change them. */
  listed: boolean
}

/** What would happen to the files, and what can't be taken back. */
export function RewindFiles({ convId, since, plan, listed }: RewindFilesProps) {
  // Counts this conversation's background agents that haven't finished. A conversation without an
  // entry counts as zero.
  const running = useStore(
    ({ agentsLive }) => (agentsLive[convId] ?? []).filter(({ status }) => busy.has(status)).length,
  )
  // Stays zero while the plan is on its way or when it failed, so that warning appears only for
  // known cases.
  const lost = plan && 'skipped' in plan ? plan.skipped.length : 0
  // A count of zero leaves false in the list, and the filter removes it.
  const notes = [
    since.commands > 0 && translate('这之后运行过 {0} 条命令：命令改动的文件不一定都能还原', since.commands),
    running > 0 && translate('后台还有 {0} 个任务在进行：还原对话会停掉它们', running),
    lost > 0 && translate('{0} 个没法还原（见上面）', lost),
  ].filter(Boolean)
  return (
    <>
      {/* It keeps its room, or another action would come under the pointer that has just left one. */}
      <div className={classNames('rewind-after', !listed && 'unseen')}>
        {since.changes.length > 0 && <FileList changes={since.changes} plan={plan} />}
      </div>
      <div className="rewind-after rewind-warnings">
        {notes.map(note => (
          <p key={String(note)}>
            <WarningIcon />
            {note}
          </p>
        ))}
      </div>
    </>
  )
}

const busy = new Set<string>(['running', 'queued', 'waiting'])

function FileList({ changes, plan }: { changes: RewindEntry[]; plan: RewindPlan | undefined }) {
  if (!plan) {
    return (
      <p>
        <span className="spin" />
        {translate('正在看这些文件…')}
      </p>
    )
  }
  if ('error' in plan) {
    return (
      <p>
        <WarningIcon />
        {plan.error}
      </p>
    )
  }
  // The oldest change of a path decides: everything later goes with it.
  const oldest = new Map<string, RewindEntry>()
  // The first entry of a path wins, which relies on the journal running from old to new. A file
  // that was created and then edited is therefore shown as one to delete. Undone and unlisted
  // entries don't count.
  for (const change of changes)
    if (!change.undoneAt && !change.unlisted && !oldest.has(change.path)) oldest.set(change.path, change)
  const files = [...oldest.values()]
  // Draws at most 40 rows: 43 files give 40 and a line that says 3 more.
  return (
    <ul>
      {files.slice(0, 40).map(change => (
        <FileRow key={change.path} change={change} plan={plan} />
      ))}
      {files.length > 40 && <li>{translate('还有 {0} 个', files.length - 40)}</li>}
    </ul>
  )
}

/**
 * What restoring means for each kind of change. The texts go through translate only when a row is
 * drawn.
 */
const fates: Record<RewindEntry['op'] | 'create', { icon: Icon; text: string }> = {
  write: { icon: FileIcon, text: '改回修改前' },
  edit: { icon: FileIcon, text: '改回修改前' },
  create: { icon: DeleteIcon, text: '删掉新建的' },
  move: { icon: UndoIcon, text: '移回原位' },
  delete: { icon: FileIcon, text: '从备份恢复' },
  mkdir: { icon: DeleteIcon, text: '删掉新建的空文件夹' },
}

function FileRow({ change, plan }: { change: RewindEntry; plan: Exclude<RewindPlan, { error: string }> }) {
  const { path, op, created } = change
  // A change that brought the file into being is undone by deleting it, whatever its op. A new
  // folder keeps its own entry, whose text speaks of an empty folder.
  const { icon: FateIcon, text } = fates[created && op !== 'mkdir' ? 'create' : op]
  // The reason for skipping a file takes the place of its fate, as that won't happen.
  const problem = plan.skipped.find(one => one.path === path)?.why
  const changedSince = plan.changedSince.includes(path)
  return (
    <li className={classNames((problem || changedSince) && 'warn')} data-tip={path}>
      <FateIcon />
      <span className="ell">{baseName(path)}</span>
      <small className="ell">{problem ?? translate(text)}</small>
      {changedSince && (
        <em>
          <WarningIcon />
          {translate('之后又被改过')}
        </em>
      )}
    </li>
  )
}
