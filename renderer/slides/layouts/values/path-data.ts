import type { PathSegment } from '../../../../shared/slides/paths'
import type { Point } from '../pieces/shapes'
import { arcToCubics } from './arc'

interface Pen {
  at: Point
  /** Where the subpath began. */
  start: Point
  /** The last control point of the step before, if that was a curve. */
  control?: { of: 'C' | 'Q'; at: Point }
}

interface Command {
  /**
   * The numbers that the command takes: x and y are coordinates, which may be relative; f is a flag; n any other
   * number.
   */
  takes: string
  /** `point(i)` is the pair of numbers from the i-th on. */
  steps(pen: Pen, point: (i: number) => Point, numbers: number[]): PathSegment[]
}

const commands: Record<string, Command> = {
  M: { takes: 'xy', steps: (_, point) => [['M', ...point(0)]] },
  L: { takes: 'xy', steps: (_, point) => [['L', ...point(0)]] },
  H: { takes: 'x', steps: ({ at }, _, [x = 0]) => [['L', x, at[1]]] },
  V: { takes: 'y', steps: ({ at }, _, [y = 0]) => [['L', at[0], y]] },
  C: { takes: 'xyxyxy', steps: (_, point) => [['C', ...point(0), ...point(2), ...point(4)]] },
  S: { takes: 'xyxy', steps: (pen, point) => [['C', ...mirrored(pen, 'C'), ...point(0), ...point(2)]] },
  Q: { takes: 'xyxy', steps: (_, point) => [['Q', ...point(0), ...point(2)]] },
  T: { takes: 'xy', steps: (pen, point) => [['Q', ...mirrored(pen, 'Q'), ...point(0)]] },
  A: {
    takes: 'nnnffxy',
    steps: ({ at }, point, [, , rotation = 0, large, sweep]) =>
      arcToCubics(at, point(5), { radii: point(0), rotation, large: large !== 0, sweep: sweep !== 0 }),
  },
  Z: { takes: '', steps: () => [['Z']] },
}

/** SVG path data as absolute moves, lines and curves. Null when any of it can't be read. */
export function parsePathData(data: string): PathSegment[] | null {
  // Kept last first, so that the next one is cheap to take.
  const tokens = (data.match(/[mlhvcsqtaz]|[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?/gi) ?? []).reverse()
  const segments: PathSegment[] = []
  let pen: Pen = { at: [0, 0], start: [0, 0] }
  let letter = ''
  while (tokens.length > 0) {
    if (/^[a-z]/i.test(tokens.at(-1) ?? '')) letter = tokens.pop() ?? ''
    const name = letter.toUpperCase()
    const command = commands[name]
    const numbers = command && takeNumbers(tokens, command.takes, letter === name ? [0, 0] : pen.at)
    if (!command || !numbers) return null
    const steps = command.steps(pen, i => [numbers[i] ?? 0, numbers[i + 1] ?? 0], numbers)
    segments.push(...steps)
    pen = steps.reduce(moved, pen)
    if (name === 'A') pen.control = undefined
    // Further numbers repeat a command, but after a move they draw lines, and after a close they are a fault.
    letter = { M: 'L', m: 'l', Z: '', z: '' }[letter] ?? letter
  }
  return segments.length > 0 ? segments : null
}

function takeNumbers(tokens: string[], kinds: string, [x, y]: Point): number[] | null {
  const numbers = [...kinds].map(kind => {
    const token = tokens.pop() ?? 'none'
    // Minified icons write their flags without a space after them.
    if (kind === 'f' && /^[01]\.?\d/.test(token)) {
      tokens.push(token.slice(1))
      return Number(token[0])
    }
    return Number(token) + (kind === 'x' ? x : kind === 'y' ? y : 0)
  })
  return numbers.every(Number.isFinite) ? numbers : null
}

function moved({ start }: Pen, step: PathSegment): Pen {
  if (step[0] === 'Z') return { at: start, start }
  if (step[0] === 'C') return { at: [step[5], step[6]], start, control: { of: 'C', at: [step[3], step[4]] } }
  if (step[0] === 'Q') return { at: [step[3], step[4]], start, control: { of: 'Q', at: [step[1], step[2]] } }
  const at: Point = [step[1], step[2]]
  return { at, start: step[0] === 'M' ? at : start }
}

function mirrored({ at, control }: Pen, kind: 'C' | 'Q'): Point {
  return control?.of === kind ? [2 * at[0] - control.at[0], 2 * at[1] - control.at[1]] : at
}
