import { type CSSProperties, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { GlideHighlight } from '../kit/GlideHighlight'
import { EnterKeyIcon, SearchIcon } from '../kit/icons'
import { Modal } from '../kit/Modal'
import { setPaletteOpen, useStore } from '../state'
import { type PaletteItem, paletteGroups } from './palette-items'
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
  const groups = paletteGroups(
    query,
    useStore(state => state),
  )
  const items = groups.flatMap(group => group.items)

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
      Enter: () => run(items[selected]),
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
          aria-activedescendant={items.length > 0 ? `palette-${selected}` : undefined}
          aria-label={translate('搜索对话或操作…')}
          placeholder={translate('搜索对话或操作…')}
          value={query}
          onChange={event => {
            setQuery(event.target.value)
            setSelected(0)
          }}
          onKeyDown={onKeyDown}
        />
      </label>
      <div className="palette-list" id="palette-list" role="listbox" aria-label={translate('操作')}>
        {items.length === 0 && <p className="palette-empty">{translate('没有找到匹配的内容')}</p>}
        {groups.map(group => (
          <div key={group.title} className="palette-group">
            <h3>{group.title}</h3>
            {group.items.map(item => {
              const index = items.indexOf(item)
              return (
                <PaletteRow
                  key={item.id}
                  item={item}
                  index={index}
                  on={index === selected}
                  onPoint={() => setSelected(index)}
                  onRun={() => run(item)}
                />
              )
            })}
          </div>
        ))}
        <GlideHighlight item=".palette-item" active=".palette-item.on" hover={false} />
      </div>
    </>
  )
}

interface PaletteRowProps {
  item: PaletteItem
  index: number
  on: boolean
  onPoint(): void
  onRun(): void
}

function PaletteRow({ item: { icon: ItemIcon, label, hint }, index, on, onPoint, onRun }: PaletteRowProps) {
  const row = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (on) row.current?.scrollIntoView({ block: 'nearest' })
  }, [on])
  return (
    <button
      ref={row}
      type="button"
      role="option"
      id={`palette-${index}`}
      aria-selected={on}
      tabIndex={-1}
      className={classNames('palette-item', on && 'on')}
      style={{ '--i': index } as CSSProperties}
      onMouseMove={onPoint}
      onClick={onRun}
    >
      <ItemIcon />
      <span className="ell">{label}</span>
      {hint && <small>{hint}</small>}
      {on && <EnterKeyIcon />}
    </button>
  )
}
