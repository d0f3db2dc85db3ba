import { elementsIn, escapeXml } from '../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../shared/office/xml'
import { columnName, columnOf } from '../../../shared/sheets/formula'
import { decodedText, encodedText } from '../../../shared/sheets/sheet-text'
import { truthText } from '../../../shared/sheets/values'

export interface Cell {
  /** From 0. */
  column: number
  /** Without its place. */
  attributes: string
  inner: string
  /** Of a formula that fills several cells: the first of them, which has it. */
  filledBy?: Cell
}

export interface Row {
  /** From 1. */
  number: number
  /** Without its number. */
  attributes: string
  cells: Cell[]
}

/** What may stand in a sheet, in the order that Excel insists on. */
const order =
  'sheetPr dimension sheetViews sheetFormatPr cols sheetData sheetCalcPr sheetProtection protectedRanges scenarios autoFilter sortState dataConsolidate customSheetViews mergeCells phoneticPr conditionalFormatting dataValidations hyperlinks printOptions pageMargins pageSetup headerFooter rowBreaks colBreaks customProperties cellWatches ignoredErrors smartTags drawing legacyDrawing legacyDrawingHF drawingHF picture oleObjects controls webPublishItems tableParts extLst'.split(
    ' ',
  )

const nameOf = (element: string) => /^<([\w:]+)/.exec(element)?.[1] ?? ''

/** A sheet's part of an Excel file: its rows, and all else as it is written. */
export class SheetXml {
  private constructor(
    /** The root's own tag. */
    private readonly root: string,
    readonly rows: Row[],
    /** All that stands beside the rows. */
    private parts: string[],
  ) {}

  /** Null for one that is written in a way that we don't change. */
  static read(xml: string): SheetXml | null {
    const [, root = '', before = '', data = '', after = ''] =
      /(<worksheet[^<>]*>)([\s\S]*?)<sheetData(?:\/>|>([\s\S]*)<\/sheetData>)([\s\S]*)<\/worksheet>/.exec(xml) ?? []
    return root ? new SheetXml(root, rowsIn(data), [...elementsIn(before), ...elementsIn(after)]) : null
  }

  toString(): string {
    this.rows.sort((a, b) => a.number - b.number)
    const rows = this.rows.filter(({ attributes, cells }) => attributes || cells.length > 0)
    const data = `<sheetData>${rows.map(rowXml).join('')}</sheetData>`
    const at = this.placeFor('sheetData')
    return `${this.root}${this.parts.slice(0, at).join('')}${data}${this.parts.slice(at).join('')}</worksheet>`
  }

  /** Most sheets leave out no row: then it is where one would look first. */
  findRow(number: number): Row | undefined {
    const likely = this.rows[number - 1]
    return likely?.number === number ? likely : this.rows.find(row => row.number === number)
  }

  /** Puts it there if need be. */
  rowAt(number: number): Row {
    const found = this.findRow(number)
    if (found) return found
    const row: Row = { number, attributes: '', cells: [] }
    this.rows.push(row)
    return row
  }

  /** All but the rows. */
  get rest(): string {
    return this.parts.join('')
  }

  changeRest(change: (xml: string) => string): void {
    this.parts = this.parts.flatMap(part => change(part) || [])
  }

  element(name: string): string | undefined {
    return this.parts.find(part => nameOf(part) === name)
  }

  /** Replaces the one that is there, or puts it into its place. */
  put(name: string, xml: string): void {
    const at = this.parts.findIndex(part => nameOf(part) === name)
    if (at >= 0) this.parts[at] = xml
    else this.add(name, xml)
  }

  /** After others of its name. */
  add(name: string, xml: string): void {
    this.parts.splice(this.placeFor(name), 0, xml)
  }

  private placeFor(name: string): number {
    const later = this.parts.findIndex(part => order.indexOf(nameOf(part)) > order.indexOf(name))
    return later < 0 ? this.parts.length : later
  }
}

function rowsIn(data: string): Row[] {
  let number = 0
  return [...data.matchAll(/<row\b([^<>]*?)(?:\/>|>((?:(?!<row\b)[\s\S])*?)<\/row>)/g)].map(
    ([, attributes = '', inner = '']) => {
      number = Number(attributeOf(attributes, 'r')) || number + 1
      let column = -1
      const cells = [...inner.matchAll(/<c\b([^<>]*?)(?:\/>|>((?:(?!<c\b)[\s\S])*?)<\/c>)/g)].map(
        ([, attributes = '', inner = '']) => {
          const place = /^[A-Z]+/.exec(attributeOf(attributes, 'r') ?? '')?.[0]
          column = place ? columnOf(place) : column + 1
          return { column, attributes: withoutPlace(attributes), inner }
        },
      )
      return { number, attributes: withoutPlace(attributes).replace(/\sspans="[^"]*"/, ''), cells }
    },
  )
}

const withoutPlace = (attributes: string) => attributes.replace(/\sr="[^"]*"/, '').trimEnd()

function rowXml({ number, attributes, cells }: Row): string {
  const written = cells
    .sort((a, b) => a.column - b.column)
    .map(({ column, attributes, inner }) => {
      const start = `<c r="${columnName(column)}${number}"${attributes}`
      return inner ? `${start}>${inner}</c>` : `${start}/>`
    })
  return `<row r="${number}"${attributes}>${written.join('')}</row>`
}

/** The markup of each text that cells refer to. */
export function sharedTexts(xml: string): string[] {
  return [...xml.matchAll(/<si(?:\/>|>((?:(?!<si>)[\s\S])*?)<\/si>)/g)].map(([, inner = '']) => inner)
}

/** How they are spoken is left out. */
export function wordsIn(xml: string): string {
  const texts = xml.replace(/<rPh\b(?:(?!<rPh\b)[\s\S])*?<\/rPh>/g, '').matchAll(/<t(?:\s[^<>]*)?>([^<]*)<\/t>/g)
  return decodedText(decodeEntities([...texts].map(([, text]) => text).join('')))
}

/** What a cell holds, as a text. */
export function storedText({ attributes, inner }: Cell, strings: readonly string[]): string {
  const value = decodeEntities(/<v(?:\s[^<>]*)?>([^<]*)<\/v>/.exec(inner)?.[1] ?? '')
  const type = attributeOf(attributes, 't')
  if (type === 'b' && value) return truthText(value === '1')
  return type === 's' ? (strings[Number(value)] ?? '') : type === 'inlineStr' ? wordsIn(inner) : value
}

/** Not a text, a truth or an error. */
export const isNumberCell = ({ attributes }: Cell) => !/\st="(?!n")/.test(attributes)

export const isTextCell = ({ attributes }: Cell) => /\st="(?:s|inlineStr)"/.test(attributes)

export function setText(cell: Cell, text: string): void {
  setType(cell, text ? 'inlineStr' : undefined)
  cell.inner = text && `<is><t xml:space="preserve">${escapeXml(encodedText(text))}</t></is>`
}

export function setType(cell: Cell, type: string | undefined): void {
  cell.attributes = cell.attributes.replace(/\st="\w*"/, '') + (type ? ` t="${type}"` : '')
}

export const styleOf = ({ attributes }: Cell) => Number(attributeOf(attributes, 's') ?? 0)

export function setStyle(cell: Cell, style: number): void {
  cell.attributes = cell.attributes.replace(/\ss="\d*"/, '') + (style ? ` s="${style}"` : '')
}

/** Points, or as its lines need it. */
export function setRowHeight(row: Row, height: number | 'auto'): void {
  const others = row.attributes.replace(/\s(?:ht|customHeight)="[^"]*"/g, '')
  row.attributes = height === 'auto' ? others : `${others} ht="${height}" customHeight="1"`
}
