import { lookUp } from '../../shared/basics/look-up'
import { namedColors } from '../../shared/basics/named-colors'
import { ellipsize } from '../../shared/basics/values'
import { translate } from '../../shared/texts/translate'
import { ToolInputError } from '../../shared/tools/tool-failure'

const chineseSizes: Record<string, number> = {
  ...{ 初号: 42, 小初: 36, 一号: 26, 小一: 24, 二号: 22, 小二: 18, 三号: 16, 小三: 15 },
  ...{ 四号: 14, 小四: 12, 五号: 10.5, 小五: 9, 六号: 7.5, 小六: 6.5 },
}

/** The points of a letter's size that is called as in Chinese. */
export const pointsOfChinese = (size: string) => lookUp(chineseSizes, size.replace(/^(小.)号$/, '$1'))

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

const otherSides: Record<string, string> = { start: 'left', end: 'right', middle: 'center', centre: 'center' }

/** "center" for "middle". */
export const sideOf = (value: string) => lookUp(otherSides, value) ?? value

/** `possible` tells the model what it could have written. */
export function refuseStyle(written: string, possible: string): never {
  throw new ToolInputError(translate('看不懂 {0}。可以用：{1}', ellipsize(written.trim(), 200), possible))
}

/** What stands there may be a formula with lists: {1,2}. */
export const inBraces = String.raw`\{((?:[^{}]|\{[^{}]*\})*)\}`

/**
 * `h1, li {size: 12pt}` or `"Total due" {bold}`: what a text of a user's file is to look like, or what is to be done with
 * it. "Dear {name}" is a text.
 */
export const orderForm = String.raw`("[^\n{}]*" *(?=\{)|(?:[a-z@*][\w ,.:#@*-]*(?=\{)|[A-Z.#][\w ,.:#@*-]*(?=\{[^{}]*:)))${inBraces}`
const orderLine = new RegExp(String.raw`^\s*(?:${orderForm}[\s;,]*)+$`)

/** Where a line isn't known as an order, it must not become a text. */
export const isOrder = (line: string) => orderLine.test(line)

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
