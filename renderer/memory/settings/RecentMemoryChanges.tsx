/*
 * Lists the changes made to memory and lets the user undo them or open the chat they came from.
 * The rows show what the parent hands down and keep no state of their own. An undo runs in the
 * main process and then marks the card of that change, while the list itself is renewed by the
 * refresh in `changeMemory`.
 */
import { useState } from 'react'
import { lookUp } from '../../../shared/basics/look-up'
import type { MemoryChange } from '../../../shared/memory'
import { translate } from '../../../shared/texts/translate'
import { relativeTime } from '../../content/texts/time-labels'
import { Button } from '../../kit/Button'
import { ItemBar, ItemCard } from '../../kit/forms/ItemCard'
import { SettingsSection } from '../../kit/forms/SettingRow'
import { ChatIcon, EditIcon, type Icon, LearningIcon, SummaryIcon, UndoIcon } from '../../kit/icons'
import { closeSettings, markCardOfMemoryChange, openConversation } from '../../state'
import { undoMemoryChange } from '../change-memory'
import { cleanMemoryLine, memoryChangeText } from '../labels'

const shownAtFirst = 6

export function RecentMemoryChanges({ changes }: { changes: MemoryChange[] }) {
  const [all, setAll] = useState(false)
  // Takes the changes in the order given. Of 9 changes 6 are shown with a button for all 9, while
  // 6 or fewer need no button.
  return (
    <SettingsSection title={translate('最近的变化')} desc={translate('记忆的每一次修改都会记在这里，可以撤销。')}>
      {(all ? changes : changes.slice(0, shownAtFirst)).map(change => (
        <MemoryChangeRow key={change.id} change={change} />
      ))}
      {changes.length > shownAtFirst && (
        <ItemBar>
          <Button size="sm" onClick={() => setAll(!all)}>
            {all ? translate('收起') : translate('显示全部 {0} 条', changes.length)}
          </Button>
        </ItemBar>
      )}
    </SettingsSection>
  )
}

/**
 * Keys for `translate`, which runs at drawing time. The type demands a label for each possible
 * `by`.
 */
const memorySourceLabels: Record<MemoryChange['by'], string> = { user: '你', model: '对话中的模型', auto: '自动学习' }

/** The icon of a change, by its kind or else by who made it. */
const icons: Record<string, Icon> = { undo: UndoIcon, tidy: SummaryIcon, auto: LearningIcon, model: ChatIcon }

function MemoryChangeRow({ change }: { change: MemoryChange }) {
  const { id, t, op, by, undone, convId, convTitle } = change
  // The kind of change outranks its maker: a 'tidy' by 'auto' gets the summary icon, an 'add' by
  // 'auto' the learning icon. An 'add' by 'user' has no entry under either name and falls to the
  // edit icon.
  const KindIcon = lookUp(icons, op) ?? lookUp(icons, by) ?? EditIcon
  const openChat = () => {
    closeSettings()
    if (convId) void openConversation(convId)
  }
  const undo = async () => {
    // `undoMemoryChange` does not reject but answers false, after telling the failure. The card is
    // then left unmarked.
    if (await undoMemoryChange(id)) await markCardOfMemoryChange(change)
  }
  // Neither a change already undone nor an undo itself offers the button. A tidying shows no
  // sample line, and its origin is a fixed text instead of its maker.
  return (
    <ItemCard
      className="memory-change"
      icon={<KindIcon />}
      name={memoryChangeText(change)}
      marks={undone && <span className="tag">{translate('已撤销')}</span>}
      description={
        <>
          {op !== 'tidy' && <span className="memory-sample ell">{sampleOf(change)}</span>}
          <span className="memory-origin">
            {op === 'tidy' ? translate('自动合并精简') : translate(lookUp(memorySourceLabels, by) ?? '')}
            {convId && convTitle && (
              <>
                {' · '}
                <button type="button" className="link-button ell" onClick={openChat}>
                  {translate('「{0}」', convTitle)}
                </button>
              </>
            )}
            {` · ${relativeTime(t)}`}
          </span>
        </>
      }
      controls={
        !undone &&
        op !== 'undo' && (
          <Button size="sm" variant="ghost" onClick={undo}>
            {translate('撤销')}
          </Button>
        )
      }
    />
  )
}

/**
 * Only the first line of each side is looked at, and an added one wins: a replacement of '- a' by
 * '- b' shows '+ b'. With nothing on either side the sample is empty.
 */
function sampleOf({ added: [added], removed: [removed] }: MemoryChange): string {
  if (added) return `+ ${cleanMemoryLine(added)}`
  return removed ? `− ${cleanMemoryLine(removed)}` : ''
}
