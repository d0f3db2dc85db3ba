import { lookUp } from '../basics/look-up'
import { translate } from '../texts/translate'
import { FieldCommands } from './field-commands'
import { attributeOf, type TagPlace, walkXml } from './xml'

/** A piece of a document's text, and the markup that holds it. */
export interface TextPiece extends TagPlace {
  text: string
  /** Stands for a picture or a formula, or marks what is struck out: it stays or goes, but can't be typed. */
  isSign?: boolean
  /** Word writes it itself. */
  isField?: boolean
  /** It lies between runs. Words that come there need one, and look like those at this place. */
  lookAt?: number
}

/** What a paragraph says of its place in a list, as it is written. What it leaves open comes from its style. */
export interface ListPlace {
  style?: string | undefined
  list?: string | undefined
  level?: string | undefined
}

export interface TextLine {
  pieces: TextPiece[]
  /** The mark of its paragraph, or a line break. One that wasn't read to the end has none. */
  end?: TagPlace
  isBroken?: boolean
  /** Where it begins a paragraph of a Word file: one that was taken out has no place in a list. */
  begins?: ListPlace
}

export const textOf = (pieces: readonly TextPiece[]) => pieces.map(({ text }) => text).join('')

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

/**
 * The lines of every paragraph in a part of a Word file ("w") or of slides ("a"), those in tables and text boxes too.
 * Whoever reads or changes a document knows its text from here.
 */
export function textLines(xml: string, kind: 'w' | 'a', budget?: Budget): TextLine[] {
  const paragraphs: TextLine[][] = []
  /** One may hold a text box with others. */
  const open: TextLine[][] = []
  const runs: { start: number; isStruck: boolean; end?: TextPiece }[] = []
  const drawn: { start: number; picture?: TextPiece }[] = []
  const commands = new FieldCommands()
  let skipped = 0
  /** Of the paragraph whose settings are open. */
  let settings: TextLine | undefined
  /** A paragraph whose end was taken out goes on in the next one, if that follows at once. */
  const endless = new Set<TextLine[]>()
  let waiting: TextLine[] | undefined
  let words: { start: number; text: string } | undefined
  let formula: TextPiece | undefined
  /** The sign of a sum or the like in a formula. One that isn't named is an integral. */
  let operator = ''

  const add = (piece: TextPiece) => {
    if (commands.areRead) return
    budget?.take(piece.text.length)
    if (formula) formula.text += piece.text
    else open.at(-1)?.at(-1)?.pieces.push(piece)
  }
  /** A text is kept in many pieces, which one pair of marks holds together. */
  const strike = (piece: TextPiece, run: (typeof runs)[number]) => {
    const pieces = open.at(-1)?.at(-1)?.pieces
    const last = pieces?.at(-1)
    if (last?.isSign && last.text === '~~') pieces?.pop()
    else {
      const place = run.end
        ? { start: piece.start, end: piece.start }
        : { start: run.start, end: run.start, lookAt: piece.start }
      add({ ...place, text: '~~', isSign: true })
    }
    add(piece)
    run.end = { start: piece.end, end: piece.end, text: '~~', isSign: true }
    add(run.end)
  }
  const edge = (at: number, isInRun: boolean) => add({ start: at, end: at, text: '', ...(!isInRun && { lookAt: at }) })
  const field = (mark: string | undefined, { start, end }: TagPlace, isInRun = true) => {
    // Words may come before and behind a field.
    if (mark === 'begin') edge(start, isInRun)
    commands.pass(mark)
    if (mark === 'end') edge(end, isInRun)
  }

  walkXml(xml, {
    open(name, attributes, place) {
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
      const run = runs.at(-1)
      const paragraph = open.at(-1)
      const above = waiting
      waiting = undefined
      if (name === `${kind}:p`) {
        const lines: TextLine[] = above ?? [{ pieces: [] }]
        if (kind === 'w') Object.assign(lines[0] ?? {}, { begins: {} })
        const last = lines.at(-1)
        if (last && !textOf(last.pieces)) last.pieces = []
        if (!above) paragraphs.push(lines)
        open.push(lines)
      } else if (name === `${kind}:r`) runs.push({ start: place.start, isStruck: false })
      else if (name === 'a:rPr' && run) run.isStruck = /^(sng|dbl)/.test(attributeOf(attributes, 'strike') ?? '')
      else if ((name === 'w:strike' || name === 'w:dstrike') && run)
        run.isStruck = !/^(0|false|off)$/.test(attributeOf(attributes, 'w:val') ?? '')
      else if (name === `${kind}:t` || name === 'm:t') words = { start: place.start, text: '' }
      else if (name === 'w:fldChar') field(attributeOf(attributes, 'w:fldCharType'), place)
      else if (name === 'w:fldSimple') {
        field('begin', place, false)
        field('separate', place)
      } else if (name === 'm:oMath') {
        const piece = { ...place, text: '', isSign: true, lookAt: place.start }
        add(piece)
        formula = piece
      } else if (name === 'm:naryPr') operator = '∫'
      else if (name === 'm:chr') operator = attributeOf(attributes, 'm:val') ?? ''
      else if (drawings.has(name)) drawn.push({ start: place.start })
      else if (kind === 'w' && (name === 'a:blip' || name === 'v:imagedata')) {
        const drawing = drawn.at(-1)
        if (!drawing || drawing.picture) return
        drawing.picture = { start: drawing.start, end: place.end, text: translate('[图片]'), isSign: true }
        add(drawing.picture)
      } else if (lineBreaks.has(name) && paragraph && !commands.areRead) {
        Object.assign(paragraph.at(-1) ?? {}, { end: place, isBroken: true })
        paragraph.push({ pieces: [] })
      } else {
        const text = lookUp(signs, name) ?? lookUp(formulaMarks, name)?.[0]
        if (text) add({ ...place, text })
      }
    },
    text(text) {
      if (words) words.text += text
    },
    close(name, place) {
      if (leftOut.has(name)) skipped--
      if (skipped) return
      settings = undefined
      waiting = undefined
      const run = runs.at(-1)
      if (name === `${kind}:p`) {
        const lines = open.pop()
        const line = lines?.at(-1)
        commands.endParagraph()
        if (!lines || !line) return
        line.end = place
        if (endless.delete(lines)) waiting = lines
        const at = place.start
        if (line.pieces.length === 0) line.pieces.push({ start: at, end: at, text: '', lookAt: at })
      } else if (name === `${kind}:t` || name === 'm:t') {
        const text = words?.text.replace(/[\r\n]+/g, ' ')
        const piece = { start: words?.start ?? 0, end: place.end, text: text ?? '', isField: commands.areOpen }
        words = undefined
        if (!text) return
        if (run?.isStruck && !formula && !commands.areRead) strike(piece, run)
        else add(piece)
      } else if (name === `${kind}:r`) {
        const last = open.at(-1)?.at(-1)?.pieces.at(-1)
        if (run?.end && run.end === last)
          Object.assign(last, { lookAt: last.start - 1, start: place.end, end: place.end })
        runs.pop()
      } else if (name === 'w:fldSimple') field('end', place, false)
      else if (name === 'm:oMath') {
        if (formula) formula.end = place.end
        formula = undefined
      } else if (drawings.has(name)) {
        const picture = drawn.pop()?.picture
        if (picture) picture.end = place.end
      } else {
        const text = name === 'm:naryPr' ? operator : lookUp(formulaMarks, name)?.[1]
        if (text) add({ ...place, text })
      }
    },
    isDone: () => budget?.isSpent === true,
  })
  return paragraphs.flat()
}
