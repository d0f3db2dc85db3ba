/*
 * Follows a parsed shell line without running it and throws MustAsk at the first thing that the
 * user has to decide; returning normally means that nothing of the kind was met. Each step takes
 * the folders and the input left by the step before and hands on folders and output. Commands are
 * first expanded into all word lists they may come to, then checked as programs, which can lead
 * back into the walk through functions, nested lines and substitutions. Variables, functions,
 * written files and spent effort live in the Judge and are not reset, so steps must be followed in
 * the order of the line.
 */
import { homedir, tmpdir } from 'node:os'
import { basename, resolve, sep } from 'node:path'
import { isFile, isFolder } from '../../shell/disk/look'
import { type Argument, hasOption, plainWords, readArguments, valuesOf } from './arguments'
import { textsInCode } from './code'
import { isGitsOwn, mayHoldSecrets, staysInside } from './paths'
import { findProgram, isRiskyTask, neverUnasked, type Program, staysHere } from './programs'
import { anything, type Command, cut, type Piece, type Step, someName, type Word } from './script'

/** Thrown where the user must be asked. */
export class MustAsk extends Error {}

/** Where the shell may stand after a step, by whether it succeeded, and what the step writes. */
interface Outcome {
  /**
   * An empty list means that the step is taken not to end this way: `cd` into a folder that exists
   * has an empty `failed`.
   */
  done: string[]
  failed: string[]
  /**
   * Holds the marks `anything` or `someName` where the real text can't be known before the line
   * runs.
   */
  output: string
}

/** What the shell has at hand when a step begins. */
interface Standing {
  /** The folders in which it may be. */
  folders: string[]
  /** What the step can read. */
  input: string
}

/** A line for which more would have to be looked at is none that anybody writes. */
const mostEffort = 3000
/**
 * Caps what a word or a command may come to: three words with six possible values each give 216
 * readings, which is already too many.
 */
const mostReadings = 200
/** `<(ls)` is a file from which one reads what the command writes. */
const streamFile = '/dev/fd/63'

/** Variables that name programs, or files that programs load. */
const programVariables = new RegExp(
  `(?:${[
    'shellopts|bashopts|^ps\\d|pager|editor|visual|browser|askpass|git_ssh|command|external_diff|shell|cdpath|^env|bash_env|lessopen',
    'lessclose|pythonstartup|pythonhome|perl5opt|perl5lib|rubyopt|java_tool_options|_options',
  ].join('|')})$|^(?:ld|dyld|git_(?:config|dir|exec|work|object|template|proxy)|bash_func)_?`,
  'i',
)
/** Where the project's own programs lie, for which a line may widen the path. */
const programFolder = /^(?:\.\/)?(?:[\w-]+\/)*(?:node_modules\/\.bin|\.?venv\/bin|vendor\/bin)$/
/**
 * For variables that name a program, `less -R` or an empty value passes, while `less +F` or a path
 * does not.
 */
const plainPrograms = /^(?:(?:cat|less|more|true|:)(?: -\w+)*)?$/

/** Follows a line as the shell would run it. Throws at the first thing for which the user must be asked. */
export class Judge {
  /**
   * Values are added and not replaced, because a branch or a loop may or may not have run. Reading
   * a variable therefore yields all that it may hold.
   */
  private readonly variables = new Map<string, Set<string>>()
  private readonly functions = new Map<string, Step>()
  /** Folders that the line makes, and the texts of files that it writes. */
  private readonly made = new Map<string, string>()
  /**
   * Once set, a script must already be on the disk to count as known, since a missing one may
   * arrive with the download.
   */
  private hasFetched = false
  private hasMoved = false
  private effort = 0

  /**
   * The roots go to staysInside with the paths that are checked, and they are also the places to
   * which `cd -` may lead back.
   */
  constructor(
    private readonly roots: readonly string[],
    /** Reads a text as the shell does. */
    private readonly read: (text: string) => Step,
    private readonly isPowerShell: boolean,
  ) {}

  follow(step: Step, standing: Standing): Outcome {
    // Nested steps pay from the same budget, so a function that calls itself ends in MustAsk
    // instead of running on without end.
    this.spend(1)
    const { folders, input } = standing
    switch (step.kind) {
      case 'command':
        return this.command(step, standing)
      case 'row': {
        const whole: Outcome = { done: folders, failed: [], output: '' }
        for (const next of step.steps) {
          const { done, failed, output } = this.follow(next, { folders: whole.done, input })
          // The next step runs whether this one succeeded or not. After `cd a;` in /p, with `a`
          // not known to exist, done is /p/a and failed is /p, of which topmost keeps /p.
          whole.done = topmost([...done, ...failed])
          whole.output = joined(whole.output, output)
        }
        return whole
      }
      case 'and':
      case 'or': {
        const first = this.follow(step.first, standing)
        const [goesOn, ends] = step.kind === 'and' ? [first.done, first.failed] : [first.failed, first.done]
        // The second step is judged even if the first seems unable to end so. In `cd src || exit
        // 1` with src present, `failed` is empty, and the folders from before stand in.
        const next = this.follow(step.next, { folders: goesOn.length > 0 ? goesOn : folders, input })
        const output = joined(first.output, next.output)
        // Success of `cd a && make` leaves only the folder of the second step, but failure may
        // have come from either step, so both sets of folders are kept.
        if (step.kind === 'and') return { done: next.done, failed: topmost([...ends, ...next.failed]), output }
        return { done: topmost([...ends, ...next.done]), failed: next.failed, output }
      }
      case 'pipe': {
        // Each part starts in the original folders and reads the output of the part before. Where
        // a part moves to is still added to the result, as some shells run the last part of a pipe
        // in the shell itself.
        let [at, output] = [folders, input]
        for (const next of step.steps) {
          const outcome = this.follow(next, { folders, input: output })
          at = topmost([...at, ...outcome.done, ...outcome.failed])
          output = outcome.output
        }
        return { done: at, failed: [], output }
      }
      case 'apart':
        // A subshell can't move the outer shell, so its folders are dropped. Its variables stay
        // among the possible values, and a MustAsk inside still ends the whole judgement.
        return { done: folders, failed: folders, output: this.follow(step.body, standing).output }
      case 'maybe':
        return this.often(step, standing)
      case 'function':
        // The body is judged when the function is called, because only then are its folders, input
        // and arguments known.
        this.functions.set(step.name, step.body)
        return { done: folders, failed: [], output: '' }
      case 'unclear':
        throw new MustAsk()
    }
  }

  /** Until nothing changes any more. */
  private often({ steps, variable, values }: Step & { kind: 'maybe' }, { folders, input }: Standing): Outcome {
    // All values of a loop go into the variable at once, so one pass over the body judges them
    // together: `for f in a b` gives f both "a" and "b".
    if (values)
      this.set(
        variable ?? '',
        values.flatMap(value => this.textsOf(value, { folders, input })),
      )
    let [at, output, before] = [folders, '', '']
    // `before` starts empty and so differs from any state, which makes the body run at least once.
    // Five rounds may pass before things settle: `x=a$x` yields a new, longer value each time, and
    // the sixth round throws.
    for (let round = 0; before !== this.state(at); round++) {
      this.demand(round < 5)
      before = this.state(at)
      for (const step of steps) {
        const outcome = this.follow(step, { folders: at, input })
        at = topmost([...at, ...outcome.done, ...outcome.failed])
        output = joined(output, outcome.output)
      }
    }
    return { done: at, failed: at, output }
  }

  /**
   * Counting the values is enough to notice a change, since the sets only grow.
   */
  private state(folders: readonly string[]): string {
    return JSON.stringify([folders, [...this.variables].map(([name, values]) => [name, values.size])])
  }

  private command({ words, sets, files, input: given }: Command, { folders, input }: Standing): Outcome {
    const standing = { folders, input: given ? this.textsOf(given, { folders, input }).join('\n') : input }
    // With a program behind them, as in `A=1 make`, the assignments reach its environment and are
    // checked more strictly than a bare `A=1`.
    const isExport = words.length > 0
    for (const { name, value } of sets) this.assign(name, this.textsOf(value, standing), isExport)

    const readings = this.readingsOf(words, standing)
    for (const { path, writes, appends } of files) {
      const texts = this.textsOf(path, standing)
      // A redirection is checked for all texts its path may come to, from all folders in which the
      // shell may be. Writing must keep off git's own files, reading off files that may hold
      // secrets.
      this.demand(texts.every(text => this.isInside(text, folders) && !(writes ? isGitsOwn : mayHoldSecrets)(text)))
      // A file that is read takes the place of what came through the pipe. Its contents count as
      // unknown, except that /dev/null is known to be empty.
      if (!writes) standing.input = texts.includes('/dev/null') ? '' : anything
      // A file that only gets emptied is lost.
      const isEmptied =
        writes && !appends && readings.some(words => /^(?:|:|true|cat \/dev\/null)$/.test(words.join(' ')))
      // `: > notes.txt` must be asked about, whereas `: > /tmp/x` passes this check. A bare `>
      // file` has no words, joins to an empty text and counts as emptying too.
      this.demand(!isEmptied || texts.every(text => /^\/(?:dev|tmp)\//.test(text)))
    }
    const outcome: Outcome = { done: [], failed: [], output: '' }
    // Each reading is run on its own and the results are merged, so a single reading that needs
    // the user is enough to stop the line.
    for (const words of readings) {
      const { done, failed, output } = this.run(words, standing)
      outcome.done = topmost([...outcome.done, ...done])
      outcome.failed = topmost([...outcome.failed, ...failed])
      outcome.output = joined(outcome.output, output)
    }
    // Files are recorded after the run, when the output is known. If a later step runs such a file
    // as code, interpret takes the text from here. After appending, the older part is unknown, so
    // the whole text is.
    for (const { path, writes, appends } of files) {
      const text = appends ? anything : outcome.output
      if (writes) for (const file of this.textsOf(path, standing)) this.make(file, folders, text)
    }
    return outcome
  }

  /**
   * The path is recorded under each folder in which the shell may be. Folders get the empty
   * default text, as only their being there matters.
   */
  private make(path: string, folders: readonly string[], text = ''): void {
    for (const folder of folders) this.made.set(resolve(folder, path), text)
  }

  /** A program and what it gets. */
  private run([name = '', ...words]: readonly string[], standing: Standing): Outcome {
    const { folders, input } = standing
    const stays = (output: string): Outcome => ({ done: folders, failed: folders, output })
    // Without a program, as in `$(< notes.txt)`, what was read is also what comes out.
    if (!name) return stays(input)
    this.spend(words.length / 20)
    this.demand(!name.includes(anything))
    // Functions come before programs, as in the shell, so one named like a known program is judged
    // by its body. Arguments add up over calls: after `f a` and `f b`, `$1` may be "a" or "b".
    const body = this.functions.get(name)
    if (body) {
      this.demand(words.every(word => this.isInside(word, folders)))
      for (const [index, word] of words.entries()) this.set(`${index + 1}`, [word])
      return this.follow(body, standing)
    }
    // REPLY is the name that the shell uses when none is given. This does not return: `read`
    // itself must still be found among the programs below.
    if (name === 'read') {
      for (const word of plainWords(readArguments([...words, 'REPLY'], '-p -d -n -N -t -u -i')))
        this.set(word, this.linesOf(input))
    }
    // They would empty the file.
    if (name === 'tee') this.demand(input.trim() !== '' || words.includes('-a'))
    if (/^set-content$/i.test(name)) this.demand(words.at(-1) !== '')
    if (name === 'exec' && words.length === 0) return stays('') // only its files count
    if (name === 'command' && /^-[vV]/.test(words[0] ?? '')) return stays(someName)
    if (/^(?:cd|chdir|pushd|push-location|set-location|sl)$/i.test(name)) return this.changeFolder(words, folders)
    if (/^(?:popd|pop-location)$/i.test(name)) return this.changeFolder(['-'], folders)

    const isPath = /[\\/]/.test(name)
    // A link to a program outside is usual: ".venv/bin/python".
    if (isPath) this.demand(isBelow(name) || this.isInside(name, folders))
    // Reduces a path to the name under which programs are listed: `.venv/bin/python` gives
    // "python", and `C:\tools\Git.EXE` gives "Git", which PowerShell's indifference to case then
    // turns into "git".
    const short = basename(name.replaceAll('\\', '/')).replace(/\.(?:exe|cmd|bat|ps1)$/i, '')
    const calls = findProgram(this.isPowerShell ? short.toLowerCase() : short, words)
    // An unlisted program passes only if it was called by a path; a bare unknown name could be
    // anything on the PATH.
    if (!calls) {
      // A program of the project's own.
      this.demand(isPath && !neverUnasked.has(short.toLowerCase()))
      this.runFile(name, words, folders)
      return stays(anything)
    }
    // A file that the line itself has written may merely bear the name of a known program.
    if (isPath) this.demand(this.isKnown(name, folders))
    let output = ''
    // All calls are judged, but only the output of the last one is passed on.
    for (const call of calls) output = this.call(call.program, call.words, standing)
    // Lets `cd` count on the new folder: after `mkdir out; cd out`, changeFolder finds it in
    // `made` and leaves `failed` empty.
    if (/^(?:mkdir|md|new-item|ni)$/i.test(name)) for (const word of words) this.make(word, folders)
    if (
      /^(?:curl|wget|git|iwr|irm|invoke-\w+|tar|unzip)$/i.test(short) &&
      !/^(?:status|add|commit)$/.test(words[0] ?? '')
    ) {
      // Affects the steps that follow, not this one. Only the first word is compared, so `git -C x
      // status` counts as fetching, too.
      this.hasFetched = true
    }
    return stays(output)
  }

  /** Answers what it writes. */
  private call(program: Program, words: readonly string[], standing: Standing): string {
    const { folders, input } = standing
    const { asks, only, tasks, sends, runs, shows, prints, text = '', textFrom, takes = '', code = '' } = program
    const isCommand = runs === 'command' || runs === 'packaged' || runs === 'text'
    const args = readArguments(words, `${takes} ${text} ${isCommand ? '' : code}`)
    // Where a program runs another, its own options end at the first plain word; the `-f` in `env
    // rm -f b` belongs to rm. If there is no plain word, findIndex gives -1, which `>>> 0` turns
    // into 4294967295, so that slice keeps everything.
    const own = isCommand ? args.slice(0, args.findIndex(({ option }) => option === '') >>> 0) : args
    this.demand(!hasOption(own, asks))
    const isThere = (path: string) =>
      folders.some(folder => isFile(resolve(folder, path)) || isFolder(resolve(folder, path)))
    this.demand(!only || only(args, isThere))
    if (tasks) this.demand(!plainWords(args).some(isRiskyTask))
    // A word of unknown text could carry the contents of a file to another computer, so what
    // leaves this one has to be spelled out in the line.
    if (sends && !staysHere(args)) this.demand(!words.some(word => word.includes(anything) || word.includes(someName)))
    switch (runs) {
      case 'command':
      case 'packaged':
        return this.runInner(program, words, standing)
      case 'text':
        return this.runText(
          words.slice(own.length === args.length ? 0 : (args[own.length]?.at ?? 0)).join(' '),
          standing,
        )
      case 'found':
        return this.runFound(words, args, text, standing)
      case 'shell':
      case 'python':
      case 'node':
      case 'script':
        return this.interpret(program, words, standing, args)
    }
    // Counts the leading plain words that are texts and not paths. With `texts` at 1, the words
    // `foo src` have "foo" skipped and "src" checked; if an option has already given the text,
    // both are paths.
    let texts = textFrom && hasOption(args, textFrom) ? 0 : (program.texts ?? 0)
    for (const arg of args) {
      const isText = arg.option ? hasOption([arg], text) : texts-- > 0
      if (isText) continue
      this.demand(this.isInside(arg.value, folders) && this.isInside(arg.option, folders))
      this.demand(prints === 'names' || (shows && !arg.option) || !isGitsOwn(arg.value))
      // `cp .env.example .env` shows nothing.
      this.demand(!mayHoldSecrets(arg.value) || (!shows && (!!arg.option || arg === args.at(-1))))
    }
    if (prints === 'names') return someName
    // Escapes and formats other than `%s` become unknown text. The words `%s ls` come to " ls",
    // while `%d` leaves a mark that later checks refuse to run.
    if (prints === 'words')
      return plainWords(args)
        .join(' ')
        .replace(/\\.|%[^s]/g, anything)
        .replaceAll('%s', '')
    // What a file holds can't be known.
    return prints === 'input' && plainWords(args).length <= (program.texts ?? 0) ? input : anything
  }

  /** `env A=1 rm b` runs "rm b". */
  private runInner({ takes, skip = 0, runs }: Program, words: readonly string[], standing: Standing): string {
    const args = readArguments(words, takes)
    // If no plain word follows, this points behind the last word, `inner` stays empty and the
    // demand below throws.
    let at = args.find(({ option }) => option === '')?.at ?? words.length
    for (const { value } of args.filter(({ at: place }) => place < at))
      this.demand(this.isInside(value, standing.folders))
    for (; /^\w+=/.test(words[at] ?? ''); at++) {
      // Only the first `=` separates: `A=b=c` sets A to "b=c".
      const [name = '', ...value] = (words[at] ?? '').split('=')
      this.assign(name, [value.join('=')], true)
    }
    const inner = words.slice(at + skip)
    this.demand(inner.length > 0) // `env` alone shows all variables, and so the keys among them
    const isEach = takes?.startsWith('-I') === true
    if (isEach) return this.runForEach(inner, valuesOf(args, '-I')[0], standing)
    return runs === 'packaged' ? this.runPackaged(inner, standing) : this.run(inner, standing).output
  }

  /** A program that a package brings, or a script: `npx eslint .`, `uv run main.py`. */
  private runPackaged([name = '', ...words]: readonly string[], standing: Standing): string {
    if (/^\.{0,2}[\\/]|\.(?:py|sh|[cm]?[jt]sx?)$/.test(name)) {
      this.runFile(name, words, standing.folders)
      return anything
    }
    // Takes off a version, so that `eslint@latest` becomes "eslint". The lookbehind spares an `@`
    // at the very start, which belongs to a scoped name.
    const plainName = name.replace(/(?<=.)@[\w.^~-]+$/, '')
    // "x/y" is a project of somebody on the net.
    this.demand(!plainName.includes('/') || /^@(?:biomejs\/biome|tailwindcss\/cli|angular\/cli)$/.test(plainName))
    return this.run([basename(plainName), ...words], standing).output
  }

  /** xargs puts what it reads behind the words, or in place of a mark. */
  private runForEach(words: readonly string[], mark: string | undefined, standing: Standing): string {
    // With "a b" as input, `xargs rm` is judged once as `rm a b`, but `xargs -I{} rm {}` twice, as
    // `rm a` and `rm b`. The inner program gets no input, as xargs has used it up.
    const read = standing.input.split(/\s+/).filter(word => word !== '')
    const whole = mark ? read.map(word => words.map(part => part.replaceAll(mark, word))) : [[...words, ...read]]
    return whole.map(each => this.run(each, { ...standing, input: '' }).output).join('\n')
  }

  /** `find -exec rm {} ;` */
  private runFound(words: readonly string[], args: readonly Argument[], text: string, standing: Standing): string {
    const at = words.findIndex(word => /^-(?:exec|ok)(?:dir)?$/.test(word))
    const tests = at < 0 ? args : args.filter(arg => arg.at < at)
    for (const arg of tests) this.demand(hasOption([arg], text) || this.isInside(arg.value, standing.folders))
    if (at < 0) return hasOption(args, '-printf') ? anything : someName
    // Without a closing `;` or `+` this is -1 and the user is asked. What stands behind it is
    // followed by another call, since several `-exec` may come in a row.
    const end = words.findIndex((word, index) => index > at && /^[;+]$/.test(word))
    this.demand(end > 0)
    const inner = words.slice(at + 1, end).map(word => word.replaceAll('{}', someName))
    this.run(inner, { ...standing, input: '' })
    this.runFound(words.slice(end + 1), readArguments(words.slice(end + 1), text), text, standing)
    return anything
  }

  private runText(text: string, standing: Standing): string {
    this.demand(!text.includes(anything))
    // A text of 150,000 characters would use up the whole budget by itself.
    this.spend(text.length / 50)
    return this.follow(this.read(text), standing).output
  }

  /** A program that runs code: from an option, a file, or what it reads. */
  private interpret(
    { runs, code }: Program,
    words: readonly string[],
    standing: Standing,
    args: readonly Argument[],
  ): string {
    const { folders, input } = standing
    const module = runs === 'python' ? args.find(({ option }) => /^-\w*m$/.test(option)) : undefined
    if (module) return this.run(words.slice(module.at + 1), standing).output // `python -m pytest`
    const given = args.filter(arg => hasOption([arg], code))
    for (const arg of args) this.demand(given.includes(arg) || this.isInside(arg.value, folders))
    this.demand(given.length === 0 || runs !== 'script')
    if (given.length > 0) return given.map(({ value }) => this.runCode(runs, value, standing)).join('\n')
    const [file = '-', ...more] = plainWords(args)
    if (/^(?:-|\/dev\/stdin)$/.test(file)) return this.runCode(runs, input, standing)
    const written = folders.map(folder => this.made.get(resolve(folder, file)))
    // A file is judged by its text only if the line wrote it in all possible folders. If it did so
    // in just some, runFile finds it among the made ones and throws.
    if (written.includes(undefined)) {
      this.runFile(file, more, folders)
      return anything
    }
    return written.map(text => this.runCode(runs, text ?? '', standing)).join('\n')
  }

  private runCode(runs: Program['runs'], text: string, standing: Standing): string {
    if (runs === 'shell') return this.runText(text, standing)
    this.demand(!text.includes(anything) && (runs !== 'script' || text === ''))
    const inside = textsInCode(text, runs === 'python' ? 'python' : 'script')
    // Code that textsInCode can't take apart yields no list, and comparing with `true` makes that
    // a reason to ask as well.
    this.demand(inside?.every(path => this.isInside(path, standing.folders) && !mayHoldSecrets(path)) === true)
    return anything
  }

  /**
   * A script of the project is like its tests: the user knows it. One that only comes with this line nobody knows, and a
   * task such as "deploy" tells what it does.
   */
  private runFile(path: string, words: readonly string[], folders: readonly string[]): void {
    this.demand(path !== streamFile && !path.includes('://') && this.isKnown(path, folders))
    // Words with a slash don't have the shape of a task and are left to the check for paths below.
    this.demand(![basename(path), ...words].some(word => /^[\w:-]+(?:\.\w{1,3})?$/.test(word) && isRiskyTask(word)))
    this.demand([...(isBelow(path) ? [] : [path]), ...words].every(word => this.isInside(word, folders)))
  }

  private isKnown(path: string, folders: readonly string[]): boolean {
    return folders.every(folder => {
      const file = resolve(folder, path)
      // The line is judged before it runs, so a file that is on the disk now did not come with its
      // download.
      return !this.made.has(file) && (!this.hasFetched || isFile(file))
    })
  }

  private changeFolder(words: readonly string[], folders: string[]): Outcome {
    // Options are dropped but a lone `-` is kept, and without a target the shell goes home.
    const [target = '~'] = words.filter(word => !/^-./.test(word))
    if (target === '-') {
      this.demand(this.hasMoved) // else nobody knows where it leads
      // The former folder isn't remembered, so all roots are taken as possible beside the present
      // folders.
      return { done: topmost([...folders, ...this.roots]), failed: folders, output: '' }
    }
    this.hasMoved = true
    this.demand(this.isInside(target, folders))
    const path = target.replace(/^~/, homedir())
    const done = folders.map(folder => resolve(folder, path))
    // A folder whose name is unknown can't be looked up and is taken to exist. If any other is
    // missing, `cd` may fail and leave the shell where it was.
    const isSure = done.every(folder => folder.includes(someName) || this.made.has(folder) || isFolder(folder))
    return { done, failed: isSure ? [] : folders, output: '' }
  }

  /** What other programs find in their surroundings may be a program that they run. */
  private assign(name: string, values: readonly string[], isExport: boolean): void {
    const plainName = name.replace(/^env:/, '')
    this.demand(/^\w+$/.test(plainName))
    for (const value of values) {
      // In `node_modules/.bin:$PATH` the first entry is a program folder and the second comes to
      // `anything`, which here stands for the old path.
      if (/^path$/i.test(plainName))
        this.demand(value.split(':').every(folder => folder === anything || programFolder.test(folder)))
      else if (programVariables.test(plainName))
        this.demand(plainPrograms.test(value) || (/^node_options$/i.test(plainName) && /^--max[\w-]+=\d+$/.test(value)))
      else if (isExport)
        this.demand(!neverUnasked.has(value) && (!/^[^-\s]\S*\s/.test(value) || /^[\w.]+[:=]\S/.test(value)))
    }
    this.set(name, values)
  }

  /** A line, or a word of it, may come to stand in a variable. */
  private linesOf(input: string): string[] {
    const lines = input.split('\n').slice(0, mostReadings)
    // One unknown line makes the whole input unknown. Otherwise "a b" gives "a b", "a" and "b", as
    // `read` may split it or not.
    return lines.some(line => line.includes(anything))
      ? [anything]
      : [...lines, ...lines.flatMap(line => line.split(/\s+/))]
  }

  private set(name: string, values: readonly string[]): void {
    const known = this.variables.get(name) ?? new Set()
    for (const value of values) known.add(value)
    this.variables.set(name, known)
  }

  /** All that the words may come to. */
  private readingsOf(words: readonly Word[], standing: Standing): string[][] {
    let readings: string[][] = [[]]
    for (const word of words) {
      const texts = this.textsOf(word, standing)
      // Combines each reading so far with each text of the word: `ls $x` with x as "b" or "c"
      // becomes `ls b` and `ls c`. A `cut` inside a text marks where it falls into several words.
      readings = readings.flatMap(reading => texts.map(text => [...reading, ...text.split(cut)]))
      this.demand(readings.length <= mostReadings)
    }
    // A program name that comes to nothing vanishes, so `$empty ls` runs ls. Empty words further
    // back are kept as arguments.
    return readings.map(reading => reading.filter((word, index) => word !== '' || index > 0))
  }

  private textsOf({ pieces, braces }: Word, standing: Standing): string[] {
    let texts = ['']
    for (const piece of pieces) {
      const values = this.valuesOf(piece, standing)
      texts = texts.flatMap(text => values.map(value => text + value))
      this.demand(texts.length <= mostReadings)
    }
    return braces ? texts.flatMap(text => [this.spread(text).join(cut)]) : texts
  }

  /** `a{b,c}` is "ab" and "ac". */
  private spread(text: string): string[] {
    const [, before = '', list, after = ''] = /^(.*?)\{([^{}]*,[^{}]*)\}(.*)$/s.exec(text) ?? []
    // The calls double with each pair of braces: eleven like `{a,b}` in one word would take 4095
    // and exceed the budget.
    this.spend(1)
    return list === undefined ? [text] : list.split(',').flatMap(part => this.spread(before + part + after))
  }

  private valuesOf(piece: Piece, standing: Standing): string[] {
    if (typeof piece === 'string') return [piece]
    const cutApart = (text: string) => (piece.quoted ? text : text.trim().replace(/\s+/g, cut))
    if ('output' in piece) {
      // The inner command is judged like any other, but the folders it moves to are ignored, since
      // it runs in a shell of its own.
      const { output } = this.follow(piece.output, standing)
      return [piece.asFile ? streamFile : cutApart(output)]
    }
    // What an edit such as `${x%.*}` leaves can't be computed here. A plain relative value still
    // gives some name, but one that is absolute, climbs with `..` or is unknown could end up
    // anywhere.
    const values = this.valuesOfVariable(piece.variable, standing).map(value => {
      if (!piece.edited) return value
      return value.includes(anything) || /(?:^|[\\/])\.\.|^[\\/~]/.test(value) ? anything : someName
    })
    // A default is added to the known values and does not replace them, as either may apply.
    const otherwise = piece.otherwise ? this.textsOf(piece.otherwise, standing) : []
    return [...new Set([...values, ...otherwise].map(cutApart))]
  }

  private valuesOfVariable(name: string, { input }: Standing): string[] {
    const set = this.variables.get(name)
    // Many plain names are as good as any name.
    if (set) return set.size > 8 && [...set].every(value => /^\w[\w.-]*$/.test(value)) ? [someName] : [...set]
    if (/^(?:home|env:home|env:userprofile)$/i.test(name)) return ['~']
    if (/^pwd$/i.test(name)) return ['.']
    if (/^(?:TMPDIR|env:te?mp)$/.test(name)) return [tmpdir()]
    if (this.isPowerShell && name === '_') return [input]
    if (/^(?:true|false)$/.test(name)) return [name]
    if (this.isPowerShell && name === 'null') return ['']
    // Reached only for variables that the line has not set itself. Their values come from the
    // user's surroundings, so a name that hints at a secret is asked about.
    this.demand(!/key|token|secret|passw|credential/i.test(name))
    if (/^(?:[\d@*?#$!]|user|logname|hostname|random|seconds|lineno|uid)$/i.test(name)) return [someName]
    return [anything]
  }

  private isInside(word: string, folders: readonly string[]): boolean {
    // Costs one per part of the path, so `a/b/c` spends 3.
    this.spend(word.split(/[\\/]/).length)
    return word === '' || folders.every(folder => staysInside(word, folder, this.roots))
  }

  private spend(effort: number): void {
    this.effort += effort
    this.demand(this.effort < mostEffort)
  }

  private demand(holds: boolean): void {
    if (!holds) throw new MustAsk()
  }
}

/** Not followed through links: those of programs often lead out, as `.venv/bin/python` does. */
function isBelow(path: string): boolean {
  // A drive letter or any `..`, even inside a name, also disqualifies a path.
  return !/^[~\\/]|^[a-z]:|\.\./i.test(path)
}

/** In a folder further down no path leads further up. So those that lie in others may go. */
function topmost(folders: readonly string[]): string[] {
  const unlike = [...new Set(folders)]
  // From /p/a, /p and /pa this keeps /p and /pa. Adding the separator prevents /pa from being
  // taken for a folder in /p.
  return unlike.filter(
    folder => !unlike.some(other => other !== folder && resolve(folder).startsWith(resolve(other) + sep)),
  )
}

function joined(a: string, b: string): string {
  return a && b ? `${a}\n${b}` : a + b
}
