/*
 * Lists the rows that `paletteRows` finds for the typed text and runs the one that is chosen. A
 * single number, `selected`, says which row that is: the arrow keys and the mouse only move it,
 * while Enter and a click both end in `run`. The focus stays in the text field throughout, so the
 * list tells a screen reader its choice by `aria-activedescendant` and scrolls the chosen line
 * into view itself. Headings are plain strings among the rows and can be neither chosen nor run.
 */
import { type CSSProperties, type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { EnterKeyIcon, SearchIcon } from '../kit/icons'
import { LongList } from '../kit/LongList'
import { Modal } from '../kit/layers/Modal'
import { GlideHighlight } from '../kit/motion/GlideHighlight'
import { currentConversation, getStoreState, setPaletteOpen, useStore } from '../state'
import { type PaletteItem, type PaletteRow, paletteItem, paletteRows } from './palette-items'
import './CommandPalette.css'

/** Finds a conversation or an action by a few letters. */
export function CommandPalette() {
  const open = useStore(state => state.paletteOpen)
  return (
    <Modal
      className="palette"
      label={translate('搜索对话或操作…')}
      top
      open={open}
      onClose={() => setPaletteOpen(false)}
    >
      <PaletteSearch open={open} />
    </Modal>
  )
}

function PaletteSearch({ open }: { open: boolean }) {
  const [query, setQuery] = useState('')
  // An index into `rows` with the headings counted, which is why it starts at 1 and not at 0.
  const [selected, setSelected] = useState(firstRow)
  const input = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  // As they were when it opened: a chat that moves up meanwhile must not slip under the Enter key.
  const [convs] = useState(() => getStoreState().convs)
  // Reduced to a boolean, so that a further message in the chat does not make the rows be built
  // again.
  const hasMessages = useStore(state => Boolean(currentConversation(state)?.messages.length))
  const settings = useStore(state => state.settings)
  const dark = useStore(state => state.dark)
  const rows = useMemo(
    () => paletteRows(query, { convs, hasMessages, settings, dark }),
    [query, convs, hasMessages, settings, dark],
  )
  // Undefined when nothing was found; `run` and the attributes below allow for that.
  const chosen = rows[selected]

  // Each opening starts with an empty query and the first row. On closing nothing is reset, so the
  // list does not change while the dialog goes away.
  useEffect(() => {
    if (!open) return
    setQuery('')
    setSelected(firstRow)
    input.current?.focus()
  }, [open])

  // The palette is closed before the action runs, so an action that reads or changes the state
  // finds it closed already.
  const run = (row: PaletteRow | undefined) => {
    if (!row || typeof row === 'string') return
    setPaletteOpen(false)
    paletteItem(row).run()
  }
  /** The next row that is no heading. */
  const move = (step: 1 | -1) => {
    // With a heading at 0 and 3 and the choice on 2, a step down meets the heading and lands on 4.
    // From 1 a step up gives -1, where there is no row, so the choice stays; the same holds past
    // the end. This counts on two headings never standing next to each other.
    const next = typeof rows[selected + step] === 'string' ? selected + 2 * step : selected + step
    if (rows[next]) setSelected(next)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes a word, Enter and the arrows belong to it: Enter would
    // otherwise run a row instead of accepting the word.
    if (event.nativeEvent.isComposing) return
    const keys: Record<string, () => void> = {
      ArrowDown: () => move(1),
      ArrowUp: () => move(-1),
      Enter: () => run(chosen),
    }
    const act = keys[event.key]
    if (!act) return
    // Only for the three keys above: the arrows would also move the caret in the field. Any other
    // key goes on to the input.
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
          aria-activedescendant={chosen && `palette-${keyOf(chosen)}`}
          aria-label={translate('搜索对话或操作…')}
          placeholder={translate('搜索对话或操作…')}
          value={query}
          onChange={event => {
            // Other text gives other rows, so the old index would point at an unrelated one. The
            // choice and the scroll position both go back to the top.
            setQuery(event.target.value)
            setSelected(firstRow)
            list.current?.scrollTo(0, 0)
          }}
          onKeyDown={onKeyDown}
        />
      </label>
      {rows.length === 0 && (
        <p className="palette-empty" role="status">
          {translate('没有找到匹配的内容')}
        </p>
      )}
      <div
        ref={list}
        className="palette-list"
        id="palette-list"
        role="listbox"
        aria-label={translate('操作')}
        onScroll={({ currentTarget }) => currentTarget.classList.add('scrolled')}
      >
        <LongList items={rows} keyOf={keyOf} heightOf={heightOf} keep={chosen && keyOf(chosen)}>
          {(row, index) =>
            typeof row === 'string' ? (
              <p className="palette-group" aria-hidden>
                {row}
              </p>
            ) : (
              <PaletteLine
                item={paletteItem(row)}
                index={index}
                on={row === chosen}
                onPoint={() => setSelected(index)}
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

/** The one under the first heading. */
const firstRow = 1

/**
 * A heading is its own key, so its text must differ from that of the other headings and from the
 * id of any item.
 */
const keyOf = (row: PaletteRow) => (typeof row === 'string' ? row : row.id)
const heightOf = (row: PaletteRow) => (typeof row === 'string' ? 30 : 38)

interface PaletteLineProps {
  item: PaletteItem
  index: number
  on: boolean
  onPoint(): void
  onRun(): void
}

/**
 * Kept out of the tab order, since the field handles the keys. Once the line is chosen it no
 * longer listens to the mouse, so moving about within it sets no state.
 */
function PaletteLine({ item: { id, icon: ItemIcon, label, hint }, index, on, onPoint, onRun }: PaletteLineProps) {
  const row = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // `nearest` scrolls only as far as needed: a line in full view under the mouse stays put, one
    // reached by the arrows beyond the edge comes in.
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
      <span className="ell title">{label}</span>
      {hint && <small>{hint()}</small>}
      {on && <EnterKeyIcon />}
    </button>
  )
}
