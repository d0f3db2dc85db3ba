/*
 * Shows the title as a button that opens the menu of the conversation, or as a text field while it
 * is being renamed. `renaming` decides between the two, and the menu sets it. What is shown comes
 * from the current conversation in the state, and the export reads that state anew when it is
 * clicked.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { translate } from '../../shared/texts/translate'
import { tellOfSaving } from '../content/media/save-file'
import { TitleField } from '../content/TitleField'
import { classNames } from '../kit/class-names'
import { DownIcon, SaveIcon } from '../kit/icons'
import { ConversationMenu } from '../sidebar'
import { conversationToMarkdown, currentConversation, getStoreState, ipcClient, useStore } from '../state'

/** The name of the open conversation, with all that can be done with it. */
export function ConversationTitle({ id }: { id: string }) {
  const title = useStore(state => currentConversation(state)?.title) ?? ''
  const pinned = useStore(state => currentConversation(state)?.pinned)
  const projectId = useStore(state => currentConversation(state)?.projectId)
  // The title at mounting, kept for comparison: only one that differs from it gets the class
  // `fresh`, so the first one does not play as a change.
  const [firstTitle] = useState(title)
  const [open, setOpen] = useState(false)
  const [renaming, setRenaming] = useState(false)
  // State and not a ref: the menu needs the element as its anchor, and a render has to follow once
  // the button is there, also after a rename has replaced it.
  const [button, setButton] = useState<HTMLButtonElement | null>(null)

  if (renaming) {
    return (
      <TitleField
        className="title-field"
        convId={id}
        title={title}
        onEnd={byKey => {
          // The button does not exist while the field is shown, so it must be rendered at once for
          // the next line to find it. After a click elsewhere the focus is left where the user put
          // it.
          flushSync(() => setRenaming(false))
          if (byKey) document.querySelector<HTMLElement>('.title-btn')?.focus()
        }}
      />
    )
  }
  return (
    <>
      <button
        ref={setButton}
        type="button"
        className="title-btn"
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {/* Another title is another element, so that it comes in anew. */}
        <span key={title} className={classNames('ell title', title !== firstTitle && 'fresh')}>
          {title}
        </span>
        <DownIcon weight="bold" />
      </button>
      <ConversationMenu
        conversation={{ id, pinned, projectId }}
        anchor={button}
        open={open}
        onOpen={setOpen}
        onRename={() => setRenaming(true)}
        more={[{ label: translate('导出为 Markdown'), icon: <SaveIcon />, onClick: () => void exportMarkdown() }]}
        deleteLabel={translate('删除对话')}
      />
    </>
  )
}

async function exportMarkdown(): Promise<void> {
  const conversation = currentConversation(getStoreState())
  if (!conversation) return
  const saving = ipcClient.saveFile(markdownFileName(conversation.title), conversationToMarkdown(conversation))
  await tellOfSaving(saving, translate('已导出为 Markdown'))
}

/** The title as far as file systems take it. */
function markdownFileName(title: string): string {
  // `a/b: c?` becomes `a_b_ c_`. Spreading cuts by code points, so the limit of 60 cannot split an
  // emoji's surrogate pair. An empty title falls back to a general word.
  const name = [...title.replace(/[\\/:*?"<>|]/g, '_')].slice(0, 60).join('')
  return `${name || translate('对话')}.md`
}
