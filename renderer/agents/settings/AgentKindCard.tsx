/*
 * Draws one kind of sub-agent as a card that folds open to its editor, and carries out the
 * deletion of its file. Built-in kinds get a translated label and description and no way to open;
 * the others show what their file says, with any problem found in it. The parent owns the open
 * state, so saving or leaving the editor calls back to toggle the card. A save or a confirmed
 * deletion also calls onChanged, which lets the parent load its list again.
 */
import type { AgentKindEntry } from '../../../shared/agents'
import { lookUp } from '../../../shared/basics/look-up'
import { modelLabel } from '../../../shared/models/model-labels'
import { translate } from '../../../shared/texts/translate'
import { joinFacts } from '../../content/texts/join-facts'
import { ItemCard } from '../../kit/forms/ItemCard'
import { BotIcon, BranchIcon } from '../../kit/icons'
import { askConfirm, ipcClient, showFailure } from '../../state'
import { agentKindLabel, sourceBadge } from '../labels'
import { AgentKindEditor } from './AgentKindEditor'

interface AgentKindCardProps {
  kind: AgentKindEntry
  open?: boolean
  onToggle?(): void
  /** The kind's file was saved or deleted. */
  onChanged?(): void
}

/** A kind of sub-agent. One that has a file opens to its editor. */
export function AgentKindCard({ kind, open, onToggle, onChanged }: AgentKindCardProps) {
  const { name, source, file, error } = kind
  const builtin = source === 'builtin'
  const label = builtin ? agentKindLabel(name) : name
  // For a built-in kind the badge is its raw name, drawn only where it differs from the translated
  // label.
  const badge = builtin ? name : sourceBadge(source)
  // An unlisted built-in name looks up to an empty text, which falls through to the kind's own
  // description.
  const description = (builtin && translate(lookUp(agentKindDescriptions, name) ?? '')) || kind.description
  // Hands the answer on to the editor, which gives up its kept form on true. It is offered just
  // for the user's own kinds that have a file.
  const remove = async (file: string) => {
    const sure = await deleteKind(name, file)
    if (sure) onChanged?.()
    return sure
  }
  return (
    <ItemCard
      icon={builtin && name === 'fork' ? <BranchIcon /> : <BotIcon />}
      name={label}
      marks={
        <>
          {badge && badge !== label && <span className="tag">{badge}</span>}
          <small>{factsOf(kind)}</small>
        </>
      }
      description={description || translate('（没有说明）')}
      problem={error && translate(lookUp(problems, error) ?? error)}
      open={open}
      onToggle={builtin ? undefined : onToggle}
    >
      <AgentKindEditor
        key={JSON.stringify(kind)} // its file was changed: saving must not take that back
        kind={kind}
        onDone={saved => {
          // The editor is seen while the card is open, so this toggle closes it, both after a save
          // and after leaving.
          onToggle?.()
          if (saved) onChanged?.()
        }}
        onDelete={source === 'tavrin' && file ? () => remove(file) : undefined}
      />
    </ItemCard>
  )
}

/** The descriptions that these kinds carry are written for the model. */
const agentKindDescriptions: Record<string, string> = {
  'general-purpose':
    '复杂的多步骤任务：调研、读大量资料或文件、改文件、运行命令、做东西。子智能体能用的工具它都有，默认就是它。',
  Explore:
    '快速、只读：在打开的文件夹、文档和网上找文件、代码、段落和事实，报告确切的位置。不改任何东西。派它时可以说要多仔细。',
  Plan: '只读的调研，为了做计划：读相关的内容，交回做法、按顺序的步骤、要改的文件和风险。不改任何东西。',
  fork: '主智能体的一个分身：带着到目前为止的整个对话、同样的工具和模型，去做一件支线任务。和主对话共用缓存，开起来便宜。',
}

/**
 * Keyed by the error type, so a new error code fails the type check until it has a text here.
 */
const problems: Record<NonNullable<AgentKindEntry['error']>, string> = {
  'no description': '没有写什么时候用（description），用不了',
  'reserved name': '这个名字不能用',
  'no name': '没有名字（name），当作说明文件',
  'same name': '和上面的一个同名，这个不会用到',
}

function factsOf({ model, tools = [], readOnly, memory, isolation, background }: AgentKindEntry): string {
  return joinFacts(
    model && modelLabel(model),
    tools.length > 0 && translate('{0} 种工具', tools.length),
    readOnly && translate('只读'),
    memory && translate('有记忆'),
    isolation && 'worktree',
    background && translate('后台'),
  )
}

/** True when the list may have changed. */
async function deleteKind(name: string, file: string): Promise<boolean> {
  const sure = await askConfirm({
    title: translate('删除子智能体「{0}」？', name),
    message: translate('它的文件会移到回收站。'),
    okText: translate('删除'),
    danger: true,
  })
  // A refusal and a failed deletion both give false: the list isn't loaded again and the editor
  // keeps what was typed. The await inside the try is what brings a rejected call to showFailure.
  try {
    if (sure) await ipcClient.deleteAgent(file)
    return sure
  } catch (error) {
    showFailure(error)
    return false
  }
}
