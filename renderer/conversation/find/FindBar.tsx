/*
 * Opens a search field for the chat on a key press or a call over findInChatBus, and steps through
 * the messages that hold the typed words. FindBar keeps whether the field is open and a ref to its
 * input; FindField lives only while it is open and holds the words and the id of the message
 * shown. Typing and stepping both go through go, which hands words and id to onFound. When the
 * field goes away, onFound gets empty words, so that no marks stay behind.
 */
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import type { Message } from '../../../shared/conversation'
import { translate } from '../../../shared/texts/translate'
import { IconButton } from '../../kit/IconButton'
import { CloseIcon, DownIcon, SearchIcon } from '../../kit/icons'
import { useWindowKeys } from '../../kit/use-window-keys'
import { composerTextBus, findInChatBus, getStoreState, isMac } from '../../state'
import { messagesWith } from './find-words'
import './FindBar.css'

interface FindBarProps {
  messages: readonly Message[]
  /** Brings a message into view, with the words marked. Without an id nothing is marked any more. */
  onFound(words: string, messageId?: string): void
}

/** Ctrl+F looks for words in the open chat, from its end upwards. */
export function FindBar(props: FindBarProps) {
  const [open, setOpen] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  const show = () => {
    setOpen(true)
    // Selects the old words for overtyping when the field is open already. On a first opening the
    // ref is still null, and autoFocus brings the cursor in.
    field.current?.select()
  }
  const hear = useEffectEvent(show)
  useEffect(() => findInChatBus.on(() => hear()), [])
  useWindowKeys(event => {
    const held = isMac() ? event.metaKey : event.ctrlKey
    if (!held || event.altKey || event.shiftKey || event.key.toLowerCase() !== 'f') return
    const { settingsTab, paletteOpen, confirm, viewer, editor } = getStoreState()
    // While one of these is open the key press passes on untouched, which is why this stands
    // before preventDefault.
    if (settingsTab !== null || paletteOpen || confirm || viewer || editor) return
    event.preventDefault()
    show()
  })
  return open && <FindField {...props} field={field} onClose={() => setOpen(false)} />
}

interface FindFieldProps extends FindBarProps {
  field: React.RefObject<HTMLInputElement | null>
  onClose(): void
}

function FindField({ messages, onFound, field, onClose }: FindFieldProps) {
  const [words, setWords] = useState('')
  const [shown, setShown] = useState<string>()
  const found = useMemo(() => messagesWith(words, messages), [words, messages])
  // Looked up by id, so the place follows its message when others come or go; -1 when it no longer
  // matches.
  const place = shown === undefined ? -1 : found.indexOf(shown)
  const forget = useEffectEvent(() => onFound(''))
  useEffect(() => () => forget(), [])

  const go = (id: string | undefined, sought = words) => {
    setShown(id)
    onFound(sought, id)
  }
  // Wraps at both ends, since at() counts negative numbers from the back: with 3 found, a step of
  // -1 from place 0 gives -1, the last one, and +1 from place 2 gives 0.
  const step = (by: 1 | -1) => go(found.at((place + by) % found.length))
  const close = () => {
    onClose()
    composerTextBus.emit()
  }
  const keys: Record<string, () => void> = {
    Escape: close,
    ArrowUp: () => step(-1),
    ArrowDown: () => step(1),
  }
  return (
    <search className="find-bar">
      <SearchIcon />
      <input
        ref={field}
        autoFocus
        aria-label={translate('在对话里查找')}
        placeholder={translate('在对话里查找')}
        value={words}
        onChange={({ target }) => {
          setWords(target.value)
          // The state still holds the old words in this render, so the new ones are searched and
          // passed on directly. The last id is the newest message.
          go(messagesWith(target.value, messages).at(-1), target.value)
        }}
        onKeyDown={event => {
          // Enter that confirms a candidate of an input method must not step.
          if (event.nativeEvent.isComposing) return
          const act = event.key === 'Enter' ? () => step(event.shiftKey ? 1 : -1) : keys[event.key]
          if (!act) return
          event.preventDefault()
          event.stopPropagation()
          act()
        }}
      />
      <span className="find-count" role="status">
        {words.trim() && (found.length > 0 ? `${place + 1} / ${found.length}` : translate('没有找到'))}
      </span>
      <IconButton
        size="sm"
        className="find-up"
        tip={translate('更早的一条')}
        disabled={!found.length}
        onClick={() => step(-1)}
      >
        <DownIcon />
      </IconButton>
      <IconButton size="sm" tip={translate('更晚的一条')} disabled={!found.length} onClick={() => step(1)}>
        <DownIcon />
      </IconButton>
      <IconButton size="sm" tip={translate('关闭')} onClick={close}>
        <CloseIcon />
      </IconButton>
    </search>
  )
}
