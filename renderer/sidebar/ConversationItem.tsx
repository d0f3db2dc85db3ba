/*
 * Draws a conversation as a row that opens it, with its mark, its menu and a field for renaming in
 * place. A click opens, a double click or the menu starts renaming, and a right click or the
 * button at the end opens the menu. While renaming, the field takes the place of the row button,
 * the mark and the menu button.
 */
import { memo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { ConversationIndexEntry } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { TitleField } from '../content/TitleField'
import { classNames } from '../kit/class-names'
import { TimeIcon } from '../kit/icons'
import { useLinger } from '../kit/motion/use-linger'
import { openConversation, useStore } from '../state'
import { ChatMark, useChatMark } from './ChatMark'
import { ConversationMenu } from './ConversationMenu'
import { byRightClick, MoreButton } from './MoreButton'
import './ConversationItem.css'

/** One conversation. It is drawn again only when something of its own changes, however long the list is. */
export const ConversationItem = memo(function ConversationItem({
  conversation,
}: {
  /**
   * `memo` compares this by reference, so an entry that did not change has to stay the same
   * object, or every row is drawn again.
   */
  conversation: ConversationIndexEntry
}) {
  const { id, title, scheduled } = conversation
  const active = useStore(({ currentId }) => currentId === id)
  const mark = useChatMark([conversation])
  const [menuOpen, setMenuOpen] = useState(false)
  const [renaming, setRenaming] = useState(false)
  // Held as state, not as a ref, so that the row is drawn again with the button as the menu's
  // anchor once it is mounted.
  const [more, setMore] = useState<HTMLButtonElement | null>(null)
  const row = useRef<HTMLButtonElement>(null)
  const withMenu = useLinger(menuOpen) // and its button, which gets the focus back
  // The title at mounting, never updated. A row mounted with "A" gets no `fresh` class; when the
  // title becomes "B", the new element gets it. Rows that merely appear thus do not count as
  // renamed.
  const [firstTitle] = useState(title)

  return (
    <div className={classNames('conv', active && 'active', withMenu && 'menu-open')} data-flip={id}>
      {scheduled && <TimeIcon />}
      {renaming ? (
        <TitleField
          convId={id}
          title={title}
          onEnd={byKey => {
            // The row button does not exist while the field is shown. `flushSync` puts it back
            // before the next line; with an ordinary update `row.current` would still be null
            // there.
            flushSync(() => setRenaming(false))
            // Ended by a click, the focus stays where the user put it.
            if (byKey) row.current?.focus()
          }}
        />
      ) : (
        <>
          <button
            ref={row}
            type="button"
            className="conv-open"
            data-row
            tabIndex={-1}
            aria-current={active ? 'page' : undefined}
            onClick={() => void openConversation(id)}
            onDoubleClick={() => setRenaming(true)}
            onContextMenu={byRightClick(setMenuOpen)}
          >
            {/* Another title is another element, so that it fades in. */}
            <span key={title} className={classNames('ell title', title !== firstTitle && 'fresh')}>
              {title}
            </span>
          </button>
          <ChatMark mark={mark} />
          {mark === 'waiting' && !active && (
            // The mark catches the eye only. In the open chat, the question tells of itself.
            <span className="only-spoken" role="alert" aria-live="polite">
              {translate('需要你确认 · {0}', title)}
            </span>
          )}
          <MoreButton ref={setMore} open={menuOpen} onToggle={setMenuOpen} />
        </>
      )}
      {withMenu && (
        <ConversationMenu
          conversation={conversation}
          anchor={more}
          open={menuOpen}
          onOpen={setMenuOpen}
          onRename={() => setRenaming(true)}
        />
      )}
    </div>
  )
})
