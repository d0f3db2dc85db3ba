import { lookUp } from '../../shared/basics/look-up'
import { FieldCommands } from '../../shared/office/field-commands'
import { attributeOf, walkXml } from '../../shared/office/xml'
import { translate } from '../../shared/texts/translate'
import type { TextBudget } from './text-budget'

const signs: Record<string, string> = {
  'w:tab': '\t',
  'w:br': '\n',
  'w:cr': '\n',
  'a:br': '\n',
  'w:noBreakHyphen': '-',
}

/** What stands around the parts of a formula, as in TeX, which models read best. */
const formulaMarks: Record<string, [string, string]> = {
  'm:f': ['\\frac', ''],
  'm:num': ['{', '}'],
  'm:den': ['{', '}'],
  'm:sup': ['^{', '}'],
  'm:sub': ['_{', '}'],
  'm:rad': ['\\sqrt', ''],
  'm:deg': ['[', ']'],
  'm:e': ['{', '}'],
  'm:d': ['(', ')'],
}

/**
 * Text that was taken out or moved away, and the settings of a paragraph, which name its tab stops. The second form of a
 * drawing repeats what the first one holds.
 */
const leftOut = new Set(['w:del', 'w:moveFrom', 'w:pPr', 'mc:Fallback'])

/**
 * The text of every paragraph in a part of an Office file, those in tables and text boxes too. A Word document ("w")
 * also tells where it has pictures; slides ("a") don't.
 */
export function paragraphLines(xml: string, kind: 'w' | 'a', budget: TextBudget): string[] {
  const lines: string[] = []
  /** Places of the paragraphs that are open: one may hold a text box with others. */
  const open: number[] = []
  let skipped = 0
  let reading = false
  /** An old price, say. */
  let struck = false
  let picture = false
  /** The sign of a sum or the like in a formula. One that isn't named is an integral. */
  let operator = ''
  const commands = new FieldCommands()
  const add = (text: string) => {
    const line = open.at(-1)
    if (line === undefined || skipped || commands.areRead) return
    lines[line] += text
    budget.take(text.length)
  }
  /** A text is kept in many pieces. */
  const strike = (text: string) => {
    const line = open.at(-1) ?? -1
    const isMore = lines[line]?.endsWith('~~')
    if (isMore && !skipped && !commands.areRead) lines[line] = lines[line]?.slice(0, -2) ?? ''
    add(`${isMore ? '' : '~~'}${text}~~`)
  }
  walkXml(xml, {
    open(name, attributes) {
      if (leftOut.has(name)) skipped++
      if (skipped) return
      if (name === `${kind}:p`) open.push(lines.push('') - 1)
      else if (name === `${kind}:r`) struck = false
      else if (name === 'a:rPr') struck = /^(sng|dbl)/.test(attributeOf(attributes, 'strike') ?? '')
      else if (name === 'w:strike' || name === 'w:dstrike')
        struck = !/^(0|false|off)$/.test(attributeOf(attributes, 'w:val') ?? '')
      else if (name === `${kind}:t` || name === 'm:t') reading = true
      else if (name === 'w:fldChar') commands.pass(attributeOf(attributes, 'w:fldCharType'))
      else if (name === 'm:naryPr') operator = '∫'
      else if (name === 'm:chr') operator = attributeOf(attributes, 'm:val') ?? ''
      else if (name === 'w:drawing' || name === 'w:pict') picture = false
      else if (kind === 'w' && !picture && (name === 'a:blip' || name === 'v:imagedata')) {
        picture = true
        add(translate('[图片]'))
      } else add(lookUp(signs, name) ?? lookUp(formulaMarks, name)?.[0] ?? '')
    },
    text: text => reading && (struck ? strike(text) : add(text)),
    close(name) {
      if (leftOut.has(name)) skipped--
      if (skipped) return
      if (name === `${kind}:p`) {
        open.pop()
        commands.endParagraph()
      } else if (name === `${kind}:t` || name === 'm:t') reading = false
      else add(name === 'm:naryPr' ? operator : (lookUp(formulaMarks, name)?.[1] ?? ''))
    },
    isDone: () => budget.isSpent,
  })
  return lines
}
