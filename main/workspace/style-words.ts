import { lookUp } from '../../shared/look-up'
import { namedColors } from '../../shared/named-colors'

/** Six digits; empty for none, and `undefined` for what is no colour. */
export function colorOf(value: string): string | undefined {
  const text = value.toLowerCase().replace(/\s+/g, '')
  if (/^(?:none|transparent|auto)$/.test(text)) return ''
  const [, ...parts] = /^rgba?\((\d+),(\d+),(\d+)/.exec(text) ?? []
  if (parts.length > 0)
    return parts
      .map(part => Math.min(255, Number(part)).toString(16).padStart(2, '0'))
      .join('')
      .toUpperCase()
  const named = lookUp(namedColors, text) ?? text
  const short = /^#([\da-f]{3})$/i.exec(named)?.[1]
  return (short ? short.replace(/./g, '$&$&') : /^#([\da-f]{6})(?:ff)?$/i.exec(named)?.[1])?.toUpperCase()
}

/** Whether the value of a switch turns it on. */
export const yes = (value: string) => !/^(?:none|normal|no|false|nowrap|400)$/.test(value)

export type Words = [name: string, value: string][]

/** A format may hold a semicolon: "0;[Red]-0". What follows it has no name then. */
export function declarationsIn(body: string): Words {
  const words: Words = []
  for (const piece of body.split(';')) {
    const [, name = '', value = ''] = /^\s*([a-z-]+)\s*(?::\s*([\s\S]*))?$/.exec(piece) ?? []
    const last = words.at(-1)
    if (name) words.push([name, value.trim()])
    else if (piece.trim() && last) last[1] += `;${piece}`
  }
  return words
}
