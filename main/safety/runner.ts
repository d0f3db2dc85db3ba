import { homedir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { isInsideFolders } from '../shell/disk/folders'
import { isFile, isFolder } from '../shell/disk/look'
import { type Argument, hasOption, isCutShort, plainWords, readArguments, valuesOf } from './arguments'
import { isOwnModule, modulesIn, textsInCode } from './code'
import { readsNearby, staysHere } from './curl'
import { git } from './git'
import { comesAgain, installedProgram, isInstalled, isOnPath, packages, tellsOfLoss } from './installed'
import type { Line, Outcome, Standing } from './line'
import { isSeenToLose } from './losses'
import { filesFound, outputOf } from './outputs'
import { judgeOwnCode, judgeOwnTasks } from './own-code'
import { isGitsOwn, mayHoldSecrets } from './paths'
import {
  archiveOf,
  deleting,
  findProgram,
  isRiskyTask,
  neverUnasked,
  onlyLooks,
  type Program,
  takesPipedPaths,
} from './programs'
import { filesForPython } from './python-modules'
import { anything, isUnsure, namesStream, type ShellStep, someName } from './script'
import { isPlainSetting } from './variables'
import { isBatchFile } from './windows-programs'

/** Judges programs with what they get, and what they would run in turn. */
export class Runner {
  private hasMoved = false

  constructor(
    private readonly line: Line,
    private readonly follow: (step: ShellStep, standing: Standing) => Outcome,
  ) {}

  run([name = '', ...words]: readonly string[], standing: Standing): Outcome {
    const { folders, input } = standing
    const stays = (output: string): Outcome => ({ done: folders, failed: folders, output })
    if (!name) return stays(input)
    this.line.spend(words.length / 20)
    this.line.demand(!name.includes(anything))
    if (this.line.isPowerShell) this.noteVariables(name, words)
    const body = this.line.functions.get(this.line.isPowerShell ? name.toLowerCase() : name)
    if (body) {
      this.line.demandInside(words, folders)
      this.line.giveWords(words)
      return this.follow(body, standing)
    }
    switch (name.toLowerCase()) {
      case 'cd':
      case 'chdir':
      case 'pushd':
      case 'push-location':
      case 'set-location':
      case 'sl':
        return this.changeFolder(words, folders)
      case 'popd':
      case 'pop-location':
        return this.changeFolder(['-'], folders)
      case 'read':
        this.readInto(plainWords(readArguments([...words, 'REPLY'], '-p -d -n -N -t -u -i')), input)
        break
      case 'exec':
        if (words.length > 0) break
        this.line.demand(input === '') // what follows would read it
        return stays(anything)
      case 'export':
      case 'declare':
      case 'typeset':
        for (const word of plainWords(readArguments(words))) {
          const [, variable = word, given] = /^(\w+)=(.*)$/s.exec(word) ?? [] // in quotes, both are one word
          for (const value of given === undefined ? (this.line.variables.valuesOf(variable) ?? []) : [given])
            this.line.demand(value === anything || isPlainSetting(variable, value, true))
        }
        break
      case 'command':
        if (/^-[vV]/.test(words[0] ?? '')) return stays(someName)
        break
    }
    return stays(this.runProgram(name, words, standing))
  }

  /** `ls -OutVariable a` and `set a x` give `$a` another value. */
  private noteVariables(name: string, words: readonly string[]): void {
    const isSet = name.toLowerCase() === 'set'
    for (const [at, word] of words.entries()) {
      const [, variable] = /^-\w*v\w*:(.*)$/is.exec(word) ?? []
      if (isSet || variable || /^-\w*v\w*$/i.test(words[at - 1] ?? ''))
        this.line.variables.set((variable ?? word).replace(/^\+/, '').toLowerCase(), [anything])
    }
  }

  private changeFolder(words: readonly string[], folders: string[]): Outcome {
    const [target = '~'] = words.filter(word => !/^-./.test(word))
    if (target === '-') {
      this.line.demand(this.hasMoved) // else nobody knows where it leads
      return { done: [...this.line.roots], failed: folders, output: '' }
    }
    this.hasMoved = true
    this.line.demandInside([target], folders)
    const done = folders.map(folder => resolve(folder, target.replace(/^~/, homedir())))
    if (target.includes(anything) || !done.every(folder => this.line.mayEnter(folder)))
      return { done: folders, failed: folders, output: '' }
    const isThere = done.every(folder => folder.includes(someName) || this.line.made.has(folder) || isFolder(folder))
    return { done, failed: isThere ? [] : folders, output: '' }
  }

  /** A line, or a word of it, comes to stand in a variable. */
  private readInto(names: readonly string[], input: string): void {
    const isKnown = !input.includes(anything) && !this.line.variables.cutsOddly
    const values = isKnown ? [...input.split('\n'), ...input.split(/\s+/)] : [anything]
    for (const name of names) this.line.setVariable(name, values)
  }

  /** Answers what it writes. */
  private runProgram(name: string, words: readonly string[], standing: Standing): string {
    const { folders } = standing
    const isPath = /[\\/]/.test(name)
    if (this.line.isPowerShell && words.some(word => /[&|<>\n]/.test(word)))
      this.line.demand(!isBatchFile(name, folders))
    const plainName = basename(name.replaceAll('\\', '/')).replace(/\.(?:exe|cmd|bat|ps1)$/i, '')
    const called = this.line.isPowerShell ? plainName.toLowerCase() : plainName
    // To PowerShell, "where" is a command of its own, and "where.exe" a program.
    const calls = (called === 'where' && findProgram(name.toLowerCase(), words)) || findProgram(called, words)
    if (isPath) this.line.noteScript(name, words, folders, false)
    judgeOwnTasks(this.line, called, words, folders)
    if (deleting.has(called.toLowerCase())) {
      if (this.deletesOnlyInstalled(words, standing)) return ''
    } else this.line.loses ||= isSeenToLose(called, words, calls)
    if (!calls) {
      // Not a program that everybody has, so it must be one of the project's own.
      this.line.demand(isPath && !neverUnasked.has(plainName.toLowerCase()))
      if (isInstalled(name)) this.checkInstalled(plainName, words, standing)
      this.runFile(name, words, standing)
      return anything
    }
    if (this.line.isPowerShell && takesPipedPaths.has(name.toLowerCase()))
      this.line.demandInside(standing.input.split('\n'), folders)
    if (isPath) this.runFile(name, [], standing)
    let inside = standing
    if (plainName === 'git') {
      const steps = valuesOf(readArguments(calls[0]?.words ?? [], git.takes), '-C')
      const way = steps.map(step => step.replace(/^~(?=\/|$)/, homedir()))
      const own = folders.map(folder => resolve(folder, ...way))
      inside = { ...standing, folders: own.filter(folder => this.line.mayEnter(folder)) }
      this.line.noteRepositories(inside.folders)
    }
    const { program = {}, words: given = [] } = calls.at(-1) ?? {}
    const { shows, prints, brings, texts, runs, discards, takes = '', text = '' } = program
    const asked = discards?.(readArguments(given, `${takes} ${text}`))
    if (asked) for (const folder of inside.folders) this.line.discarded.push({ folder, asked })
    this.line.onlyLooks &&= onlyLooks(program, given)
    const onlyHandles = shows || prints !== undefined || brings !== undefined || texts === 99 || plainName === 'git'
    this.line.demand(onlyHandles || (!this.line.hasNewCode && this.line.isKnownFolder(folders)))
    this.line.demand(onlyHandles || runs !== undefined || !words.some(namesStream))
    let output = ''
    for (const [at, { program, words: own }] of calls.entries())
      output = this.call(program, own, at === 0 ? standing : inside)
    return output
  }

  /** Notes what is deleted. Installed packages come again and need no copy, so to delete only these asks nobody. */
  private deletesOnlyInstalled(words: readonly string[], { folders, input }: Standing): boolean {
    const { line } = this
    const named = plainWords(readArguments(words)).filter(word => word !== '')
    // PowerShell deletes what is piped to it.
    const given = named.length > 0 || !line.isPowerShell ? named : input.split('\n')
    const isInstalled = (word: string) => folders.every(folder => comesAgain(resolve(folder, word)))
    const isOnlyInstalled = given.length > 0 && given.every(isInstalled)
    if (isOnlyInstalled) {
      line.onlyLooks = false
      line.demandInside(given, folders)
    }
    for (const word of given) {
      if (!isInstalled(word)) {
        line.loses ||= !line.isTemporary(word, folders) && !line.isMadeAnew(word, folders)
        line.change(word, folders, { whole: true })
      } else if (!word.includes(packages)) line.change(word, folders) // what lists their versions is small, and has a copy
    }
    return isOnlyInstalled
  }

  private call(program: Program, words: readonly string[], standing: Standing): string {
    const { folders } = standing
    const { asks, only, tasks, sends, shows, takes = '', text = '', code = '', target = '' } = program
    // What the program that it runs gets is none of its own.
    const isStarter = /^(?:command|packaged|installed|text)$/.test(program.runs ?? '')
    const taking = isStarter ? takes : `${takes} ${text} ${code} ${target}`
    this.line.demand(!words.some(word => isCutShort(word, taking)))
    const all = readArguments(words, taking)
    const first = isStarter ? (all.find(({ option }) => option === '')?.at ?? words.length) : words.length
    const args = all.filter(({ at }) => at < first)
    this.noteFiles(program, args, standing)
    this.line.demand(!hasOption(args, `${asks} --overwrite`) && !args.some(({ option }) => /^--?\*/.test(option)))
    const isThere = (path: string) => folders.some(at => isFile(resolve(at, path)) || isFolder(resolve(at, path)))
    this.line.demand(!only || only(args, isThere, text => !this.line.guesses.has(text)))
    if (tasks) this.line.demand(!plainWords(args).some(isRiskyTask) && !this.line.hasNewTasks)
    if (sends && !staysHere(args)) {
      // PowerShell's also send what is piped to them.
      const sent = this.line.isPowerShell ? [...words, standing.input] : words
      this.line.demand(!sent.some(word => word.includes(anything) || word.includes(someName)))
      this.line.demand(program.texts !== undefined || !readsNearby(args))
    }
    // PowerShell's own commands read the files that are piped to them.
    if (program.fromInput || (shows && this.line.isPowerShell))
      this.line.demand(standing.piped?.some(mayHoldSecrets) !== true)
    if (program.patches) this.checkPatches(args, standing)
    this.load(program.loads?.(args) ?? [], folders)
    if (isStarter) {
      this.line.demandInside(
        args.map(({ value }) => value),
        folders,
      )
      return this.runInner(program, words.slice(first), args, standing)
    }
    if (program.runs === 'found') return this.runFound(program, words, standing)
    if (program.runs) return this.interpret(program, words, args, standing)
    this.checkPaths(program, args, folders)
    // By these, a script finds where it lies.
    if (program.prints === 'folder' && this.line.isScript)
      return dirname(plainWords(args)[0] ?? join(folders[0] ?? '', someName))
    return program.prints === 'words' ? this.printed(words) : outputOf(program, args, standing)
  }

  /** Files that come with the line, so that nobody knows what they hold. */
  private noteFiles(program: Program, args: readonly Argument[], { folders, input, piped = [] }: Standing): void {
    const { line } = this
    const { brings } = program
    const words = plainWords(args)
    for (const name of filesWritten(program, args)) {
      line.change(name, folders)
      // Which files these are only comes out when it runs. All that there are may be too much, but not what is named.
      if (line.guesses.has(name)) for (const word of piped) line.change(word, folders, { whole: true })
    }
    if (program.runs === 'found' && hasOption(args, '-delete'))
      for (const word of words) line.change(word, folders, { whole: true })
    if (brings === 'folders') for (const word of words) line.make(word, folders, '')
    if (brings === 'anything' && !hasOption(args, '-c --create -t --list -l')) {
      line.hasNews = true
      line.make('unpacked', folders, anything)
      const [into = '.'] = valuesOf(args, '-C -d --directory')
      // `tar xf a.tar` and `unzip -o a.zip`. Without that, unzip leaves alone what is there.
      const isOver = hasOption(args, '-x --extract --get -o') || /^[a-z]*x[a-z]*$/.test(words[0] ?? '')
      if (isOver && !hasOption(args, '-k --keep-old-files')) line.unpack(archiveOf(args), into, folders)
    }
    if (brings === 'files' || brings === 'downloads' || brings === 'output') {
      line.hasNews = true
      const given = brings === 'files' ? words : valuesOf(args, '-o -O --output --output-document -OutFile')
      const named = given.filter(name => name !== '' && name !== '-')
      const byAddress =
        named.length === 0 && (brings === 'downloads' || hasOption(args, '-O --remote-name --remote-name-all'))
      for (const name of byAddress ? words.map(nameInAddress) : named) line.make(name, folders, anything)
    }
    if (brings === 'copies') this.noteCopies(program, args, folders, input)
  }

  private noteCopies({ target, moves, keeps }: Program, args: readonly Argument[], folders: string[], input: string) {
    const { line } = this
    const words = plainWords(args)
    const [named] = valuesOf(args, target)
    const to = named ?? words.at(-1) ?? ''
    const given = named === undefined ? words.slice(0, -1) : [...words]
    if (line.isPowerShell && given.length === 0 && input) {
      given.push(...input.split('\n'))
      for (const word of given.filter(isUnsure)) line.guesses.add(word)
    }
    // PowerShell's own commands leave alone what is there, unless they are told otherwise.
    const replaces = line.isPowerShell ? hasOption(args, '-Force') : !hasOption(args, keeps)
    for (const word of given) {
      const isApart = !keeps || !replaces || line.liesApart(word, to, folders)
      line.demandCopy(word, to, folders, moves)
      line.demand(isApart)
    }
    if (!words.every(word => line.isKnown(word, folders))) line.make(to, folders, anything)
  }

  private checkPaths(
    {
      text,
      texts = 0,
      textFrom,
      textsBehind = Number.POSITIVE_INFINITY,
      shows,
      changes,
      prints,
      brings,
      target,
    }: Program,
    args: readonly Argument[],
    folders: readonly string[],
  ) {
    const showsNames = prints === 'names' || prints === 'paths'
    const onlyLooks = showsNames || (shows && !hasOption(args, '-i -o --in-place --output'))
    const writes = brings !== undefined || hasOption(args, changes)
    const showsNone = showsNames || prints === 'nothing'
    const onlyFills = brings === 'folders' || brings === 'files' || brings === 'copies'
    const first = hasOption(args, textFrom) ? 0 : texts
    const last = hasOption(args, target) ? undefined : args.at(-1)
    let words = 0
    for (const arg of args) {
      const { option, value } = arg
      if (!option) words++
      if (option ? hasOption([arg], text) : words <= first || words > textsBehind) continue
      this.line.demandInside([option, value], folders)
      // `cp .env.example .env` shows nothing. But `tar cf a.tar .env` puts it where anybody reads it.
      const isTarget = option ? !target || hasOption([arg], target) : arg === last && onlyFills
      for (const path of this.line.isPowerShell ? value.split(/,\s*/) : [value]) {
        this.line.demand(onlyLooks || !isGitsOwn(path))
        if (writes) this.line.demandWritable(path, folders)
        else if (!shows && !prints) this.line.demandNoGuide(path, folders) // many options name a file to write
        this.line.demand(showsNone || (isTarget && !shows) || !this.line.leadsToSecrets(path, folders))
      }
    }
  }

  private checkPatches(args: readonly Argument[], { folders, input, from = [] }: Standing): void {
    const named = plainWords(args).filter(name => name !== '-')
    const files = named.length > 0 ? named : from
    this.line.demandInside(files, folders)
    const texts = files.flatMap(file => folders.flatMap(folder => this.line.textsOf(file, folder)))
    const [into = ''] = valuesOf(args, '--directory')
    for (const text of files.length > 0 ? texts : [input]) this.line.demandPatch(text, into, folders)
  }

  /** What begins like an option is written out, too: `echo '-x'`. */
  private printed(words: readonly string[]): string {
    const first = words.findIndex(word => this.line.isPowerShell || !/^(?:-[neE]+|--)$/.test(word))
    const text = (first < 0 ? [] : words.slice(first))
      .join(' ')
      .replace(/\\[nt]/g, ' ')
      .replace(/(?<=^|\s)%s(?=\s|$)/g, '')
    return /[\\%]/.test(text) ? anything : text.trim()
  }

  /** `env A=1 rm b` runs "rm b". */
  private runInner(
    program: Program,
    words: readonly string[],
    options: readonly Argument[],
    standing: Standing,
  ): string {
    const { runs, skip = 0, texts, fromInput } = program
    if (runs === 'text') {
      this.line.demand(options.every(({ option }) => /^[\w-]*$/.test(option))) // `eval $'-x\nrm a'` gets no option
      return words.length > 0 ? this.runText(words.slice(0, texts).join(' '), standing) : anything
    }
    let at = 0
    for (; /^\w+=/.test(words[at] ?? ''); at++) {
      const [name = '', ...value] = (words[at] ?? '').split('=')
      this.line.demand(isPlainSetting(name, value.join('='), true))
    }
    const inner = words.slice(at + skip)
    this.line.demand(inner.length > 0) // `env` alone shows all variables, and so the keys among them
    if (fromInput) return this.runForEach(inner, valuesOf(options, fromInput)[0], standing)
    if (runs === 'command') return this.run(inner, standing).output
    return this.runPackaged(inner, standing, runs === 'installed' && !hasOption(options, '-p --package'))
  }

  /** xargs puts what it reads behind the words, or in place of a mark. */
  private runForEach(words: readonly string[], mark: string | undefined, standing: Standing): string {
    const read = standing.input.split(/\s+/).filter(word => word !== '')
    for (const word of read) if (isUnsure(word)) this.line.guesses.add(word)
    const each = mark ? (read.length > 0 ? read : [someName]) : []
    const all = mark ? each.map(value => this.filledIn(words, mark, value)) : [[...words, ...read]]
    return all.map(one => this.run(one, { ...standing, input: '' }).output).join('\n')
  }

  private filledIn(words: readonly string[], mark: string, value: string): string[] {
    return words.map(word => {
      const filled = word.replaceAll(mark, value)
      if (filled !== word && isUnsure(value)) this.line.guesses.add(filled)
      return filled
    })
  }

  /** A program that a package brings, or a script: `npx eslint .`, `uv run main.py`. */
  private runPackaged([name = '', ...words]: readonly string[], standing: Standing, mayBeOwn: boolean): string {
    if (/^\.{0,2}[\\/]|\.(?:py|sh|[cm]?[jt]sx?)$/.test(name)) {
      this.runFile(name, words, standing)
      return anything
    }
    const isOpen = (folder: string) => isInsideFolders(folder, this.line.roots)
    const own = standing.folders.map(folder => (mayBeOwn ? installedProgram(name, folder, isOpen) : null))
    if (own[0] && !own.includes(null) && !findProgram(name, words)) return this.run([own[0], ...words], standing).output
    const plainName = name.replace(/(?<=.)@[\w.^~-]+$/, '')
    // "x/y" is a project of somebody on the net.
    this.line.demand(!plainName.includes('/') || /^@(?:biomejs\/biome|tailwindcss\/cli|angular\/cli)$/.test(plainName))
    return this.run([basename(plainName), ...words], standing).output
  }

  /**
   * A program of the project's packages counts as its scripts do. But those delete what they always do, and this one what
   * it is told to; it may also get code or a command.
   */
  private checkInstalled(name: string, words: readonly string[], standing: Standing): void {
    const { line } = this
    const commands = words.flatMap((word, at) => [words.slice(at), word.split('=').slice(1)]) // also `--exec=reboot`
    line.demand(standing.input === '' && !line.hasNewCode)
    line.demand(!line.isReadBy(words, [...line.made.keys()], standing.folders))
    line.demand(![name, ...words].some(word => tellsOfLoss(word) || /[\s;|&$`()<>]/.test(word)))
    for (const command of commands) if (isOnPath(command[0] ?? '')) this.run(command, standing)
  }

  /** `find -exec rm {} ;` */
  private runFound(program: Program, words: readonly string[], standing: Standing): string {
    const at = words.findIndex(word => /^-(?:exec|ok)(?:dir)?$/.test(word))
    const tests = readArguments(at < 0 ? words : words.slice(0, at), `${program.takes} ${program.text}`)
    this.checkPaths(program, tests, standing.folders)
    const found = filesFound(tests, standing.folders)
    if (at < 0) return hasOption(tests, program.parts) ? anything : found
    const end = words.findIndex((word, index) => index > at && /^[;+]$/.test(word))
    this.line.demand(end > 0 && !tests.some(({ value }) => mayHoldSecrets(value)))
    if (end < 0) return anything
    // "-execdir" runs it where it found something.
    const within = /dir$/.test(words[at] ?? '') ? standing.folders.map(folder => join(folder, someName)) : []
    const piped = tests.map(({ value }) => value)
    for (const path of found.split('\n')) {
      const inner = this.filledIn(words.slice(at + 1, end), '{}', path)
      this.run(inner, { ...standing, folders: [...standing.folders, ...within], input: '', piped })
    }
    this.runFound(program, words.slice(end + 1), standing)
    return anything
  }

  /** A program that runs code: from an option, a file, or what it reads. */
  private interpret(
    { runs, code, checks }: Program,
    words: readonly string[],
    args: readonly Argument[],
    standing: Standing,
  ): string {
    const { folders, input } = standing
    // What stands behind the file is the script's own.
    const first = args.find(({ option }) => option === '')?.at ?? words.length
    const own = args.filter(({ at }) => at < first)
    const module = runs === 'python' ? own.find(({ option }) => /^-\w*m$/.test(option)) : undefined
    if (module) {
      const [tool = '', ...more] = words.slice(module.at + 1)
      if (tool) this.line.programs.push(...folders.flatMap(folder => filesForPython(folder, tool)))
      return this.run([tool, ...more], standing).output // `python -m pytest`
    }
    const given = own.filter(arg => hasOption([arg], code))
    this.line.demand(!own.some(({ option, value }) => option !== '' && namesStream(value)))
    this.line.demandInside(
      args.filter(arg => !given.includes(arg)).map(({ value }) => value),
      folders,
    )
    this.load(
      own.filter(arg => arg.option !== '' && !given.includes(arg)).map(({ value }) => value),
      folders,
    )
    if (runs === 'shell' && given.length > 0) this.line.giveWords(plainWords(args).slice(1), true) // the first is its name
    if (given.length > 0) return given.map(({ value }) => this.runCode(runs, value, standing)).join('\n')
    const [named = '-', ...more] = plainWords(args)
    this.line.demand(runs !== 'shell' || !named.startsWith('+')) // "+n" takes back "-n"
    if (hasOption(own, checks)) return anything
    const file = runs === 'shell' && hasOption(own, '-s') ? '-' : named
    if (/^(?:-|\/dev\/(?:stdin|fd\/0))$/.test(file)) return input ? this.runCode(runs, input, standing) : ''
    const written = folders.map(folder => this.line.made.get(resolve(folder, file)))
    if (!written.includes(undefined)) return written.map(text => this.runCode(runs, text ?? '', standing)).join('\n')
    if (runs === 'shell') this.line.noteScript(file, more, folders, true)
    this.runFile(file, more, standing, words.slice(first + 1))
    return anything
  }

  private runCode(runs: Program['runs'], code: string, standing: Standing): string {
    if (runs === 'shell') {
      this.line.demand(!this.line.isPowerShell) // to that, bash's "r\m" is a path
      return this.runText(code, standing)
    }
    this.line.demand(runs !== 'script' && !code.includes(anything))
    if (runs === 'python') this.line.programs.push(...standing.folders.flatMap(folder => filesForPython(folder)))
    const texts = textsInCode(code, runs === 'python' ? 'python' : 'script')
    this.line.demand(texts !== null && !texts.some(text => mayHoldSecrets(text) || text.includes('://')))
    this.line.demandInside(texts ?? [], standing.folders)
    this.load(modulesIn(code), standing.folders)
    return anything
  }

  private runText(text: string, standing: Standing): string {
    this.line.demand(!text.includes(anything))
    this.line.spend(text.length / 50)
    return this.follow(this.line.read(text), standing).output
  }

  /**
   * A script of the project is like its tests: the user knows it. One that only comes with this line nobody knows, and a
   * task such as "deploy" tells what it does.
   */
  private runFile(path: string, words: readonly string[], standing: Standing, all = words): void {
    const { folders } = standing
    this.line.onlyLooks = false
    this.line.demand(!namesStream(path) && !path.includes('://') && this.line.isKnown(path, folders))
    this.demandHarmless([basename(path), ...words])
    // Links of programs often lead out, as `.venv/bin/python` does.
    const isBelow = !/^[~\\/]|^[a-z]:|\.\./i.test(path)
    this.line.demandInside(isBelow ? words : [path, ...words], folders)
    judgeOwnCode(this.line, path, all, standing)
  }

  /** A file of the project that is loaded counts as one that is run, a package doesn't. */
  private load(modules: readonly string[], folders: readonly string[]): void {
    const files = modules.map(name => name.replaceAll('\\', '/')).filter(name => isOwnModule.test(name))
    this.demandHarmless(files.map(file => basename(file)))
    this.line.demand(!files.some(file => this.line.hasMadeModule(file, folders)))
  }

  private demandHarmless(names: readonly string[]): void {
    this.line.demand(!names.some(name => /^[\w:-]+(?:\.\w{1,3})?$/.test(name) && isRiskyTask(name)))
  }
}

/** Files that a program changes where they lie, and those that an option such as "-o" names. */
function filesWritten({ shows, prints, changes, writes }: Program, args: readonly Argument[]): string[] {
  const isChanging = hasOption(args, changes)
  const named = args.flatMap(({ option, value }, at) => {
    if (/^(?:-\w*o|--?out[\w-]*)$/i.test(option)) return value || (args[at + 1]?.value ?? '')
    return /^-o(.+)/.exec(option)?.[1] ?? []
  })
  return [
    ...(isChanging || !(shows || prints) ? named : []),
    ...(isChanging ? args.map(({ value }) => value) : []),
    ...(writes?.(args) ?? []),
  ].filter(name => name !== '')
}

/** What a download is called: "https://x.y/a/b.zip?c" becomes "b.zip". */
function nameInAddress(address: string): string {
  return address.replace(/[?#].*$|\/+$|\.git$/gs, '').replace(/^.*\//s, '')
}
