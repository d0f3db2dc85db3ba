import { type FocusEvent, type KeyboardEvent, useState } from 'react'

/**
 * Makes the rows of a list one stop of the Tab key, where the arrow keys go on: nobody wants to tab through a thousand
 * conversations. Rows are buttons with `data-row` that have no stop of their own.
 */
export function useRowKeys() {
  const [inside, setInside] = useState(false)
  return {
    tabIndex: inside ? -1 : 0,
    onFocus({ target, currentTarget }: FocusEvent<HTMLElement>) {
      setInside(true)
      if (target === currentTarget) focusRow(firstRow(currentTarget))
    },
    onBlur({ relatedTarget, currentTarget }: FocusEvent<HTMLElement>) {
      if (!currentTarget.contains(relatedTarget)) setInside(false)
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
      const list = event.currentTarget
      if (!step || !(event.target instanceof Element) || !list.contains(event.target)) return
      event.preventDefault()
      const rows = rowsOf(list)
      const box = event.target.closest('[data-flip]') ?? event.target
      focusRow(rows[rows.findIndex(row => row === event.target || box.contains(row)) + step])
    },
  }
}

/** The row that takes the focus when the one around an element goes. */
export function rowAfter(element: Element | null): HTMLElement | undefined {
  const box = element?.closest('[data-flip]')
  const list = box?.closest('nav')
  if (!box || !list) return undefined
  const rows = rowsOf(list)
  const place = rows.findIndex(row => box.contains(row))
  return rows[place + 1] ?? rows[place - 1]
}

const rowsOf = (list: Element) =>
  [...list.querySelectorAll<HTMLElement>('[data-row]')].filter(row => !row.closest('[inert]'))

const firstRow = (list: Element) => list.querySelector<HTMLElement>('.active [data-row]') ?? rowsOf(list)[0]

export function focusRow(row: HTMLElement | undefined): void {
  row?.focus({ preventScroll: true })
  row?.scrollIntoView({ block: 'nearest' })
}
