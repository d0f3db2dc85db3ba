import { type MouseEvent, type ReactNode, type RefObject, useId, useLayoutEffect, useRef, useState } from 'react'
import { classNames } from '../../kit/class-names'
import type { TypedList } from './typed-list'
import './TypedMenu.css'

interface TypedMenuProps<Row> {
  field: RefObject<HTMLTextAreaElement | null>
  /** The character of the text over which the list stands. */
  at: number
  label: string
  head: string
  /** The keys, while there are rows. */
  foot: string
  rows: Row[]
  list: TypedList
  onPick(row: Row): void
  /** Draws a row. */
  children(row: Row): ReactNode
  /** Stands in place of the rows when there are none. */
  none: ReactNode
  className?: string
}

/** The list that opens over a word while it is typed. */
export function TypedMenu<Row>(props: TypedMenuProps<Row>) {
  const { field, at, label, head, foot, rows, list, onPick, children, none, className } = props
  const menu = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState({})
  useLayoutEffect(() => {
    if (field.current && menu.current) setPlace(placeOver(field.current, at))
  }, [field, at])
  const { active } = list
  const id = useId()
  const chosen = rows.length > 0 ? `${id}${active}` : null
  useLayoutEffect(() => {
    menu.current?.querySelectorAll('[role="option"]')[active]?.scrollIntoView({ block: 'nearest' })
  }, [active])
  // The field keeps the focus. By these, screen readers know what Enter would take.
  useLayoutEffect(() => {
    const element = field.current
    if (!element || !chosen) return
    element.setAttribute('aria-controls', id)
    element.setAttribute('aria-activedescendant', chosen)
    return () => {
      for (const name of ['aria-controls', 'aria-activedescendant']) element.removeAttribute(name)
    }
  }, [field, id, chosen])
  return (
    <div
      ref={menu}
      id={id}
      className={classNames('typed-menu', className)}
      style={place}
      role="listbox"
      aria-label={label}
      onMouseDown={keepFocus}
    >
      <header>{head}</header>
      <div className="typed-rows">
        {rows.map((row, i) => (
          <div
            key={i}
            id={`${id}${i}`}
            role="option"
            tabIndex={-1}
            aria-selected={i === active}
            className={classNames('typed-row', i === active && 'on')}
            onPointerMove={() => list.setActive(i)}
            onClick={() => onPick(row)}
          >
            {children(row)}
          </div>
        ))}
        {rows.length === 0 && none}
      </div>
      {rows.length > 0 && <footer>{foot}</footer>}
    </div>
  )
}

/** The press must not end the typing. */
const keepFocus = (event: MouseEvent) => event.preventDefault()

const width = 280
const gap = 8
/** The height of the window's top bar. */
const barHeight = 48

function placeOver(field: HTMLTextAreaElement, at: number) {
  const box = field.closest('.composer')
  if (!box) return {}
  const outer = box.getBoundingClientRect()
  const inner = field.getBoundingClientRect()
  const { x, y } = caretCoordinates(field, at)
  const top = inner.top - outer.top + y
  return {
    left: Math.max(gap, Math.min(inner.left - outer.left + x - 10, outer.width - width - gap)),
    bottom: outer.height - top + gap,
    maxHeight: Math.max(120, outer.top + top - barHeight - gap),
  }
}

/** Where a character of the field stands, seen from the field's upper left corner. */
function caretCoordinates(field: HTMLTextAreaElement, index: number): { x: number; y: number } {
  const mirror = document.createElement('div')
  const rest = document.createElement('span')
  mirror.className = 'composer-text' // the same face and width, so the lines break alike
  mirror.textContent = field.value.slice(0, index)
  rest.textContent = field.value.slice(index, index + 100) || '..' // its first word decides on which line it stands
  mirror.append(rest)
  field.after(mirror)
  const { offsetLeft: x, offsetTop: y } = rest
  mirror.remove()
  return { x, y: y - field.scrollTop }
}
