import { type CSSProperties, type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { GlideHighlight } from '../kit/GlideHighlight'
import { EnterKeyIcon, SearchIcon } from '../kit/icons'
import { LongList } from '../kit/LongList'
import { Modal } from '../kit/Modal'
import { currentConversation, setPaletteOpen, useStore } from '../state'
import { type PaletteItem, paletteRows } from './palette-items'
import './CommandPalette.css'

/** Finds a conversation or an action by a few letters. */
export function CommandPalette() {
  const open = useStore(state => state.paletteOpen)
  return (
    <Modal className="palette" top open={open} onClose={() => setPaletteOpen(false)}>
      <PaletteSearch open={open} />
    </Modal>
  )
}

function PaletteSearch({ open }: { open: boolean }) {
  const [query, setQuery] = useState('')
  const [selected, setSelected] = useState(0)
  const input = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const convs = useStore(state => state.convs)
  const hasMessages = useStore(state => Boolean(currentConversation(state)?.messages.length))
  const settings = useStore(state => state.settings)
  const dark = useStore(state => state.dark)
  const rows = useMemo(
    () => paletteRows(query, { convs, hasMessages, settings, dark }),
    [query, convs, hasMessages, settings, dark],
  )
  const items = useMemo(() => rows.filter(row => typeof row !== 'string'), [rows])
  const chosen = items[selected]

  useEffect(() => {
    if (!open) return
    setQuery('')
    setSelected(0)
    input.current?.focus()
  }, [open])

  const run = (item: PaletteItem | undefined) => {
    if (!item) return
    setPaletteOpen(false)
    item.run()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    const keys: Record<string, () => void> = {
      ArrowDown: () => setSelected(Math.min(selected + 1, items.length - 1)),
      ArrowUp: () => setSelected(Math.max(selected - 1, 0)),
      Enter: () => run(chosen),
    }
    const act = keys[event.key]
    if (!act) return
    event.preventDefault()
    act()
  }

  return (
    <>
      <label className="palette-field">
        <SearchIcon />
        <input
          ref={input}
          role="combobox"
          aria-expanded
          aria-controls="palette-list"
          aria-activedescendant={chosen && `palette-${chosen.id}`}
          aria-label={translate('搜索对话或操作…')}
          placeholder={translate('搜索对话或操作…')}
          value={query}
          onChange={event => {
            setQuery(event.target.value)
            setSelected(0)
            list.current?.scrollTo(0, 0)
          }}
          onKeyDown={onKeyDown}
        />
      </label>
      <div
        ref={list}
        className="palette-list"
        id="palette-list"
        role="listbox"
        aria-label={translate('操作')}
        onScroll={({ currentTarget }) => currentTarget.classList.add('scrolled')}
      >
        {items.length === 0 && <p className="palette-empty">{translate('没有找到匹配的内容')}</p>}
        <LongList items={rows} keyOf={keyOf} heightOf={heightOf} keep={chosen?.id}>
          {(row, index) =>
            typeof row === 'string' ? (
              <h3>{row}</h3>
            ) : (
              <PaletteRow
                item={row}
                index={index}
                on={row === chosen}
                onPoint={() => setSelected(items.indexOf(row))}
                onRun={() => run(row)}
              />
            )
          }
        </LongList>
        <GlideHighlight item=".palette-item" active=".palette-item.on" hover={false} />
      </div>
    </>
  )
}

const keyOf = (row: string | PaletteItem) => (typeof row === 'string' ? row : row.id)
const heightOf = (row: string | PaletteItem) => (typeof row === 'string' ? 30 : 38)

interface PaletteRowProps {
  item: PaletteItem
  index: number
  on: boolean
  onPoint(): void
  onRun(): void
}

function PaletteRow({ item: { id, icon: ItemIcon, label, hint }, index, on, onPoint, onRun }: PaletteRowProps) {
  const row = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (on) row.current?.scrollIntoView({ block: 'nearest' })
  }, [on])
  return (
    <button
      ref={row}
      type="button"
      role="option"
      id={`palette-${id}`}
      aria-selected={on}
      tabIndex={-1}
      className={classNames('palette-item', on && 'on')}
      style={{ '--i': index } as CSSProperties}
      onMouseMove={on ? undefined : onPoint}
      onClick={onRun}
    >
      <ItemIcon />
      <span className="ell">{label}</span>
      {hint && <small>{hint()}</small>}
      {on && <EnterKeyIcon />}
    </button>
  )
}
