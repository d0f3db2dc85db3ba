import { el, escapeXml, namespaces, schemas } from '../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../shared/office/xml'
import { type Area, areaOf } from '../../../shared/sheets/formula'
import { namesIn } from '../../../shared/sheets/reckon'
import { decodedText } from '../../../shared/sheets/sheet-text'
import { type Link, OfficePackage, relationship } from '../../shell/disk/office-package'
import type { NewPicture } from '../office/edit/word-pictures'
import { Styles } from './cells/styles'
import { spellOutFormulas } from './formulas/cell-formulas'
import { isNumberCell, SheetXml, sharedTexts, styleOf, wordsIn } from './sheet-xml'

export interface Sheet {
  name: string
  part: string
  xml: SheetXml
}

/** What Excel calls a table: a range with a name and titles, of which formulas speak. */
export interface NamedTable {
  name: string
  part: string
  sheet: string
  area: Area
  columns: string[]
  heads: number
  totals: number
  isFiltered: boolean
}

const workbookPart = 'xl/workbook.xml'
const main = `${schemas}/spreadsheetml/2006/main`

/** What has to stand before the names, and before the settings for calculating. */
const beforeNames = /<\/sheets>(?:\s*<(functionGroups|externalReferences)(?:\s[^<>]*)?>[\s\S]*?<\/\1>)*/
const lastBeforeCalc = new RegExp(`${beforeNames.source}(?:\\s*<definedNames(?:/>|>[\\s\\S]*?</definedNames>))?`)

/** What a workbook is read from. */
interface Contents {
  file: OfficePackage
  /** The workbook's own part: its sheets and names. */
  part: string
  xml: string
  links?: Link[]
  sheets?: Sheet[]
  /** The markup of texts that cells refer to by their place. */
  shared?: string[]
  styles?: { part: string; xml: string }
}

/** The parts of an Excel file that are changed together. */
export class WorkbookFile {
  readonly file: OfficePackage
  readonly part: string
  /** Its sheets and names. */
  xml: string
  readonly sheets: Sheet[]
  readonly strings: readonly string[]
  /** The markup of those in which some words have a look of their own. */
  readonly richTexts: ReadonlyMap<number, string>
  readonly styles: Styles
  tables: readonly NamedTable[] = []
  /** What the model should know of its changes. */
  readonly notes: string[] = []
  /** New ones, whose signs stand in cells. */
  pictures: readonly NewPicture[] = []
  private links: Link[]
  private readonly stylesPart: string
  private dayFormat?: string

  private constructor({ file, part, xml, links = [], sheets = [], shared = [], styles }: Contents) {
    this.file = file
    this.part = part
    this.xml = xml
    this.links = links
    this.sheets = sheets
    this.strings = shared.map(wordsIn)
    this.richTexts = new Map(shared.flatMap((markup, i) => (markup.includes('<r>') ? [[i, markup]] : [])))
    this.styles = new Styles(styles?.xml || undefined)
    this.stylesPart = styles?.part ?? 'xl/styles.xml'
  }

  /** Null for what is no Excel file, or is written in a way that we don't change. */
  static async open(bytes: Buffer): Promise<WorkbookFile | null> {
    const file = await OfficePackage.open(bytes).catch(() => null)
    const part = (await file?.linksOf(''))?.find(({ kind }) => kind === 'officeDocument')?.part
    if (!file || !part) return null
    const links = await file.linksOf(part)
    const read = async (part: string) => usualXml(await file.text(part))
    const xml = await read(part)
    const sheets: Sheet[] = []
    for (const [, attributes = ''] of xml.matchAll(/<sheet\s([^<>]*)>/g)) {
      const link = links.find(({ id }) => id === attributeOf(attributes, 'r:id'))
      if (link?.kind !== 'worksheet') continue
      const sheet = SheetXml.read(await read(link.part))
      if (!sheet) return null
      spellOutFormulas(sheet.rows)
      sheets.push({ name: attributeOf(attributes, 'name') ?? '', part: link.part, xml: sheet })
    }
    const partOf = (name: string) => links.find(({ kind }) => kind === name)?.part
    const [stringsPart, stylesPart] = [partOf('sharedStrings'), partOf('styles')]
    const shared = stringsPart ? sharedTexts(await read(stringsPart)) : []
    const styles = stylesPart ? { part: stylesPart, xml: await read(stylesPart) } : undefined
    const book = new WorkbookFile({ file, part, xml, links, sheets, shared, ...(styles && { styles }) })
    await book.readTables()
    return book
  }

  /** Once more after a change that they follow. */
  async readTables(): Promise<void> {
    this.tables = (await Promise.all(this.sheets.map(sheet => tablesOf(sheet, this.file)))).flat()
  }

  static create(): WorkbookFile {
    const file = new OfficePackage()
    const xml = `<workbook xmlns="${main}" xmlns:r="${namespaces.r}"><sheets></sheets></workbook>`
    file.putXml(workbookPart, xml, 'spreadsheetml.sheet.main+xml')
    file.setRelationships('', [relationship('workbook', 'officeDocument', '', workbookPart)])
    return new WorkbookFile({ file, part: workbookPart, xml })
  }

  addSheet(name: string): Sheet {
    const free = (place: (i: number) => string, isTaken: (name: string) => boolean) => {
      for (let i = 1; ; i++) if (!isTaken(place(i))) return place(i)
    }
    const part = free(
      i => `xl/worksheets/sheet${i}.xml`,
      one => this.file.has(one),
    )
    const id = free(
      i => `sheet${i}`,
      one => this.links.some(link => link.id === one),
    )
    const number = Math.max(0, ...[...this.xml.matchAll(/\ssheetId="(\d+)"/g)].map(([, number]) => Number(number))) + 1
    const xml = SheetXml.read(
      `<worksheet xmlns="${main}" xmlns:r="${namespaces.r}"><sheetFormatPr defaultRowHeight="15"/><sheetData/></worksheet>`,
    )
    if (!xml) throw new Error('no sheet')
    const sheet = { name, part, xml }
    this.file.putXml(part, xml.toString(), 'spreadsheetml.worksheet+xml')
    this.link({ ...relationship(id, 'worksheet', this.part, part), kind: 'worksheet', part })
    const added = el('sheet', { 'xmlns:r': namespaces.r, name, sheetId: number, 'r:id': id }) // some files don't name it above
    this.xml = this.xml.replace('</sheets>', () => `${added}</sheets>`)
    this.sheets.push(sheet)
    return sheet
  }

  /** Puts the sheets in this order, in which all of them are. */
  sortSheets(order: readonly Sheet[]): void {
    const element = /<sheet\s([^<>]*)>/g
    const old = [...this.xml.matchAll(element)]
    const places = order.map(({ name }) =>
      old.findIndex(([, attributes = '']) => attributeOf(attributes, 'name') === name),
    )
    if (places.length !== old.length || places.includes(-1) || places.every((from, i) => from === i)) return
    const sorted = places.map(from => old[from]?.[0] ?? '')
    this.xml = this.xml
      .replace(element, () => sorted.shift() ?? '')
      .replace(/(\s(?:localSheetId|activeTab|firstSheet)=)"(\d+)"/g, (_, name, from) => {
        return `${name}"${places.indexOf(Number(from))}"`
      })
  }

  /** A text with pictures as they were written. */
  withMarks(text: string): string {
    return this.pictures.reduce((all, { sign, mark }) => all.replaceAll(sign, mark), text)
  }

  /** What its names stand for, in lower case. */
  get names(): Map<string, string> {
    const all = this.xml.matchAll(/<definedName\s([^<>]*)>([^<]*)<\/definedName>/g)
    return namesIn(
      [...all].map(([, attributes = '', text = '']) => [attributeOf(attributes, 'name') ?? '', decodeEntities(text)]),
    )
  }

  changeNames(change: (formula: string) => string): void {
    this.xml = this.xml.replace(
      /(<definedName\s[^<>]*>)([^<]*)(?=<\/definedName>)/g,
      (_, start, text) => start + escapeXml(change(decodeEntities(text))),
    )
  }

  /** Names that programs keep for themselves, such as that of a filter's range, belong to one sheet. */
  private ownName(name: string, sheet: string): { localSheetId: number; pattern: RegExp } {
    const localSheetId = [...this.xml.matchAll(/<sheet\s([^<>]*)>/g)].findIndex(
      ([, attributes = '']) => attributeOf(attributes, 'name') === sheet,
    )
    const pattern = new RegExp(
      `<definedName\\s(?=[^<>]*name="${name}")(?=[^<>]*localSheetId="${localSheetId}")[^<>]*>[^<]*</definedName>`,
    )
    return { localSheetId, pattern }
  }

  /** Rows that stand on each page of a print. Those that somebody has chosen stay. */
  repeatRows(sheet: string, rows: string): void {
    const name = '_xlnm.Print_Titles'
    if (!this.ownName(name, sheet).pattern.test(this.xml)) this.setOwnName(name, sheet, rows)
  }

  setOwnName(name: string, sheet: string, range: string, hidden?: 1): void {
    const { localSheetId, pattern } = this.ownName(name, sheet)
    const place = `'${sheet.replaceAll("'", "''")}'!${range.replace(/[A-Z]+|\d+/g, '$$$&')}`
    const own = el('definedName', { name, localSheetId, hidden }, escapeXml(place))
    const others = (/<definedNames>([\s\S]*?)<\/definedNames>/.exec(this.xml)?.[1] ?? '').replace(pattern, '')
    const names = `<definedNames>${others}${own}</definedNames>`
    this.xml = this.xml.replace('<definedNames/>', '')
    this.xml = this.xml.includes('<definedNames>')
      ? this.xml.replace(/<definedNames>[\s\S]*?<\/definedNames>/, () => names)
      : this.xml.replace(beforeNames, before => before + names)
  }

  /** A day looks like the first one in its sheets, unless it is to look otherwise. */
  withOwnDays(format: string): string {
    if (format !== 'yyyy-mm-dd') return format
    this.dayFormat ??=
      this.sheets
        .flatMap(({ xml }) => xml.rows)
        .flatMap(({ cells }) => cells)
        .map(cell => (cell.inner && isNumberCell(cell) ? this.styles.formatOf(styleOf(cell)) : ''))
        .find(format => /y/.test(format) && /d/.test(format) && !/h/.test(format)) ?? format
    return this.dayFormat
  }

  /** Some count days from 1904. */
  get since1904(): boolean {
    return /\sdate1904="(?:1|true)"/.test(this.xml)
  }

  /** The program that wrote it left its formulas to whoever opens it: what stands there as their results is none. */
  get isUnreckoned(): boolean {
    const says = (name: string) => new RegExp(`<calcPr\\b[^<>]*\\s${name}="(?:1|true)"`).test(this.xml)
    return says('fullCalcOnLoad') && !says('calcCompleted')
  }

  private link(link: Link): void {
    this.links.push(link)
    this.file.setRelationships(this.part, this.links)
  }

  /** All that was changed goes into the file. */
  finish(): OfficePackage {
    for (const { part, xml } of this.sheets) this.file.putXml(part, xml.toString())
    if (!this.links.some(({ kind }) => kind === 'styles')) {
      this.link({
        ...relationship('styles', 'styles', this.part, this.stylesPart),
        kind: 'styles',
        part: this.stylesPart,
      })
      this.file.putXml(this.stylesPart, this.styles.toString(), 'spreadsheetml.styles+xml')
    }
    this.file.putXml(this.stylesPart, this.styles.toString())
    // The order in which Excel last worked out its formulas: it finds a new one by itself.
    const chain = this.links.find(({ kind }) => kind === 'calcChain')
    if (chain) {
      this.file.delete(chain.part)
      this.links = this.links.filter(link => link !== chain)
      this.file.setRelationships(this.part, this.links)
    }
    // What we can't reckon, Excel does when it opens the file. All that has a result here has the right one.
    const plain = this.xml.replace(/\s(?:fullCalcOnLoad|calcCompleted)="\w+"/g, '')
    const withCalc = plain.includes('<calcPr') ? plain : plain.replace(lastBeforeCalc, '$&<calcPr/>')
    this.file.putXml(this.part, withCalc.replace('<calcPr', '<calcPr fullCalcOnLoad="1" calcCompleted="1"'))
    return this.file
  }
}

/** As Excel writes it: some programs have "x:row" for "row". The root tells. */
export function usualXml(xml: string): string {
  const prefix =
    /^(?:[^<]|<[?!])*<(\w+):(?:workbook|worksheet|styleSheet|sst|table|comments|pivotCacheDefinition)[\s>]/.exec(
      xml.slice(0, 2000),
    )?.[1]
  if (!prefix) return xml
  return xml.replace(new RegExp(`(</?)${prefix}:`, 'g'), '$1').replace(`xmlns:${prefix}=`, 'xmlns=')
}

async function tablesOf({ name: sheet, part, xml }: Sheet, file: OfficePackage): Promise<NamedTable[]> {
  if (!xml.element('tableParts')) return []
  const parts = (await file.linksOf(part)).filter(({ kind }) => kind === 'table')
  return Promise.all(
    parts.map(async link => {
      const text = usualXml(await file.text(link.part))
      const attributes = /<table\s([^<>]*)>/.exec(text)?.[1] ?? ''
      const at = (name: string) => attributeOf(attributes, name)
      const columns = [...text.matchAll(/<tableColumn\s([^<>]*)>/g)].map(([, column = '']) =>
        decodedText(attributeOf(column, 'name') ?? ''),
      )
      return {
        ...{ name: at('displayName') ?? '', part: link.part, sheet, area: areaOf(at('ref') ?? 'A1'), columns },
        ...{ heads: Number(at('headerRowCount') ?? 1), totals: Number(at('totalsRowCount') ?? 0) },
        isFiltered: text.includes('<filterColumn'),
      }
    }),
  )
}
