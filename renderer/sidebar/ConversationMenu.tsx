/*
 * Builds the menu of a conversation and, in its place, the list of projects it can move to. Both
 * popovers share one anchor and the parent's `open`; the local `moving` decides which of the two
 * is shown, so they are never open together.
 */
import { useState } from 'react'
import type { ConversationIndexEntry } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { DeleteIcon, EditIcon, FolderIcon, PinIcon, UnpinIcon } from '../kit/icons'
import { type MenuEntry, MenuPopover } from '../kit/layers/Menu'
import { MoveToProjectMenu } from '../projects'
import { deleteConversation, togglePin } from '../state'
import { focusRow, rowAfter } from './row-keys'

interface ConversationMenuProps {
  conversation: Pick<ConversationIndexEntry, 'id' | 'pinned' | 'projectId'>
  anchor: Element | null
  open: boolean
  /** Tells whether the menu is open, or the list of projects in its place. */
  onOpen(open: boolean): void
  onRename(): void
  /** Further entries, where the menu stands for more than a row. */
  more?: MenuEntry[]
  deleteLabel?: string
}

/** What can be done with a whole conversation. */
export function ConversationMenu({
  conversation,
  anchor,
  open,
  onOpen,
  onRename,
  more = [],
  deleteLabel = translate('删除'),
}: ConversationMenuProps) {
  const { id, pinned, projectId } = conversation
  const [moving, setMoving] = useState(false)
  const remove = async () => {
    // All this is read before deleting: afterwards the row is gone, and with it the focus and the
    // place from which `rowAfter` finds its neighbour. Without visible keyboard focus, no
    // neighbour is looked up.
    const byKey = document.activeElement?.matches(':focus-visible')
    const next = byKey ? rowAfter(anchor) : undefined
    await deleteConversation(id)
    // The browser falls back to the body when the focused element is removed. If the focus is
    // anywhere else by now, it is left there.
    if (document.activeElement === document.body) focusRow(next) // it went with its row
  }
  const items: MenuEntry[] = [
    { label: translate('重命名'), icon: <EditIcon />, onClick: onRename },
    {
      label: translate(pinned ? '取消置顶' : '置顶'),
      icon: pinned ? <UnpinIcon /> : <PinIcon />,
      onClick: () => void togglePin(id),
    },
    ...more,
    {
      label: translate(projectId ? '移到其他项目…' : '移到项目…'),
      icon: <FolderIcon />,
      // Choosing an entry may also report the menu as closed, so `onOpen(true)` keeps the parent's
      // flag set for the list of projects.
      onClick() {
        setMoving(true)
        onOpen(true)
      },
    },
    { divider: true },
    { label: deleteLabel, icon: <DeleteIcon />, danger: true, onClick: () => void remove() },
  ]
  // `moving` has to be reset as well, or the next opening would show the projects instead of the
  // menu.
  const close = () => {
    setMoving(false)
    onOpen(false)
  }
  return (
    <>
      <MenuPopover anchor={anchor} open={open && !moving} onClose={() => onOpen(false)} items={items} />
      <MoveToProjectMenu anchor={anchor} open={open && moving} onClose={close} convId={id} current={projectId} />
    </>
  )
}
