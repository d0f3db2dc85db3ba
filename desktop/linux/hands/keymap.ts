import { call, type X11 } from '../x11'

/** How a symbol is typed. */
export interface Stroke {
  code: number
  shifted: boolean
}

/** From here on there are only media keys, and between them codes that no key uses. */
const firstRareCode = 136
/** On the number pad, what Shift does depends on Num Lock. */
const onNumberPad = (symbol: number) => symbol >= 0xff80 && symbol <= 0xffbd
/** No media key stands for a character: a predecessor was killed before it took the code back. */
const isLeftover = (symbol: number) => symbol >> 24 === 1

/** The keyboard's layout. What it lacks, such as Chinese, is lent to the unused codes. */
export class Keymap {
  /** The symbols of each code. */
  private rows = new Map<number, number[]>()
  private strokes = new Map<number, Stroke>()
  private spare: number[] = []
  /** In the order of `spare`. */
  private lent: number[] = []

  constructor(private readonly x11: X11) {}

  /** The user may change the layout at any time. */
  async read(): Promise<void> {
    const { client } = this.x11
    const { min_keycode: first, max_keycode: last } = client.display
    const rows = await call<number[][]>(done => client.GetKeyboardMapping(first, last - first + 1, done))
    this.rows = new Map(rows.map((row, i) => [first + i, row]))
    if (!this.lent.every((symbol, i) => this.rows.get(this.spare[i] ?? 0)?.[0] === symbol)) this.lent = []
    if (this.hasLent) return
    const isUnused = (row: number[]) => row.every(symbol => symbol === 0 || isLeftover(symbol))
    this.spare = [...this.rows].flatMap(([code, row]) => (code >= firstRareCode && isUnused(row) ? code : []))
    this.strokes = new Map()
    for (const level of [0, 1]) {
      for (const [code, { [level]: symbol }] of this.rows) {
        if (!symbol || this.strokes.has(symbol) || this.spare.includes(code)) continue
        if (level === 0 || !onNumberPad(symbol)) this.strokes.set(symbol, { code, shifted: level === 1 })
      }
    }
  }

  strokeOf(symbol: number): Stroke | undefined {
    const code = this.spare[this.lent.indexOf(symbol)]
    return code === undefined ? this.strokes.get(symbol) : { code, shifted: false }
  }

  get hasLent(): boolean {
    return this.lent.length > 0
  }

  /**
   * Lends codes to the first of these that lack one, in place of all that had them. It is one change, with the keys in
   * between as they are: after each, every program reads the layout again, and a window manager stands still for it.
   */
  lend(symbols: number[]): void {
    const [first, last] = [this.spare[0], this.spare.at(-1)]
    if (first === undefined || last === undefined) return
    this.lent = [...new Set(symbols)].filter(symbol => !this.strokes.has(symbol)).slice(0, this.spare.length)
    const rows = [...this.rows]
      .filter(([code]) => code >= first && code <= last)
      .map(([code, row]) => {
        const place = this.spare.indexOf(code)
        return place < 0 ? row : row.map((_, column) => (column < 2 ? (this.lent[place] ?? 0) : 0))
      })
    this.x11.client.ChangeKeyboardMapping(first, rows[0]?.length ?? 0, rows.flat())
  }
}
