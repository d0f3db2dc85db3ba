import { homedir, tmpdir } from 'node:os'
import { basename, dirname, join, relative, resolve, sep } from 'node:path'
import { comparablePath, isInsideFolders, liesWithin } from '../shell/disk/folders'
import { isFile, isFolder, namesIn, statsOf, textOfFile } from '../shell/disk/look'
import { runsWhenCounted } from './code'
import { leadsToKeys } from './holds-keys'
import { filesInPatch } from './patch'
import { mayStandFor, placesNamed, staysInside } from './paths'
import { PlaceMap } from './place-map'
import { compiled, madeByBuilds } from './programs'
import { isRunByOthers, placesOfCopy, steersLaterChats } from './run-by-others'
import { anything, cut, isScattered, type ShellStep, someName } from './script'
import { Variables } from './variables'

/** Thrown where the user must be asked. */
export class MustAsk extends Error {}

/** A line for which more would have to be looked at is none that anybody writes. */
const mostEffort = 3000

/** Bytes of a script. A longer one is none that a person has written. */
export const longestScript = 100_000

/** A script whose first line names a shell. */
export const forShell = /^#!.*\b(?:ba|da|a|z|k)?sh\b/

/** Of the files that are read before a command, so many bytes cost as much as one step of it. */
const bytesAStep = 5000

/** A pattern that may stand for ".git" or its like. */
const hiddenFolder = /[\\/]\.[^\\/]*[*?[][^\\/]*[\\/]/

/** Files that nothing runs, nor takes for its settings. */
export const plainData = new RegExp(
  `^(?!requirements|cmakelists|package|composer|tsconfig|deno|pom|build|\\.|[^.]*config).*\\.(?:${[
    'jsonl?|csv|tsv|txt|md|log|xml|html?|pdf|png|jpe?g|gif|webp|svg|ico|mp[34]|wav|srt|out|diff|patch',
    'zip|tar|t?gz|t?xz|bz2|zst|deb|db|sqlite|parquet|docx|xlsx|pptx|woff2?|ttf|otf|geojson',
  ].join('|')})$`,
  'i',
)

/** Where the shell stands when a step begins, and what it has at hand. */
export interface Standing {
  /** The folders in which it may be. */
  folders: string[]
  /** The text that the step can read. */
  input: string
  /** The files that give it. */
  from?: string[]
  /** The words of a pipe so far, among them the files that it reads. */
  piped?: string[]
}

/** Where the shell may stand after a step, by whether it succeeded, and what the step wrote. */
export interface Outcome {
  done: string[]
  failed: string[]
  output: string
}

/** A place where a line writes: a file, or a folder that something is copied over. */
export interface Written {
  path: string
  /** The file or folder that is copied there. */
  from?: string | undefined
  /** Nothing stays where it came from. */
  moves?: boolean | undefined
  /** `from` is an archive, whose files come to lie there. */
  unpacks?: boolean
  /** Whatever lies there may be lost, also in it where it is a folder. Only what isn't too much is copied. */
  whole?: true
}

/** A shell script that a line runs. */
export interface Script {
  path: string
  words: readonly string[]
  folder: string
  text: string
  /** Files that its project makes anew. */
  builds?: readonly string[]
}

/** A command line on the way through it: all that is known of it so far, and the rules for the paths that it names. */
export class Line {
  readonly variables: Variables
  readonly functions = new Map<string, ShellStep>()
  /** Folders that it makes, and the texts of files that it writes. */
  readonly made = new PlaceMap<string>()
  /** Each place once. The files that are there lose what they hold. */
  readonly written = new Map<string, Written>()
  /** Work that it has git throw away, as `git status` is asked for it. */
  readonly discarded: { folder: string; asked: string[] }[] = []
  /** Of what it copies, moves and links, by the new names. */
  private readonly namesBefore = new PlaceMap<string[]>()
  /** Whether the user must be asked. The rest is followed all the same: what that overwrites is copied, too. */
  asks = false
  /** The first of its commands for which that is so, as it stands there. */
  asksFor = ''
  /** Whether all that it runs only looks, and it writes no file. */
  onlyLooks = true
  /** Whether files have come that nobody knows yet. */
  hasNews = false
  /** Folders in which it runs git. Their own settings may name programs for that. */
  readonly repositories = new Set<string>()
  /** Words in which something stands that only comes out when the line runs. */
  readonly guesses = new Set<string>()
  /** Files of the folder that a program runs by itself. */
  readonly programs: string[] = []
  /** The shell scripts that it runs, each to be judged by its text. */
  readonly scripts: Script[] = []
  /** Files that the project makes anew. */
  readonly built = new Set<string>()
  /** Whether it is seen to delete, publish or send. */
  loses = false
  private effort = 0

  constructor(
    readonly roots: readonly string[],
    /** Reads a text as the shell does. */
    readonly read: (text: string) => ShellStep,
    readonly isPowerShell: boolean,
    /** The files that the chat has written. Nobody else knows what they do. */
    readonly own: ReadonlySet<string>,
    /** The line stands in a script of the project, which the user knows: only what is lost by it counts. */
    readonly isScript = false,
  ) {
    this.variables = new Variables(isPowerShell)
  }

  demand(holds: boolean): void {
    if (!holds && !this.isScript) throw new MustAsk()
  }

  spend(effort: number): void {
    this.effort += effort
    if (this.effort >= mostEffort) throw new MustAsk()
  }

  /** Nobody knows which file `bash "$(ls)"` runs. `shell`: a shell is told to. Otherwise its first line may name another. */
  noteScript(name: string, words: readonly string[], folders: readonly string[], shell: boolean): void {
    if (this.isPowerShell) return
    const named = folders.map(folder => ({ folder, place: resolve(folder, name.replace(/^~(?=\/)/, homedir())) }))
    for (const { folder, place } of named.filter(one => !/^\*+$/.test(basename(one.place))))
      for (const path of placesNamed(place)) {
        const stats = statsOf(path)
        const text = stats?.isFile() && stats.size <= longestScript ? (textOfFile(path) ?? '') : ''
        if (text && (shell || forShell.test(text) || /^(?!#!|.*\0)/.test(text)))
          this.scripts.push({ path, words, folder, text })
      }
  }

  /** Whether the shell may be followed into a folder. A line that leads elsewhere has asked before. */
  mayEnter(folder: string): boolean {
    return !this.isScript || isInsideFolders(folder, [...this.roots, tmpdir()])
  }

  /** Whether it lies among what is temporary, as what `mktemp` makes. */
  isTemporary(path: string, folders: readonly string[]): boolean {
    return folders.every(folder => {
      const place = resolve(folder, path)
      const isOne = this.guesses.has(path) || !/[*?[]/.test(path)
      const isOpen = isInsideFolders(place, this.roots) || this.roots.some(root => isInsideFolders(root, [place]))
      return isOne && !isOpen && isInsideFolders(place, [tmpdir()])
    })
  }

  /** Whether each build makes it anew. */
  isMadeAnew(path: string, folders: readonly string[]): boolean {
    return folders.every(folder => {
      const place = resolve(folder, path)
      if (this.built.has(place) || compiled.test(place)) return true
      return !isFile(place) && madeByBuilds.test(relative(folder, place))
    })
  }

  /** Whatever of these words may be a path must lead into the open folders. */
  demandInside(words: readonly string[], folders: readonly string[]): void {
    for (const word of words.filter(text => text !== '')) {
      this.spend(word.split(/[\\/]/).length)
      this.demand(folders.every(folder => staysInside(word, folder, this.roots)))
    }
  }

  /** Files that may hold keys and passwords are only read with the user's leave. */
  leadsToSecrets(path: string, folders: readonly string[]): boolean {
    return folders.some(folder => this.placesOf(path, folder).some(leadsToKeys))
  }

  /** To write what others run by themselves is to run it: the user is asked. So for what later conversations go by. */
  demandWritable(path: string, folders: readonly string[]): void {
    const places = folders.flatMap(folder => this.placesOf(path, folder))
    const counts = (place: string) => isRunByOthers(place, this.roots) || steersLaterChats(place)
    this.asks ||= places.some(place => hiddenFolder.test(place) || counts(place))
  }

  /** None of the files by which later conversations go. */
  demandNoGuide(path: string, folders: readonly string[]): void {
    this.demand(!folders.some(folder => this.placesOf(path, folder).some(steersLaterChats)))
  }

  /** The places that a word may stand for. Of one that only comes out when the line runs, nobody knows. */
  placesOf(path: string, folder: string): string[] {
    const place = resolve(folder, path)
    return this.guesses.has(path) ? [place] : placesNamed(place)
  }

  demandCopy(path: string, to: string, folders: readonly string[], moves = false): void {
    this.demandInside([to], folders)
    for (const folder of folders) {
      const place = resolve(folder, to)
      const isInto = isFolder(place) || this.made.get(place) === '' || /[\\/]$/.test(to)
      for (const one of placesNamed(resolve(folder, path)))
        for (const copy of placesOfCopy(one, place, isInto)) this.demandWritable(copy, [folder])
      // What a loop moves to one name overwrites each other.
      if (moves && !isInto && this.guesses.has(path)) this.change(path, [folder], { whole: true })
      for (const one of this.filesMeant(path, folder)) {
        if (isInto) this.write({ path: join(place, basename(one)), from: one, moves })
        // `cp -r a/. b` and `rsync a/ b` copy what the folder holds.
        if (!isInto || isFolder(one) || /(?:^|[\\/])\.?$/.test(path))
          for (const target of this.filesMeant(to, folder)) this.write({ path: target, from: one, moves })
      }
    }
    this.demandInside([path], folders) // what it overwrites is copied all the same
    // Beside the open folders there is only the one for what is temporary: what is moved there is as good as deleted.
    const isOpen = (folder: string, one: string) => isInsideFolders(resolve(folder, one), this.roots)
    this.demand(!moves || folders.every(folder => isOpen(folder, to) || !isOpen(folder, path)))
  }

  /**
   * Whether no two of the files that come to a folder may share a name, and so overwrite each other: those that are gathered
   * from several folders may. No copy would help, as they aren't there yet.
   */
  liesApart(path: string, to: string, folders: readonly string[]): boolean {
    if (isScattered(path)) return isScattered(to)
    return folders.every(folder =>
      this.filesMeant(path, folder).every(one => {
        const target = join(resolve(folder, to), basename(one))
        return one === target || (this.namesBefore.get(target) ?? []).every(old => old === one)
      }),
    )
  }

  /** Writes to a file, or to all that a pattern stands for. */
  change(path: string, folders: readonly string[], how: Pick<Written, 'whole'> = {}): void {
    for (const folder of folders) for (const place of this.filesMeant(path, folder)) this.write({ path: place, ...how })
  }

  unpack(archive: string, into: string, folders: readonly string[]): void {
    for (const folder of folders)
      this.write({ path: resolve(folder, into), from: resolve(folder, archive), unpacks: true })
  }

  /** Those that fit, also of the line's own. When there are none yet, or nobody can tell, the pattern itself. */
  private filesMeant(path: string, folder: string): string[] {
    this.spend(1)
    const [place = '', ...found] = placesNamed(resolve(folder, path))
    const made = [...this.written.values()].map(file => file.path).filter(file => mayStandFor(place, file))
    const all = [...new Set([...found, ...made])]
    return all.length > 0 && !this.guesses.has(path) ? all : [place]
  }

  private write({ path, from, ...more }: Written): void {
    this.onlyLooks = false
    if (path.includes(anything)) {
      this.asks = true
      this.write({ path: path.replaceAll(anything, someName), whole: true })
      return
    }
    const names = this.earlierNames(path)
    // `mv a b/; rm -r b` deletes what the line itself has put there, too.
    if (more.whole) for (const [at, old] of this.namesBefore) if (liesWithin(at, path)) names.push(...old)
    const sources = from === undefined ? [undefined] : this.earlierNames(from)
    for (const source of sources) {
      const key = [path, source, more.whole].join('\n')
      if (this.written.has(key)) continue
      this.spend(0.1)
      this.written.set(key, { path, from: source, ...more })
      if (source !== undefined) this.namesBefore.set(path, [...(this.namesBefore.get(path) ?? []), source])
      for (const name of names) if (name !== path) this.write({ path: name, ...more })
    }
  }

  /** A name that the line itself has given to a file stands for that file: `mv a b; ls > b`. */
  earlierNames(place: string): string[] {
    const names: string[] = []
    for (let at = place; dirname(at) !== at; at = dirname(at))
      // What comes out of an archive beside it has no earlier name: that would lie in itself, without an end.
      for (const old of this.namesBefore.get(at) ?? [])
        if (!liesWithin(old, at)) names.push(old + place.slice(at.length))
    return names.length > 0 ? names : [place]
  }

  /** A patch writes the files that it names, below the folder `into`. */
  demandPatch(text: string, into: string, folders: readonly string[]): void {
    this.demand(!text.includes(anything))
    for (const name of filesInPatch(text)) {
      this.spend(1)
      this.demandWritable(join(into, name), folders)
      // What git puts before the path is none of it: "b/src/a.ts".
      for (const path of [name, name.replace(/^[^/]*\//, '')]) this.change(join(into, path), folders)
    }
  }

  /** The texts of the files that a word stands for. What can't be told is `anything`. */
  textsOf(path: string, folder: string): string[] {
    const place = resolve(folder, path)
    const found = namesIn(dirname(place)).filter(name => name === basename(place) || mayStandFor(basename(place), name))
    const made = this.made.get(place)
    if (made !== undefined || found.length === 0) return [made ?? anything]
    return found.map(name => {
      const file = join(dirname(place), name)
      const stats = statsOf(file)
      if (!stats?.isFile()) return anything // a pipe or device may never end
      this.spend(stats.size / bytesAStep)
      return textOfFile(file) ?? anything
    })
  }

  setVariable(name: string, values: readonly string[]): void {
    this.demand(!values.some(runsWhenCounted))
    this.variables.set(name, values)
  }

  /** Gives a function or script its words: `$1`, `$2`. */
  giveWords(words: readonly string[], isScript = this.isScript): void {
    for (const [index, word] of words.entries()) this.setVariable(`${index + 1}`, [word])
    if (isScript) for (const all of ['@', '*']) this.setVariable(all, [words.join(cut)])
  }

  make(path: string, folders: readonly string[], text: string): void {
    if (path.startsWith('/dev/')) return // `> /dev/null` leaves nothing behind
    this.onlyLooks = false
    for (const folder of folders) this.made.set(resolve(folder, path), text)
    this.change(path, folders)
  }

  noteRepositories(folders: readonly string[]): void {
    for (const named of folders) {
      let place = named
      while (!isFolder(place) && dirname(place) !== place) place = dirname(place) // the line may make it
      this.repositories.add(place)
      // `for d in */; do git -C $d status; done`
      const pattern = named.slice(place.length).split(sep).find(Boolean) ?? ''
      for (const name of namesIn(place).filter(one => mayStandFor(pattern, one)))
        if (namesIn(join(place, name)).includes('.git')) this.repositories.add(join(place, name))
    }
  }

  /** Whether a program or script was there before the line. */
  isKnown(path: string, folders: readonly string[]): boolean {
    return folders.every(folder => {
      const file = resolve(folder, path)
      return !this.made.has(file) && (!this.hasNews || isFile(file))
    })
  }

  /** Whether it has written what code gets as a module, by a name that may lack its end. */
  hasMadeModule(name: string, folders: readonly string[]): boolean {
    const starts = folders.map(folder => comparablePath(resolve(folder, name)))
    return starts.some(start => [...this.made.keys()].some(path => path.startsWith(start)))
  }

  /** Whether files came with the line that say what a task does. */
  get hasNewTasks(): boolean {
    return this.hasMade(/^(?:(?:GNU)?Makefile|package\.json|Rakefile|justfile|.*\.mk)$/i)
  }

  /** Whether files came with it of which nobody knows what they hold, and which what runs next may load: code, settings. */
  get hasNewCode(): boolean {
    return [...this.made].some(([path, text]) => text.includes(anything) && !plainData.test(basename(path)))
  }

  private hasMade(name: RegExp): boolean {
    return [...this.made.keys()].some(path => name.test(basename(path)))
  }

  /** Whether the folders were there before, or were made here: one that came with the line may hold anything. */
  isKnownFolder(folders: readonly string[]): boolean {
    const isThere = (folder: string) => this.roots.includes(folder) || this.made.get(folder) === '' || isFolder(folder)
    return !this.hasNews || folders.every(isThere)
  }

  /** Whether one of the files is among the words of commands. */
  isReadBy(words: readonly string[] = [], files: readonly string[], folders: readonly string[]): boolean {
    const places = (word: string) => folders.map(folder => comparablePath(resolve(folder, word)))
    const read = words.flatMap(places)
    return files
      .flatMap(places)
      .some(place => read.some(word => word === place || (!place.includes(someName) && mayStandFor(word, place))))
  }
}

/**
 * In a folder further down no path leads further up. So those that lie in others may go, but for hidden ones: what is
 * written there, others may run or go by. Those that are there have files to lose.
 */
export function topmost(folders: readonly string[]): string[] {
  const unlike = [...new Set(folders)]
  const isBelow = (folder: string, other: string) =>
    liesWithin(folder, other) && !/(?:^|[\\/])\./.test(relative(other, folder))
  return unlike.filter(folder => isFolder(folder) || !unlike.some(other => other !== folder && isBelow(folder, other)))
}

export function joined(a: string, b: string): string {
  return a && b ? `${a}\n${b}` : a + b
}
