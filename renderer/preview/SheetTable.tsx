import { type CSSProperties, memo, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { chroma } from '../../shared/slides/colors'
import { type CellLook, columnName, type SheetStart } from '../documents'
import { cellPadding, columnWidths, placesOf, textWidth, visibleSpan } from './sheet-columns'
import './SheetTable.css'

const rowHeight = 28
/** The width of the column with the numbers of the rows. */
const numberWidth = 52

/** The cells of a sheet. Only those near the view are in the page, so it may be as long and wide as it likes. */
export function SheetTable({ rows, numbers, looks, widths, rightToLeft }: Omit<SheetStart, 'name' | 'total'>) {
  const box = useRef<HTMLDivElement>(null)
  const view = useView(box)
  const places = useMemo(() => placesOf(columnWidths(rows, widths)), [rows, widths])
  const { from, to } = visibleSpan(places, view.left, view.right)
  const first = Math.max(0, Math.floor(view.top / rowHeight))
  const last = Math.ceil(view.bottom / rowHeight)
  const size = { width: numberWidth + (places.at(-1) ?? 0), height: (rows.length + 1) * rowHeight }
  return (
    <div ref={box} className="sheet" dir={rightToLeft ? 'rtl' : undefined}>
      <div style={size}>
        <table style={{ width: numberWidth + (places[to] ?? 0) }}>
          <thead>
            <tr>
              <th style={{ width: numberWidth }} />
              <td style={{ width: places[from] }} />
              {places.slice(from, to).map((place, i) => (
                <th key={from + i} style={{ width: (places[from + i + 1] ?? place) - place }}>
                  {columnName(from + i)}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            <tr style={{ height: first * rowHeight }} />
            {rows.slice(first, last).map((cells, i) => (
              <SheetRow
                key={first + i}
                number={numbers?.[first + i] ?? first + i + 1}
                cells={cells}
                looks={looks?.[first + i]}
                places={places}
                from={from}
                to={to}
              />
            ))}
          </tbody>
        </table>
      </div>
    </div>
  )
}

interface SheetRowProps {
  number: number
  cells: string[]
  looks?: (CellLook | undefined)[] | undefined
  places: number[]
  from: number
  to: number
}

const SheetRow = memo(function SheetRow({ number, cells, looks, places, from, to }: SheetRowProps) {
  let covered = from
  return (
    <tr>
      <th>{number}</th>
      <td />
      {places.slice(from, to).map((place, i) => {
        const column = from + i
        if (column < covered) return null // a part of the merged cell before it
        const text = cells[column] ?? ''
        const look = looks?.[column]
        covered = Math.min(to, column + (look?.span ?? 1))
        const room = () => (places[covered] ?? place) - place - cellPadding
        const width = textWidth(text, places.at(-1)) * Math.min(largest, look?.scale ?? 1)
        const runsOn = !isNumber(text) && !look?.wraps && (look?.align ?? 'left') === 'left'
        while (runsOn && width > room() && covered < to && !cells[covered] && !looks?.[covered]?.fill) covered++
        return (
          <td
            key={column}
            colSpan={covered - column}
            className={isNumber(text) ? 'number' : undefined}
            style={styleOf(look)}
            data-tip={width > room() ? text : undefined} // it can be read all the same
          >
            {text}
          </td>
        )
      })}
    </tr>
  )
})

/** More than so many times the usual size has no room in a row. */
const largest = 1.7

/** On the dark page, a colour is for the text only where the cell has one, too. */
function styleOf(look: CellLook | undefined): CSSProperties | undefined {
  if (!look) return undefined
  const { fill, color, bold, italic, underline, strike, align, vertical, scale } = look
  const lines = [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ')
  const isGrey = color !== undefined && chroma(color) < 40
  return {
    ...(fill && { background: fill, color: color ?? '#1a1a1a' }),
    ...(!fill && color && !isGrey && { color: `color-mix(in srgb, ${color} 75%, var(--text))` }),
    ...(scale && { fontSize: `${Math.min(largest, scale)}em` }),
    ...(bold && { fontWeight: 600 }),
    ...(italic && { fontStyle: 'italic' }),
    ...(lines && { textDecoration: lines }),
    ...(align && { textAlign: align as 'left' }),
    ...(vertical && { verticalAlign: vertical }),
  }
}

const isNumber = (text: string) => text !== '' && !Number.isNaN(Number(text))

/** The view moves on in steps, so that most of the scrolling draws nothing anew. */
const step = 400

/** What to draw, in px of the sheet: what is seen of it, and about a step more on every side. */
function useView(box: RefObject<HTMLElement | null>) {
  const [view, setView] = useState({ left: 0, right: step, top: 0, bottom: step })
  useLayoutEffect(() => {
    const element = box.current
    if (!element) return
    const look = () => {
      const { scrollTop, clientWidth, clientHeight } = element
      const scrollLeft = Math.abs(element.scrollLeft) // from the right it is counted down
      const next = {
        left: (Math.floor(scrollLeft / step) - 1) * step,
        right: (Math.ceil((scrollLeft + clientWidth) / step) + 1) * step,
        top: (Math.floor(scrollTop / step) - 1) * step,
        bottom: (Math.ceil((scrollTop + clientHeight) / step) + 1) * step,
      }
      setView(old =>
        old.left === next.left && old.right === next.right && old.top === next.top && old.bottom === next.bottom
          ? old
          : next,
      )
    }
    look()
    element.addEventListener('scroll', look, { passive: true })
    const observer = new ResizeObserver(look)
    observer.observe(element)
    return () => {
      element.removeEventListener('scroll', look)
      observer.disconnect()
    }
  }, [box])
  return view
}
