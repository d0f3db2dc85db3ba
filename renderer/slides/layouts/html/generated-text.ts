import { twoDigits } from '../../../../shared/basics/format'
import type { Style } from './reading'

/** The counters that can be seen from one place of a page, by name. Places that share one have the same object. */
export type Counters = Map<string, { value: number }>

/** Counts what an element's rules say: the browser shows the numbers, but doesn't tell them. */
export function countOn(counters: Counters, { display, counterReset, counterIncrement }: Style): Counters {
  if (display === 'none') return counters
  for (const [name, value] of numbersIn(counterReset)) counters.set(name, { value })
  for (const [name, by] of numbersIn(counterIncrement)) {
    const counter = counters.get(name) ?? { value: 0 }
    counter.value += by
    counters.set(name, counter)
  }
  return counters
}

function numbersIn(list: string): [name: string, value: number][] {
  return [...list.matchAll(/([^\s]+) (-?\d+)/g)].map(([, name = '', value]) => [name, Number(value)])
}

const pieces =
  /counters?\(([^\s,)]+)([^)]*)\)|\((?:"(?:\\.|[^"\\])*"|[^")])*\)|"((?:\\.|[^"\\])*)"|(?<!-)(open|close)-quote/g

/** The strings, quotation marks and counters of a `content` value, without what stands inside its other functions. */
export function generatedText(content: string, counters: Counters): string {
  const unescaped = (_: string, code?: string, character = '') =>
    code ? String.fromCodePoint(Number.parseInt(code, 16)) : character
  const texts = [...content.matchAll(pieces)].map(([, counter, look = '', text = '', quote]) => {
    if (quote) return quote === 'open' ? '“' : '”'
    if (!counter) return text.replace(/\\(?:([\da-f]{1,6}) ?|(.))/gi, unescaped)
    const value = counters.get(counter)?.value ?? 0
    return look.includes('leading-zero') ? twoDigits(value) : String(value)
  })
  return texts.join('')
}
