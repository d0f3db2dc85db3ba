/*
 * Draws the title and the legend, and tells what room they leave. Both functions take a room and
 * return their marks with a smaller one, so the caller can pass the result of one to the next.
 * Without a title or a legend the room comes back unchanged.
 */
import type { Box } from '../../../../shared/slides/elements'
import { sum } from '../../layouts/pieces/geometry'
import { tag } from '../../markup'
import { textAt, widthOf } from './marks'
import type { ChartWords, StandingChart } from './read-chart'

/** What stands around the values, and the room that it leaves them. */
export interface Around {
  marks: string[]
  room: Box
}

/**
 * For words of size 10 the title is written at 12 with its middle 10 below the top, and takes 20
 * off the height.
 */
export function titleOver({ title, words }: StandingChart, room: Box): Around {
  if (!title) return { marks: [], room }
  const { size } = words
  const marks = [textAt(title, room.x + room.w / 2, room.y + size, { ...words, size: 1.2 * size })]
  return { marks, room: { ...room, y: room.y + 2 * size, h: room.h - 2 * size } }
}

interface Entry {
  name: string
  color?: string
}

/**
 * Any place but top, bottom and left ends up at the right, a corner included.
 */
export function legendBeside(chart: StandingChart, room: Box): Around {
  const { legend } = chart
  if (!legend) return { marks: [], room }
  const entries = entriesOf(chart)
  return legend.place === 't' || legend.place === 'b'
    ? inOneLine(entries, legend.words, legend.place === 't', room)
    : belowEachOther(entries, legend.words, legend.place === 'l', room)
}

/**
 * The parts of a pie are its names, coloured as in the first series; other charts have an entry
 * for each series.
 */
function entriesOf({ series, names }: StandingChart): Entry[] {
  const [first] = series
  if (first?.kind === 'pie') return names.map((name, i) => ({ name, color: first.fills[i] }))
  return series.map(({ name, fills, line, kind }) => ({
    name,
    color: kind === 'bar' || kind === 'area' ? fills[0] : line?.color,
  }))
}

function entryAt({ name, color }: Entry, x: number, y: number, words: ChartWords): string[] {
  const side = 0.7 * words.size
  // A series without a colour gets a swatch in the colour of the words, so that its entry doesn't
  // lose it.
  const swatch = { x, y: y - side / 2, width: side, height: side, fill: color ?? words.color }
  return [tag('rect', swatch), textAt(name, x + words.size, y, words, 'start')]
}

function inOneLine(entries: Entry[], words: ChartWords, isAbove: boolean, room: Box): Around {
  const { size } = words
  // Two sizes on top of the name: one from the swatch's left edge to the name, one as space before
  // the next entry.
  const widths = entries.map(({ name }) => widthOf(name, words) + 2 * size)
  const y = isAbove ? room.y + 0.7 * size : room.y + room.h - 0.7 * size
  const start = room.x + (room.w - sum(widths)) / 2
  return {
    marks: entries.flatMap((entry, i) => entryAt(entry, start + sum(widths.slice(0, i)), y, words)),
    room: { ...room, y: room.y + (isAbove ? 1.8 * size : 0), h: room.h - 1.8 * size },
  }
}

function belowEachOther(entries: Entry[], words: ChartWords, isAtLeft: boolean, room: Box): Around {
  const { size } = words
  const width = Math.max(...entries.map(({ name }) => widthOf(name, words))) + 2 * size
  const x = isAtLeft ? room.x : room.x + room.w - width + size
  // Rows are 1.5 sizes apart and centred: with three of size 10, the first lies 15 above the
  // middle. At the right, `x` leaves one size free between the plot and the swatches.
  const top = room.y + room.h / 2 - 0.75 * size * (entries.length - 1)
  return {
    marks: entries.flatMap((entry, i) => entryAt(entry, x, top + 1.5 * size * i, words)),
    room: { ...room, x: room.x + (isAtLeft ? width : 0), w: room.w - width },
  }
}
