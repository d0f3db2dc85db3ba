import { closeSync, constants, openSync, readSync } from 'node:fs'
import { basename, dirname, join, sep } from 'node:path'
import { fitsPattern } from '../../../../shared/basics/fits-pattern'
import { searchable } from '../../../../shared/edits/plain-signs'
import { fileFacts, isDocument } from '../../../../shared/formats/file-kinds'
import { holdsKeys, keyStart } from '../../../safety'
import { realPathOf } from '../../../shell/disk/folders'
import { entriesIn, isClosed, isFile } from '../../../shell/disk/look'
import { isOpen } from '../../disk/is-open'
import { largestRoom, type TextPiece, textPieces } from '../../disk/text-pieces'
import { entersWorktrees } from '../../git/own-worktrees'
import { onOneLine } from '../../on-one-line'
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
  /** Also what files say that usually hold keys and passwords. */
  secrets: boolean
  /** After this what was found counts. Default: 20 seconds. */
  limitMs?: number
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
  /** Long texts on the way for which there was no time. */
  long: string[]
  /** Files that were left out as they may hold keys and passwords. */
  secret: string[]
  /** Names of folders on the way that were not looked into. */
  passed: Set<string>
  /** Folders that could not be read. */
  closed: string[]
  /** The time ran out. */
  late: boolean
  /** Some files have more than is listed. */
  cut?: boolean
}

export const mostHits = 80
const deepestLevel = 12
const timeLimitMs = 20_000
/** For long texts, where others have the words already. */
const moreTakesMs = 4000

/** How much of a file is searched at once, and how many of its lines are listed. */
interface FileLimits {
  room: Buffer
  hits: number
}

const hitsAmongMany = 5
const fileAmongMany = (): FileLimits => ({ room: Buffer.allocUnsafe(1_500_001), hits: hitsAmongMany })
const longFile = (hits: number): FileLimits => ({ room: largestRoom(), hits })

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
    if (leadsToFile(path, request.roots)) search.searchText(path, longFile(mostHits))
    else search.walk(path, 0)
  }
  search.searchLong()
  return search.result
}

class FolderSearch {
  readonly result: SearchResult = {
    hits: [],
    searched: 0,
    scattered: [],
    documents: [],
    long: [],
    secret: [],
    passed: new Set(),
    closed: [],
    late: false,
  }
  private readonly query: string
  private readonly wantedName: string
  /** Null: the query is a part of a name or text. */
  private readonly patterns: string[] | null
  private readonly hasFolders: boolean
  private end: number
  private readonly usual = fileAmongMany()

  constructor(private readonly request: SearchRequest) {
    this.end = performance.now() + (request.limitMs ?? timeLimitMs)
    this.query = searchable(request.query)
    this.wantedName = fromFolders(request)
    this.patterns = isPattern(request.query) ? patternsIn(this.wantedName) : null
    this.hasFolders = this.wantedName.includes('/')
  }

  /** `place` is the way to the folder from the one in which the search began. */
  walk(folder: string, level: number, place = `/${basename(folder)}`): void {
    if (level > deepestLevel) return
    const entries = entriesIn(folder)
    if (entries.length === 0 && isClosed(folder)) this.result.closed.push(folder)
    for (const entry of entries) {
      if (this.isOver()) return
      const path = join(folder, entry.name)
      const named = `${place}/${entry.name}`
      if (this.fitsName(this.hasFolders ? named : entry.name))
        this.result.hits.push(onOneLine(path) + (entry.isDirectory() ? sep : ''))
      if (entry.isDirectory()) {
        if (skippedFolders.has(entry.name)) this.result.passed.add(entry.name)
        else if (!entersWorktrees(folder, path)) this.walk(path, level + 1, named)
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

  /** Long texts come last: those in a folder of logs would take all the time. Leaves the ones that it did not get through. */
  searchLong(): void {
    const { long, hits } = this.result
    if (long.length === 0) return
    if (hits.length > 0) this.end = Math.min(this.end, performance.now() + moreTakesMs)
    const limits = longFile(hitsAmongMany)
    while (long[0] && !this.isOver()) {
      this.searchText(long[0], limits)
      if (!this.result.late) long.shift()
    }
  }

  private isOver(): boolean {
    this.result.late ||= performance.now() > this.end
    return this.result.late || this.result.hits.length >= mostHits
  }

  searchText(path: string, limits = this.usual): void {
    const { result, request } = this
    if (request.mode === 'name') return
    const searched = result.searched + 1
    let left = limits.hits
    for (const piece of this.piecesOf(path, limits.room)) {
      if (!piece.isWhole && limits === this.usual) {
        result.long.push(path)
        return
      }
      result.searched = searched
      const found = this.linesIn(path, piece)
      const room = Math.min(left, mostHits - result.hits.length)
      result.hits.push(...found.slice(0, room))
      left -= found.length
      if (found.length > room) result.cut = true
      if (left < 0 || this.isOver()) return
    }
  }

  /** None when the file is no text, can't be read, or says what only the user may show. */
  private *piecesOf(path: string, room: Buffer): Generator<TextPiece> {
    let file: number | undefined
    try {
      file = openSync(path, constants.O_RDONLY)
      const start = room.subarray(0, readSync(file, room, 0, keyStart, 0))
      const isSecret = !this.request.secrets && [realPathOf(path), path].some(name => holdsKeys(name, start))
      if (isSecret) this.result.secret.push(path)
      else yield* textPieces(file, room)
    } catch {
      // It went, or is locked.
    } finally {
      if (file !== undefined) closeSync(file)
    }
  }

  private linesIn(path: string, { text, before, isWhole }: TextPiece): string[] {
    const { result, query, request } = this
    const plain = searchable(text)
    const isFound = plain.includes(query)
    if (!isFound && !(isWhole && holdsAll(query, path, plain))) return []
    if (!isOpen(path, request.roots)) return [] // a folder above it has just become a link
    if (!isFound) {
      result.scattered.push(path)
      return []
    }
    return linesWith(query, path, text, before)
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
function holdsAll(query: string, path: string, text: string): boolean {
  const words = query.split(/\s+/)
  const name = searchable(basename(path))
  return words.length > 1 && words.every(word => text.includes(word) || name.includes(word))
}

/** In the text of a document. The query is `searchable`. */
export function searchText({ query, path, text }: { query: string; path: string; text: string }) {
  const hits = linesWith(query, path, text)
  const isScattered = hits.length === 0 && holdsAll(query, path, searchable(text))
  return { hits, isScattered }
}

/**
 * With their place, as `read_file` counts them, and the page of a document. The query is `searchable`; `before` counts the
 * lines that come before the text.
 */
function linesWith(query: string, path: string, text: string, before = 0): string[] {
  const hasPages = isDocument(path)
  let page = ''
  return text.split('\n').flatMap((line, i, lines) => {
    const begun = hasPages && pageBegunBy(line)
    if (begun) page = ` [${begun}]`
    const parts = partsWith(query, line.trim())
    if (hasPages) parts.push(...partAcross(query, line.trim(), lines[i + 1]?.trim() ?? ''))
    return parts.map(part => `${onOneLine(path)}:${before + i + 1}${page}: ${part}`)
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
    parts.push((start > 0 ? '…' : '') + line.slice(Math.max(0, start), end) + (end < line.length ? '…' : ''))
  }
  return parts
}

/** What begins on a line and ends on the next: a page breaks sentences, and in Chinese any word. */
function partAcross(query: string, line: string, next: string): string[] {
  const room = Math.max(query.length, longestPart / 2)
  const above = (line.length > room ? '…' : '') + line.slice(-room)
  const below = next.slice(0, room)
  const starts = [`${above} `]
  if (/[-‐\p{Script=Han}]$/u.test(above) || /^\p{Script=Han}/u.test(below))
    starts.push(above, above.replace(/[-‐]$/, ''))
  const found = starts.find(start => {
    const end = start.slice(-query.length)
    return searchable(end + below.slice(0, query.length - 1)).includes(query, end.length - query.length + 1)
  })
  return found === undefined ? [] : [found + below]
}

function leadsToFile(path: string, roots: readonly string[]): boolean {
  return isOpen(path, roots) && isFile(path)
}

/**
 * Of other files their beginning tells whether they are text: source trees have endings that nobody can list. But there are
 * many whose kind is known, and merely to open one takes long on a network drive or fetches it from the cloud.
 */
const mayBeText = (name: string) => ['text', undefined].includes(fileFacts(name)?.holds)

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
