import { lookUp } from '../../shared/basics/look-up'
import { attributeOf, walkXml } from '../../shared/office/xml'
import { translate } from '../../shared/texts/translate'
import { FieldCommands } from './word/field-commands'

/** What a paragraph says of its place in a list, as it is written. What it leaves open comes from its style. */
export interface ListPlace {
  style?: string | undefined
  list?: string | undefined
  level?: string | undefined
}

export interface TextLine {
  text: string
  /** Where it begins a paragraph of a Word file: one that was taken out has no place in a list. */
  begins?: ListPlace
}

/** Counts what is read. */
interface Budget {
  take(characters: number): void
  readonly isSpent: boolean
}

const signs: Record<string, string> = { 'w:tab': '\t', 'w:noBreakHyphen': '-' }
const lineBreaks = new Set(['w:br', 'w:cr', 'a:br'])
const drawings = new Set(['w:drawing', 'w:pict', 'w:object'])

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
 * Text that was taken out or moved away, older looks, and the settings of a paragraph, which name its tab stops. The
 * second form of a drawing repeats what the first one holds.
 */
const leftOut = new Set(['w:del', 'w:moveFrom', 'w:pPr', 'w:rPrChange', 'mc:Fallback'])

const listPlaces: Record<string, keyof ListPlace> = { 'w:pStyle': 'style', 'w:numId': 'list', 'w:ilvl': 'level' }

/** The lines of every paragraph in a part of a Word file ("w") or of slides ("a"), those in tables and text boxes too. */
export function textLines(xml: string, kind: 'w' | 'a', budget?: Budget): TextLine[] {
  const paragraphs: TextLine[][] = []
  /** One may hold a text box with others. */
  const open: TextLine[][] = []
  /** Whether each run that is open is struck out. */
  const struck: boolean[] = []
  /** Whether each drawing that is open has told of its picture. */
  const drawn: boolean[] = []
  const commands = new FieldCommands()
  let skipped = 0
  /** Of the paragraph whose settings are open. */
  let settings: TextLine | undefined
  /** A paragraph whose end was taken out goes on in the next one, if that follows at once. */
  const endless = new Set<TextLine[]>()
  let waiting: TextLine[] | undefined
  let words: string | undefined
  /** The sign of a sum or the like in a formula. One that isn't named is an integral. */
  let operator = ''

  const add = (text = '', isStruck = false) => {
    const line = open.at(-1)?.at(-1)
    if (!line || !text || commands.areRead) return
    budget?.take(text.length)
    if (!isStruck) line.text += text
    // A text is kept in many pieces, which one pair of marks holds together.
    else line.text = `${line.text.endsWith('~~') ? line.text.slice(0, -2) : `${line.text}~~`}${text}~~`
  }

  walkXml(xml, {
    open(name, attributes) {
      if (name === 'w:pPr' && !skipped) settings = open.at(-1)?.[0]
      if (settings && skipped === 1) {
        const place = lookUp(listPlaces, name)
        if (name === 'w:del') {
          delete settings.begins
          endless.add(open.at(-1) ?? [])
        } else if (place && settings.begins) settings.begins[place] = attributeOf(attributes, 'w:val')
      }
      if (leftOut.has(name)) skipped++
      if (skipped) return
      const above = waiting
      waiting = undefined
      if (name === `${kind}:p`) {
        const lines: TextLine[] = above ?? [{ text: '' }]
        if (kind === 'w' && lines[0]) lines[0].begins = {}
        if (!above) paragraphs.push(lines)
        open.push(lines)
      } else if (name === `${kind}:r`) struck.push(false)
      else if (name === 'a:rPr' && struck.length > 0)
        struck[struck.length - 1] = /^(sng|dbl)/.test(attributeOf(attributes, 'strike') ?? '')
      else if ((name === 'w:strike' || name === 'w:dstrike') && struck.length > 0)
        struck[struck.length - 1] = !/^(0|false|off)$/.test(attributeOf(attributes, 'w:val') ?? '')
      else if (name === `${kind}:t` || name === 'm:t') words = ''
      else if (name === 'w:fldChar') commands.pass(attributeOf(attributes, 'w:fldCharType'))
      else if (name === 'm:naryPr') operator = '∫'
      else if (name === 'm:chr') operator = attributeOf(attributes, 'm:val') ?? ''
      else if (drawings.has(name)) drawn.push(false)
      else if (kind === 'w' && (name === 'a:blip' || name === 'v:imagedata')) {
        if (drawn.at(-1) !== false) return
        drawn[drawn.length - 1] = true
        add(translate('[图片]'))
      } else if (lineBreaks.has(name) && !commands.areRead) open.at(-1)?.push({ text: '' })
      else add(lookUp(signs, name) ?? lookUp(formulaMarks, name)?.[0])
    },
    text(text) {
      if (words !== undefined) words += text
    },
    close(name) {
      if (leftOut.has(name)) skipped--
      if (skipped) return
      settings = undefined
      waiting = undefined
      if (name === `${kind}:p`) {
        const lines = open.pop()
        commands.endParagraph()
        if (lines && endless.delete(lines)) waiting = lines
      } else if (name === `${kind}:t` || name === 'm:t') {
        add(words?.replace(/[\r\n]+/g, ' '), name !== 'm:t' && struck.at(-1))
        words = undefined
      } else if (name === `${kind}:r`) struck.pop()
      else if (drawings.has(name)) drawn.pop()
      else add(name === 'm:naryPr' ? operator : lookUp(formulaMarks, name)?.[1])
    },
    isDone: () => budget?.isSpent === true,
  })
  return paragraphs.flat()
}
