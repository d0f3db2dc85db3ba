import { closeSync, constants, openSync, readSync } from 'node:fs'
import { basename, dirname, extname, join, sep } from 'node:path'
import { officeKind } from '../../../../shared/basics/file-types'
import { searchable } from '../../../../shared/edits/plain-signs'
import { looksBinary } from '../../../../shared/formats/older-encoding'
import { mediaKindOf } from '../../../../shared/models/model-kinds'
import { type ColumnSums, columnSums } from '../../../../shared/tables/column-sums'
import { entriesIn, isFile } from '../../../shell/disk/look'
import { decodeTextBytes } from '../../../shell/disk/text-encoding'
import { isOpen } from '../../disk/is-open'
import { entersWorktrees } from '../../git/own-worktrees'
import { onOneLine } from '../on-one-line'
import { pageBegunBy } from '../page-marks'
import { skippedFolders } from './skipped-folders'

export interface SearchRequest {
  /**
   * Without white space around it. With `*` or `?` it is a pattern for whole names, and a text where no name fits: code
   * and questions have these signs, too. Names and patterns may begin with folders.
   */
  query: string
  mode: 'name' | 'content' | 'both'
  /** Models also name a single file. */
  folders: string[]
  /** No file that really lies outside of these is read. */
  roots: readonly string[]
}

export interface SearchResult {
  /** Paths, and lines with their path and number. */
  hits: string[]
  /** Files whose text was searched. */
  searched: number
  /** Files that have all words of the query, though not side by side. */
  scattered: string[]
  /** PDF and Office files on the way: their text has to be taken out first. */
  documents: string[]
  /** Texts that are longer than what is searched of a file. */
  tooLarge: string[]
  /** The time ran out. */
  late: boolean
  /** Some files have more than is listed. */
  cut?: boolean
  /** Of the rows that were found in tables. */
  sums: ColumnSums[]
}

export const mostHits = 80
const deepestLevel = 12
const timeLimitMs = 20_000

/** How much of a file is searched. `bytes` takes its text and one byte more, to tell when it is too large. */
interface FileLimits {
  bytes: Buffer
  hits: number
}

const fileAmongMany = (): FileLimits => ({ bytes: Buffer.allocUnsafe(1_500_001), hits: 5 })
/** As large as one that can be read: the model finds its way in it by searching. */
const namedFile = (): FileLimits => ({ bytes: Buffer.allocUnsafe(20 * 1024 ** 2 + 1), hits: mostHits })

/** Finds names and lines, letter case aside. Keeps its thread busy until it is done. */
export function searchFolders(request: SearchRequest): SearchResult {
  const { query, mode } = request
  if (!isPattern(query)) return searchOnce(request)
  if (mode !== 'content') {
    const named = searchOnce({ ...request, mode: 'name' })
    if (mode === 'name' || named.late || named.hits.length > 0) return { ...named, documents: [] }
  }
  return searchOnce({ ...request, mode: 'content' })
}

const isPattern = (query: string) => /[*?]/.test(query)

function searchOnce(request: SearchRequest): SearchResult {
  const search = new FolderSearch(request)
  for (const path of request.folders) {
    if (leadsToFile(path, request.roots)) search.searchText(path, namedFile())
    else search.walk(path, 0)
  }
  return search.result
}

class FolderSearch {
  readonly result: SearchResult = {
    hits: [],
    searched: 0,
    scattered: [],
    documents: [],
    tooLarge: [],
    late: false,
    sums: [],
  }
  private readonly query: string
  private readonly wantedName: string
  /** Null: the query is a part of a name or text. */
  private readonly patterns: string[] | null
  private readonly hasFolders: boolean
  private readonly end = performance.now() + timeLimitMs
  private readonly usual = fileAmongMany()

  constructor(private readonly request: SearchRequest) {
    this.query = searchable(request.query)
    this.wantedName = fromFolders(request)
    this.patterns = isPattern(request.query) ? patternsIn(this.wantedName) : null
    this.hasFolders = this.wantedName.includes('/')
  }

  /** `place` is the way to the folder from the one in which the search began. */
  walk(folder: string, level: number, place = `/${basename(folder)}`): void {
    if (level > deepestLevel) return
    for (const entry of entriesIn(folder)) {
      this.result.late ||= performance.now() > this.end
      if (this.result.late || this.result.hits.length >= mostHits) return
      const path = join(folder, entry.name)
      const named = `${place}/${entry.name}`
      if (this.fitsName(this.hasFolders ? named : entry.name))
        this.result.hits.push(onOneLine(path) + (entry.isDirectory() ? sep : ''))
      if (entry.isDirectory()) {
        if (!skippedFolders.has(entry.name) && !entersWorktrees(folder, path)) this.walk(path, level + 1, named)
      } else if (isDocument(entry.name)) this.result.documents.push(path)
      else if (mayBeText(entry.name) && (entry.isFile() || leadsToFile(path, this.request.roots))) this.searchText(path)
    }
  }

  private fitsName(name: string): boolean {
    if (this.request.mode === 'content') return false
    const plain = searchable(name)
    if (this.patterns) return this.patterns.some(pattern => fitsPattern(plain, pattern))
    const found = plain.lastIndexOf(this.wantedName)
    const nameStart = this.hasFolders ? plain.lastIndexOf('/') : -1
    return found >= 0 && found + this.wantedName.length > nameStart
  }

  searchText(path: string, limits = this.usual): void {
    const { mode, roots } = this.request
    if (mode === 'name') return
    const text = readText(path, limits.bytes)
    if (text === null) return
    if (text === tooLarge) {
      this.result.tooLarge.push(path)
      return
    }
    this.result.searched++
    const plain = searchable(text)
    const isFound = plain.includes(this.query)
    if (!isFound && !holdsAll(this.query, path, plain)) return
    if (!isOpen(path, roots)) return // a folder above it has just become a link
    if (!isFound) {
      this.result.scattered.push(path)
      return
    }
    const found = linesWith(this.query, path, text)
    const room = Math.min(limits.hits, mostHits - this.result.hits.length)
    this.result.hits.push(...found.slice(0, room))
    if (found.length > room) this.result.cut = true
    this.result.sums.push(...columnSums(path, text, this.query))
  }
}

/** What the query says of names, and of the folders above them from the one on in which the search begins. */
function fromFolders({ query, folders }: SearchRequest): string {
  const plain = (path: string) => searchable(path).replaceAll(sep, '/')
  const name = plain(query)
  const places = folders.map(folder => plain(dirname(folder)).replace(/\/$/, '')) // `D:\` has a separator of its own
  const above = places.find(place => name.startsWith(`${place}/`))
  return above ? name.slice(above.length) : name
}

/** In the text or the file's name. Query and text are `searchable`. */
export function holdsAll(query: string, path: string, text: string): boolean {
  const words = query.split(/\s+/)
  const name = searchable(basename(path))
  return words.length > 1 && words.every(word => text.includes(word) || name.includes(word))
}

/** With their place, as `read_file` counts them, and the page of a document. The query is `searchable`. */
export function linesWith(query: string, path: string, text: string): string[] {
  const hasPages = isDocument(path)
  let page = ''
  return text.split('\n').flatMap((line, i) => {
    const begun = hasPages && pageBegunBy(line)
    if (begun) page = ` [${begun}]`
    return partsWith(query, line.trim()).map(part => `${onOneLine(path)}:${i + 1}${page}: ${part}`)
  })
}

const longestPart = 200
/** How much is shown before what was found far behind in a line. */
const lead = 60

/** The beginning of a line, or what is around the places: files made by programs may be one long line. */
function partsWith(query: string, line: string): string[] {
  const plain = searchable(line)
  const parts: string[] = []
  for (let place = plain.indexOf(query), end = 0; place >= 0; place = plain.indexOf(query, end)) {
    const start = place + query.length <= longestPart ? 0 : place - lead
    end = start + longestPart
    parts.push((start > 0 ? '…' : '') + line.slice(Math.max(0, start), end))
  }
  return parts
}

/** As much as shows whether a file is text. */
const beginning = 8000

const tooLarge = Symbol('too large')

/** Null when the file is no text or can't be read. */
function readText(path: string, room: Buffer): string | typeof tooLarge | null {
  let file: number | undefined
  try {
    file = openSync(path, constants.O_RDONLY)
    const start = readSync(file, room, 0, beginning, 0)
    if (looksBinary(room.subarray(0, start))) return null
    const length = start < beginning ? start : start + readSync(file, room, start, room.length - start, start)
    return length === room.length ? tooLarge : decodeTextBytes(room.subarray(0, length))
  } catch {
    return null
  } finally {
    if (file !== undefined) closeSync(file)
  }
}

function leadsToFile(path: string, roots: readonly string[]): boolean {
  return isOpen(path, roots) && isFile(path)
}

/** Its text has to be taken out first. */
export function isDocument(path: string): boolean {
  return officeKind(path) !== undefined || /\.(pdf|doc|pp[ts]|xls|od[tsp]|ofd|wps|et|dps|eml|msg|rtf)$/i.test(path)
}

/** Of other files their beginning tells whether they are text: source trees have endings that nobody can list. */
function mayBeText(name: string): boolean {
  return mediaKindOf(name) === null && !neverText.has(extname(name).slice(1).toLowerCase())
}

/** There are many of them, and merely to open one takes long on a network drive or fetches it from the cloud. */
const neverText = new Set(
  `ico icns tif tiff heic heif psd raw dng cr2 cr3 nef arw zip gz tgz bz2 xz zst 7z rar tar jar war apk iso dmg img
  deb rpm exe msi dll so dylib a lib o obj pdb pyc class wasm db sqlite sqlite3 ttf ttc otf eot woff woff2
  map`.split(/\s+/),
)

/** Models know more signs from other tools: `**` for any folders, and `{ts,tsx}`. */
function patternsIn(query: string, mostChoices = 3): string[] {
  const [choice, names] = /\{([^{}]*)\}/.exec(query) ?? []
  if (choice && names && mostChoices > 0) {
    return names.split(',').flatMap(name =>
      patternsIn(
        query.replace(choice, () => name),
        mostChoices - 1,
      ),
    )
  }
  return [query.includes('/') ? `*/${query.replace(/^\.?\//, '').replaceAll('**/', '*')}` : query]
}

/** Whether a whole name fits a pattern in which `*` stands for anything and `?` for one character. */
export function fitsPattern(name: string, pattern: string): boolean {
  const [letters, signs] = [[...name], [...pattern]]
  let [i, j] = [0, 0]
  /** Where to go on when it does not fit: the last `*` then takes one letter more. */
  let star = { i: 0, j: -1 }
  while (i < letters.length) {
    if (signs[j] === '*') {
      star = { i, j }
      j++
    } else if (signs[j] === '?' || signs[j] === letters[i]) {
      i++
      j++
    } else if (star.j < 0) return false
    else {
      i = ++star.i
      j = star.j + 1
    }
  }
  return signs.slice(j).every(sign => sign === '*')
}
