import type { PdfFigure } from '../../../../shared/slides/jobs'
import { type Area, heightOf, overlapOf, spanAround, widthOf } from './boxes'
import { namesColumns } from './rows'
import { isTableRow, type PdfTextLine, type Type } from './text-lines'

export interface Caption extends Area, Pick<PdfFigure, 'kind' | 'label'> {
  /** What the caption is known by: "Fig. 3" and "Fig 3" are one. */
  key: string
  text: string
  lines: PdfTextLine[]
}

// What captions begin with in papers of many countries.
const figure =
  'Figure Exhibit Chart Scheme Plate Map Mapa Abbildung Figura Figur Figuur Afbeelding Gráfico Grafico Ilustración Illustration Rysunek Rycina Wykres Obrázek Obrázok Graf Slika Рисунок Фигура Слика Σχήμα Εικόνα Şekil Hình Kuva Joonis Gambar 그림 图 圖 図 איור شكل الشكل شکل รูปที่ चित्र'
const table =
  'Table Tabelle Tableau Tabela Tabla Tabella Tabell Tabel Tabulka Tabuľka Tablica Cuadro Quadro Таблица Таблиця Табела Πίνακας Tablo Çizelge Bảng Taulukko Taula 표 表 טבלה جدول الجدول ตารางที่ तालिका'
const shortTable = 'Tab Tabl Табл'
const rightToLeft = `${figure} ${table}`.split(' ').filter(word => /[\u0590-\u08ff]/.test(word))
const anyOf = (words: string) => [...new Set(words.split(' ').flatMap(one => [one, one.toUpperCase()]))].join('|')
/** On the next page of a table. */
const tableAgain = /^(?:(?:Продолжение|Окончание)\s+таблицы|[续續]表)/
const word = String.raw`(?:(?:Extended\s+Data|Supplementary|Supporting|Appendix)\s+)?(?:${tableAgain.source.slice(1)}|(?:Fig|FIG)\.?|${anyOf(figure)}|${anyOf(table)}|(?:${anyOf(`${shortTable} Abb Rys Ryc Obr Рис Фиг`)})\.)`
/** Word sets a hyphen of its own. */
const dash = '[.\\-‐-–]'
const number = String.raw`(?:\p{Lu}?${dash}?\p{Nd}+(?:${dash}\p{Nd}+)*[a-z]?|[IVX]+(?:${dash}\d+)*|[A-Z]\.[IVX]+)(?!\p{Nd}|${dash}\p{Nd})`
/** "3. ábra" */
const numberFirst = String.raw`\d+(?:\.\d+)*\.?\s*(?:ábra|táblázat|attēls|tabula|pav\.|lentelė|irudia|taula)(?!\p{L})`
/** "Fig. 3 shows …" begins a sentence, not a caption. */
const afterLabel = String.raw`\s*[|.:：、｜)](?![a-z\d])|\s*[–—]|\s+-\s|\s+(?:[\p{Lu}\p{Lo}"“‘(\[#]|\d\p{Lu})|(?<=[图圖図表]\s*[\d.\-–]+)\s*[.:：、]?\s*(?:\p{Lo}|\p{L}{2})|\s*$`
/** Stretched lines have gaps between their characters. */
const chineseVerb = '提供 列出 列举 给出 显示了 展示了 说明了 描述了 所示'
  .split(' ')
  .map(verb => [...verb].join(String.raw`\s*`))
  .join('|')
const verb =
  '(?:shows?|is|are|was|gives?|has|can|illustrates?|presents?|contains?|lists?|compares?|displays?|depicts?|zeigt|ist)\\b'
/** "Figure 3 (page 6) shows …" */
const sentence = String.raw`\s*\([^)]*\)\s+${verb}|\s*(?:${chineseVerb})`
/** "図 3 は…", not "図 3 はじめに" */
const particle = String.raw`\s*(?:では|には|から|のよう|[はがをにのとも])(?!\p{Script=Hiragana})`
const captionPattern = new RegExp(
  String.raw`^\s*(${word}\s*${number}|${numberFirst})(?!${sentence}|${particle})(?=${afterLabel})`,
  'u',
)
/** "Table 2 de novo genome": in other type than the sentences of the text. */
const smallPattern = new RegExp(String.raw`^\s*(${word}\s*${number})\s+(?!${verb})\p{Ll}`, 'u')
const tablePattern = new RegExp(
  String.raw`^\s*(?:[A-Z][a-z ]+)?(?:${anyOf(`${table} ${shortTable}`)})|^[\d.\s]+(?:t[áa]|lent)`,
)

/** In lines that run from the right, the label stands there, with its letters in the order of the page or of reading. */
const labelAtRight = /^(.*?)([.:]?)\s*(\p{Nd}(?:[\p{Nd}.\-–]*\p{Nd})?)\s*([\u0590-\u08ff\ufb1d-\ufefc]+)\s*$/u

function fromRight(text: string): string {
  const [, rest = '', mark = '', number = '', letters] = labelAtRight.exec(text) ?? []
  if (letters === undefined) return text
  const word = letters.normalize('NFKC')
  const read = [word, [...word].reverse().join('')].find(one => rightToLeft.includes(one))
  return read ? `${read} ${number}${mark} ${rest}` : text
}

/** Letters that are set apart are read as words: "F i g u r e 3". */
function wordsOf({ text }: Pick<PdfTextLine, 'text'>): string {
  const words = text.trim().split(/\s+/)
  const isSpaced = words.length > 5 && text.length < 2.8 * words.length
  return fromRight(isSpaced ? words.join('').replace(/(?<=\p{L})(?=\d)/u, ' ') : text)
}

export const isCaption = (line: PdfTextLine) => captionPattern.test(wordsOf(line))
/** That depends on the type of the text, which a page alone doesn't tell. */
export const mayBeCaption = (line: PdfTextLine) => isCaption(line) || smallPattern.test(wordsOf(line))
/** Of captions. */
export const namesTable = (line: Pick<PdfTextLine, 'text'>) => tablePattern.test(wordsOf(line))

const continuing =
  /(?:contin[uú]|fortse|suite|segue|sigue|продолж).{0,25}(?:page|seite|p[áa]gina|страниц)|[次前]のページ|[上下]一?[页頁]|\((?:cont(?:inued|\.|inuación)|fortsetzung|suite|続き|[续續])\)/i

/** "Table 3 – continued from previous page", "continues on next page" */
export const isContinuing = ({ text }: Pick<Caption, 'text'>) => text.length < 80 && continuing.test(text)

/** An entry in the list of figures. */
const listed = /(?:\.\s*){4,}\d*\s*$/

/** Larger words are a heading. */
function labelOf(line: PdfTextLine, { bodySize, textFonts }: Type): string | undefined {
  if (line.size > 1.3 * bodySize || listed.test(line.text)) return undefined
  const words = wordsOf(line)
  const isText = line.size > 0.95 * bodySize && textFonts.has(line.font)
  const label = (captionPattern.exec(words) ?? (isText ? null : smallPattern.exec(words)))?.[1]
  return label
    ?.replace(tableAgain, words => (words.endsWith('表') ? '表' : 'Таблица'))
    .replace(/\s+/g, ' ')
    .replace(/(Fig|FIG) /, 'Fig. ')
}

export function findCaptions(lines: readonly PdfTextLine[], drawings: readonly Area[], type: Type): Caption[] {
  const rules = drawings.filter(({ x0, y0, x1, y1 }) => y1 - y0 < 3 && x1 - x0 > 30)
  const taken = new Set<PdfTextLine>()
  return lines.flatMap((first, i) => {
    const label = labelOf(first, type)
    if (
      !label ||
      taken.has(first) ||
      goesOn(first, lines.slice(Math.max(0, i - 8), i), rules) ||
      isListed(first, lines)
    )
      return []
    const own = linesOf(first, lines, rules, type)
    if (own.some(({ text }) => listed.test(text))) return []
    for (const line of own) taken.add(line)
    return {
      ...spanAround(own),
      y0: first.y0,
      y1: Math.max(...own.map(({ y1 }) => y1)),
      lines: own,
      label,
      kind: namesTable({ text: label }) ? 'table' : 'figure',
      key: label.toLowerCase().replace(/\s|\.(?!\d)/g, ''),
      text: own.map(wordsOf).join(' ').replace(/\s+/g, ' ').trim().slice(0, 220),
    }
  })
}

/** "… as shown in" at the end of a line, and "Figure 3. The next …" at the start of the next. */
function goesOn(line: PdfTextLine, before: readonly PdfTextLine[], rules: readonly Area[]): boolean {
  return before.some(
    last =>
      last.font === line.font &&
      Math.abs(last.size - line.size) < 0.1 &&
      line.base - last.base > 0.9 * last.size &&
      line.base - last.base < 2.1 * last.size &&
      line.x0 - last.x0 < 2 &&
      line.x0 - last.x0 > -4 * last.size &&
      last.x1 > line.x1 - 3 &&
      last.text.length > 25 &&
      !/[.:!?。]\s*$/.test(last.text) &&
      !rules.some(rule => rule.y0 > last.base && rule.y1 < line.base && overlapOf(rule, line) > 0) &&
      // The last row of a table stands so too.
      !before.some(
        cell =>
          cell !== last &&
          Math.abs(cell.base - last.base) < 1 &&
          (overlapOf(cell, last) > -60 || cell.text.length < 15),
      ),
  )
}

/** In a list of figures, the number of a page stands at the right. */
function isListed(caption: PdfTextLine, lines: readonly PdfTextLine[]): boolean {
  const row = lines.filter(line => Math.abs(line.base - caption.base) < 1 && line.x0 > caption.x1)
  const isLast = /\s\d+$/.test(caption.text) && caption.wideGaps > 0
  return isLast || (row.length > 0 && row.every(({ text }) => /^[\s.\d]+$/.test(text)))
}

const mention = new RegExp(String.raw`(?<!\p{L})(?:${word})\s*(\p{Nd}+(?:${dash}\p{Nd}+)*)`, 'gu')

/** What a line names, in a caption or in a sentence, and after how many letters. */
export const labelsIn = (line: PdfTextLine, bodySize = line.size) =>
  [...line.text.matchAll(mention)].map(({ 0: label, 1: number = '', index: place }) => ({
    label: label.replace(/\s+/g, ' '),
    kind: namesTable({ text: label }) ? ('table' as const) : ('figure' as const),
    number,
    place,
    isLarge: place === 0 && line.size > 1.3 * bodySize && isCaption(line) && !listed.test(line.text),
  }))

export const numberIn = (label: string) => /^\d[\d.]*\d|^\d|[\dIVX][\dIVX.\-‐-–]*$/.exec(label)?.[0]

/** A label may stand apart from its words. */
const isRestOf = (label: PdfTextLine, line: PdfTextLine) =>
  !/[\p{L}\d]/u.test(label.text.replace(captionPattern, '')) &&
  Math.abs(line.base - label.base) < 1 &&
  line.x0 > label.x1 &&
  line.x0 - label.x1 < 3 * label.size

/** Whether a row begins where the next line of a caption does, or stands in its middle. */
function goesUnder(row: readonly PdfTextLine[], own: readonly PdfTextLine[]): boolean {
  // A stretched line may have been read in parts.
  const lastRow = own.filter(({ base }) => Math.abs(base - (own.at(-1)?.base ?? base)) < 1)
  const [{ x0, x1 }, last] = [spanAround(row), spanAround(lastRow)]
  const isHanging = own.length === 1 && x0 > last.x0 && x0 < last.x0 + 0.4 * widthOf(last)
  const isInMiddle = Math.abs(x0 + x1 - last.x0 - last.x1) < 4 && (row.length === 1 || x0 > last.x0)
  return Math.abs(x0 - last.x0) < 2 || isInMiddle || isHanging
}

function linesOf(first: PdfTextLine, lines: readonly PdfTextLine[], rules: readonly Area[], type: Type): PdfTextLine[] {
  const own = [first]
  let last = first
  const later = lines.slice(lines.indexOf(first) + 1)
  /** In the column beside it. */
  const isInText = (line: PdfTextLine) =>
    lines.some(one => one !== last && Math.abs(one.base - last.base) < 3 && Math.abs(one.x0 - line.x0) < 2)
  for (const line of later) {
    const label = labelOf(line, type)
    // The same in a second language.
    const isAgain =
      label !== undefined &&
      line.base > last.base &&
      numberIn(label) === numberIn(labelOf(first, type) ?? '') &&
      namesTable(line) === namesTable(first)
    if (own.length === 13 || line.y0 - last.y1 > (isAgain ? 1.5 : 0.7) * last.size) break
    const isBeside = overlapOf(line, spanAround(own)) < -4
    if (isBeside && !(last === first && isRestOf(first, line))) continue // of the column beside it
    if (rules.some(rule => rule.y0 > last.base && rule.y1 < line.base && overlapOf(rule, line) > 0)) break
    const isFull = Math.abs(line.x0 - last.x0) < 2 && Math.abs(line.x1 - last.x1) < 2 // formulas have gaps too
    const isCode = type.codeFonts.has(line.font) && !type.codeFonts.has(first.font)
    // A listing under it stands apart from its lines, or is longer than the last.
    const isNext = line.base - last.base < 1.35 * last.size && line.x1 < last.x1 + 3
    if (isCode && !isFull && !isNext && line.base > last.base) break
    if (isAgain) {
      own.push(line)
      last = line
      continue
    }
    // Words of another size are what follows it closely: running text, or the head of its table.
    // Small capitals are so only in part.
    const isOther = [line.size - last.size, heightOf(line) - heightOf(last)].every(
      difference => Math.abs(difference) > (isNext ? 0.15 : 0.08) * last.size,
    )
    if (label || (line.base > last.y1 && isOther)) break
    const row = later.filter(
      other =>
        Math.abs(other.base - line.base) <= 1 &&
        overlapOf(other, spanAround(own)) > -60 &&
        (other === line || !isInText(other)),
    )
    const isRuled = rules.some(
      rule => rule.y0 > line.base && rule.y0 < line.y1 + 0.5 * line.size && overlapOf(rule, line) > 0,
    )
    const isHead =
      (row.length > 1 && row.every(({ font }) => font !== last.font)) ||
      (isRuled && !goesUnder(row, own)) ||
      namesColumns(line, [...row, ...later.filter(({ base }) => base > line.y1)])
    if (line.base > last.y1 && !isFull && (isHead || isTableRow(...row))) break
    own.push(line)
    if (/\p{L}{2}/u.test(line.text)) last = line // not a sign of a formula, which may stand higher
  }
  return own
}
