import type { PdfFigure } from '../../../../shared/slides/jobs'
import { type Area, around, heightOf, overlapOf, widthOf } from './boxes'
import type { PdfTextLine } from './text-lines'

export interface Caption extends Area, Pick<PdfFigure, 'kind' | 'label'> {
  /** What the caption is known by: "Fig. 3" and "Fig 3" are one. */
  key: string
  text: string
  lines: PdfTextLine[]
}

// What captions begin with in papers of many countries.
const figure =
  'Figure Exhibit Chart Scheme Plate Map Mapa Abbildung Figura Figur Figuur Afbeelding Gráfico Grafico Ilustración Illustration Rysunek Rycina Wykres Obrázek Obrázok Graf Slika Рисунок Фигура Слика Σχήμα Εικόνα Şekil Hình Kuva Joonis Gambar 그림 图 圖 図 รูปที่ चित्र'
const table =
  'Table Tabelle Tableau Tabela Tabla Tabella Tabell Tabel Tabulka Tabuľka Tablica Cuadro Quadro Таблица Таблиця Табела Πίνακας Tablo Çizelge Bảng Taulukko Taula 표 表 ตารางที่ तालिका'
const shortTable = 'Tab Tabl Табл'
const anyOf = (words: string) => [...new Set(words.split(' ').flatMap(one => [one, one.toUpperCase()]))].join('|')
const word = String.raw`(?:(?:Extended\s+Data|Supplementary|Supporting|Appendix)\s+)?(?:(?:Fig|FIG)\.?|${anyOf(figure)}|${anyOf(table)}|(?:${anyOf(`${shortTable} Abb Rys Ryc Obr Рис Фиг`)})\.)`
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
const tablePattern = new RegExp(
  String.raw`^\s*(?:[A-Z][a-z ]+)?(?:${anyOf(`${table} ${shortTable}`)})|^[\d.\s]+(?:t[áa]|lent)`,
)

export const isCaption = ({ text }: Pick<PdfTextLine, 'text'>) => captionPattern.test(text)

/** An entry in the list of figures. */
const listed = /(?:\.\s*){4,}\d*\s*$/

export function findCaptions(lines: readonly PdfTextLine[], drawings: readonly Area[], bodySize: number): Caption[] {
  const rules = drawings.filter(drawing => heightOf(drawing) < 3 && widthOf(drawing) > 30)
  const taken = new Set<PdfTextLine>()
  return lines.flatMap((first, i) => {
    if (taken.has(first)) return []
    const label = captionPattern
      .exec(first.text)?.[1]
      ?.replace(/\s+/g, ' ')
      .replace(/(Fig|FIG) /, 'Fig. ')
    const isHeading = first.size > 1.3 * bodySize
    if (!label || isHeading || isListed(first, lines) || goesOn(first, lines.slice(Math.max(0, i - 8), i))) return []
    const own = linesOf(first, lines.slice(i + 1), rules)
    if (own.some(({ text }) => listed.test(text))) return []
    for (const line of own) taken.add(line)
    const text = own.map(line => line.text).join(' ')
    return {
      ...around(own),
      lines: own,
      label,
      kind: tablePattern.test(label) ? 'table' : 'figure',
      key: label.toLowerCase().replace(/\s|\.(?!\d)/g, ''),
      text: text.replace(/\s+/g, ' ').trim().slice(0, 220),
    }
  })
}

/** In a list of figures, the number of a page stands at the right. */
function isListed(caption: PdfTextLine, lines: readonly PdfTextLine[]): boolean {
  const row = lines.filter(line => Math.abs(line.base - caption.base) < 1 && line.x0 > caption.x1)
  const isLast = /\s\d+$/.test(caption.text) && caption.wideGaps > 0
  return isLast || (row.length > 0 && row.every(({ text }) => /^[\s.\d]+$/.test(text)))
}

/** "… as shown in" at the end of a line, and "Figure 3. The next …" at the start of the next. */
const goesOn = (line: PdfTextLine, before: readonly PdfTextLine[]) =>
  before.some(
    last =>
      last.font === line.font &&
      last.text.length > 25 &&
      !/[.:!?。]\s*$/.test(last.text) &&
      line.y0 - last.y1 < 0.7 * line.size &&
      line.base > last.y1 &&
      Math.abs(line.x0 - last.x0) < 2,
  )

const numberIn = ({ text }: PdfTextLine) => /\d[\d.-]*/.exec(text)?.[0].replace(/\D+$/, '')

/** Whether short words stand beside each other. */
const isCell = (line: PdfTextLine, lines: readonly PdfTextLine[]) =>
  line.wideGaps > 1 ||
  lines.some(other => other !== line && other.base === line.base && line.text.length + other.text.length < 30)

/** Lines of one size that follow each other closely. */
function linesOf(first: PdfTextLine, later: readonly PdfTextLine[], rules: readonly Area[]): PdfTextLine[] {
  const own = [first]
  let last = first
  for (const line of later) {
    const isRestOfLabel = last === first && first.text.length < 20 && Math.abs(line.base - first.base) < 1
    if (overlapOf(line, around(own)) < (isRestOfLabel ? -3 * line.size : -4)) continue // of the column beside it
    const isAgain = isCaption(line) && numberIn(line) === numberIn(first) // in a second language
    if (isCell(line, later) || own.length === 13 || line.y0 - last.y1 > (isAgain ? 1.5 : 0.7) * last.size) break
    if (isCaption(line) && !isAgain && !goesOn(line, [last])) break
    const isRuledOff = rules.some(rule => rule.y0 > last.base && rule.y1 < line.base && overlapOf(rule, line) > 0)
    if (isRuledOff || Math.abs(line.size - last.size) > 0.1 * last.size) break
    own.push(line)
    last = line
  }
  return own
}
