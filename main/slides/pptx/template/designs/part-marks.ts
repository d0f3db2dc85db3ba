import { elementPattern } from '../../../../../shared/office/write-xml'
import { wordsOfRuns } from '../../../../../shared/office/xml'
import type { TemplatePart } from '../../../../../shared/slides/template'

interface Row {
  said: string
  at: string
  /** The number of the one in another colour. */
  picked: number
}

interface Mark {
  words: string
  x: number
  w: number
  /** How far down it is, and how high. */
  level: string
  color: string
}

/**
 * Short words in a row on most slides of a finished deck, each time with another one in colour, say to which part of the
 * talk a slide belongs: "1 2 3 4". Nobody knows the parts of a new one.
 */
export function marksOfParts(slides: Pick<TemplatePart, 'xml'>[]): string | undefined {
  const rows = slides.flatMap(({ xml }) => rowsIn(xml))
  const usual = rows.find(row => {
    const alike = rows.filter(({ said, at }) => said === row.said && at === row.at)
    return alike.length >= Math.max(4, slides.length / 2) && new Set(alike.map(({ picked }) => picked)).size > 1
  })
  return usual?.said
}

function rowsIn(xml: string): Row[] {
  const marks = [...xml.matchAll(elementPattern('p:sp'))].flatMap(([shape]) => markIn(shape) ?? [])
  return rowsOf(marks).flatMap(row => {
    const [{ level } = { level: '' }] = row
    const others = (color: string) => row.filter(other => other.color !== color)
    const picked = row.findIndex(({ color }) => others(color).length === row.length - 1)
    const isRow = row.length > 2 && new Set(row.map(({ color }) => color)).size === 2 && picked >= 0
    const at = [level, ...row.map(({ x }) => x)].join()
    return isRow ? { said: row.map(({ words }) => words).join(' '), at, picked } : []
  })
}

/** What stands apart on the same level, such as a date, is none of them. */
function rowsOf(marks: Mark[]): Mark[][] {
  const rows: Mark[][] = []
  for (const mark of marks) {
    const isNext = ({ level, x, w }: Mark) => level === mark.level && Math.abs(mark.x - x - w) < apart
    const row = rows.find(row => row.slice(-1).some(isNext))
    if (row) row.push(mark)
    else rows.push([mark])
  }
  return rows
}

/** In EMU, as all lengths here. */
const apart = 1e6

function markIn(shape: string): Mark | undefined {
  const [, x, y, w, h] = /<a:off x="(\d+)" y="(\d+)"\/><a:ext cx="(\d+)" cy="(\d+)"/.exec(shape) ?? []
  const words = wordsOfRuns(shape).join('')
  const [color = ''] = /<a:solidFill>.*?<\/a:solidFill>/s.exec(shape) ?? []
  return x && words.trim() && words.length <= 24
    ? { words, x: Number(x), w: Number(w), level: `${y} ${h}`, color }
    : undefined
}
