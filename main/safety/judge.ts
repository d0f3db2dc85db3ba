/*
 * Follows a parsed shell line without running it, to find the folders it may stand in, what it may
 * print and whether the user must be asked. follow takes a step with its Standing and returns an
 * Outcome, whose folders the next step starts from. A command is spelled out into its possible
 * readings, which go to the Runner; the Runner can call follow in turn. Variables, functions and
 * the answer gather in one shared Line, so the order of steps matters.
 */
import { joined, type Line, MustAsk, type Outcome, type Standing, topmost } from './line'
import { Runner } from './runner'
import { anything, type Command, cut, isUnsure, type Piece, type ShellStep, streamFile, type Word } from './script'
import { edited, isPlainSetting } from './variables'
import { asProgramsRead } from './windows-programs'

/**
 * Holds for the texts of one word and for the readings of one command. Three words with six values
 * each make 6 × 6 × 6 = 216, which is too many.
 */
const mostReadings = 200

/** Follows a line as the shell would run it, also behind what the user must be asked for. */
export class Judge {
  private readonly runner: Runner

  constructor(private readonly line: Line) {
    this.runner = new Runner(line, (step, standing) => this.follow(step, standing))
  }

  follow(step: ShellStep, standing: Standing): Outcome {
    this.line.spend(1)
    const { folders, input, piped } = standing
    switch (step.kind) {
      case 'command': {
        const { asks } = this.line
        const outcome = this.orAsk(folders, () => this.command(step, standing))
        // In `echo $(b)`, b is followed first and may set asksFor. echo then sees that asks has
        // changed too, but ||= keeps the inner command.
        if (this.line.asks && !asks) this.line.asksFor ||= step.text
        return outcome
      }
      case 'row': {
        const whole: Outcome = { done: folders, failed: [], output: '' }
        for (const next of step.steps) {
          const { done, failed, output } = this.follow(next, { ...standing, folders: whole.done })
          // The next step runs whether this one worked or not, so it starts from both sets of
          // folders.
          whole.done = topmost([...done, ...failed])
          whole.output = joined(whole.output, output)
        }
        return whole
      }
      case 'and':
      case 'or': {
        const first = this.follow(step.first, standing)
        const [goesOn, ends] = step.kind === 'and' ? [first.done, first.failed] : [first.failed, first.done]
        // With no folder to go on from, as for `||` after a function definition, the next step is
        // still judged, from the starting folders.
        const next = this.follow(step.next, { ...standing, folders: goesOn.length > 0 ? goesOn : folders })
        const output = joined(first.output, next.output)
        if (step.kind === 'and') return { done: next.done, failed: topmost([...ends, ...next.failed]), output }
        return { done: topmost([...ends, ...next.done]), failed: next.failed, output }
      }
      case 'pipe': {
        let [at, output] = [folders, input]
        // One array is shared along the pipe and with a pipe around it. Commands push their words
        // into it, so later parts see what earlier ones were given.
        const read = piped ?? []
        for (const next of step.steps) {
          const outcome = this.follow(next, { folders, input: output, piped: read })
          at = topmost([...at, ...outcome.done, ...outcome.failed])
          output = outcome.output
        }
        return { done: at, failed: [], output }
      }
      case 'apart':
        return { done: folders, failed: folders, output: this.follow(step.body, standing).output }
      case 'maybe':
        return this.often(step, standing)
      case 'function':
        this.line.functions.set(step.name, step.body)
        return { done: folders, failed: [], output: '' }
      case 'unclear':
        this.line.demand(false)
        return { done: folders, failed: folders, output: anything }
    }
  }

  /** Of a command for which the user is asked, nobody knows what comes of it. */
  private orAsk(folders: string[], run: () => Outcome): Outcome {
    try {
      return run()
    } catch (error) {
      // Other errors leave the judge; isHarmless logs them and answers false.
      if (!(error instanceof MustAsk)) throw error
      this.line.asks = true
      return { done: folders, failed: folders, output: anything }
    }
  }

  /** Until nothing changes any more. */
  private often({ steps, variable = '', values = [] }: ShellStep & { kind: 'maybe' }, standing: Standing): Outcome {
    const { variables } = this.line
    for (const value of values)
      this.line.setVariable(
        variable,
        this.textsOf(value, standing).flatMap(text => text.split(cut)),
      )
    let [at, output, before] = [standing.folders, '', '']
    const state = () => JSON.stringify([at, variables.size])
    // New folders or variables can change what the steps mean, hence another round. A typed line
    // fails the demand in its sixth round; a script stops after two, settled or not.
    for (let round = 0; before !== state() && !(this.line.isScript && round > 1); round++) {
      this.line.demand(round < 5)
      before = state()
      for (const step of steps) {
        const outcome = this.follow(step, { ...standing, folders: at })
        // The former folders stay in, because the steps may not run at all.
        at = topmost([...at, ...outcome.done, ...outcome.failed])
        output = joined(output, outcome.output)
      }
    }
    return { done: at, failed: at, output }
  }

  private command({ words, sets, files, input }: Command, { folders, ...before }: Standing): Outcome {
    const { piped = [] } = before
    // A new object keeps the input and `from` set below out of the caller's standing. A `piped`
    // that was handed in stays the same array.
    const standing: Standing = { folders, input: before.input, piped }
    if (input) standing.input = this.textsOf(input, standing).join('\n')
    for (const { name, value } of sets) this.assign(name, this.textsOf(value, standing), words)
    const opened = files.map(file => ({
      ...file,
      paths: this.textsOf(file.path, standing).flatMap(text => text.split(cut).filter(path => path !== '')),
    }))
    for (const { paths, writes } of opened) {
      this.line.demandInside(paths, folders)
      if (writes) for (const path of paths) this.line.demandWritable(path, folders)
      else {
        this.line.demand(!paths.some(path => this.line.leadsToSecrets(path, folders)))
        // The last redirect wins: `< /dev/null < a.txt` ends with unknown input and a.txt in
        // `from`.
        standing.input = paths.includes('/dev/null') ? '' : anything
        standing.from = paths
      }
    }
    const readings = this.readingsOf(words, standing).flatMap(reading => [reading, ...this.asProgramReads(reading)])
    const outcomes = readings.map(reading => this.orAsk(folders, () => this.runner.run(reading, standing)))
    // Pushed after the run, so a command doesn't find its own words here. `cat a.txt | sh` leaves
    // a.txt for sh to see, without the name cat.
    piped.push(
      ...readings.flatMap(([, ...given]) => given),
      ...opened.flatMap(({ paths, writes }) => (writes ? [] : paths)),
    )
    const output = outcomes.map(outcome => outcome.output).reduce(joined, '')
    for (const { paths, isOutput } of opened.filter(({ writes }) => writes)) {
      for (const path of paths) this.line.make(path, folders, isOutput ? output : anything)
      this.line.hasNews = true
    }
    return {
      done: topmost(outcomes.flatMap(({ done }) => done)),
      failed: topmost(outcomes.flatMap(({ failed }) => failed)),
      output,
    }
  }

  private assign(name: string, values: readonly string[], words: readonly Word[]): void {
    const plainName = name.replace(/^env:/, '')
    const isRead = words[0]?.pieces[0] === 'read'
    // valuesOf cuts unquoted text at whitespace, which doesn't fit another IFS. `IFS=, read a`
    // passes this check, as the setting is for read; a bare `IFS=,` fails it.
    this.line.demand(
      /^\w+$/.test(plainName) && (plainName !== 'IFS' || isRead || values.every(value => !/\S/.test(value))),
    )
    this.line.demand(values.every(value => isPlainSetting(plainName, value, words.length > 0)))
    this.line.setVariable(name, values)
  }

  /** All that the words may come to. */
  private readingsOf(words: readonly Word[], standing: Standing): string[][] {
    // With x as either a or b, `rm $x` has two readings. With x as "a b", it has one reading of
    // three words, since the text is split at `cut`.
    let readings: string[][] = [[]]
    for (const word of words) {
      const texts = this.textsOf(word, standing)
      readings = readings.flatMap(reading => texts.map(text => [...reading, ...text.split(cut)]))
      this.line.demand(readings.length <= mostReadings)
      readings.splice(mostReadings)
    }
    // An empty variable in front leaves the next word as the program.
    return readings.map(reading => reading.filter((word, at) => word !== '' || reading.slice(0, at).some(Boolean)))
  }

  /**
   * Gives a further reading beside the first, so both are judged; an empty list adds none.
   */
  private asProgramReads(words: readonly string[]): string[][] {
    const [name = '', ...given] = words
    // A command of PowerShell's own gets the words as they are.
    if (!this.line.isPowerShell || /^\w+-\w+$|^echo$/.test(name) || !given.some(word => word.includes('"'))) return []
    return [[name, ...asProgramsRead(given)]]
  }

  private textsOf({ pieces, braces }: Word, standing: Standing): string[] {
    let texts = ['']
    let isGuess = false
    for (const piece of pieces) {
      const values = this.valuesOf(piece, standing)
      isGuess ||= typeof piece !== 'string' && values.some(isUnsure)
      texts = texts.flatMap(text => values.map(value => text + value))
      this.line.demand(texts.length <= mostReadings)
      texts.splice(mostReadings)
    }
    // Spread once variables are filled in, and joined by `cut`, because `{b,c}` gives two words of
    // one reading, not two readings.
    if (braces) texts = texts.map(text => this.spread(text).join(cut))
    if (isGuess) for (const word of texts.flatMap(text => text.split(cut))) this.line.guesses.add(word)
    return texts
  }

  /** `a{b,c}` is "ab" and "ac". */
  private spread(text: string): string[] {
    this.line.spend(1)
    // Finds a list without braces inside it first: `a{b,{c,d}}` becomes `a{b,c}` and `a{b,d}`,
    // which are then spread in turn.
    const [, before = '', list, after = ''] = /^(.*?)\{([^{}]*,[^{}]*)\}(.*)$/s.exec(text) ?? []
    return list === undefined ? [text] : list.split(',').flatMap(part => this.spread(before + part + after))
  }

  private valuesOf(piece: Piece, standing: Standing): string[] {
    if (typeof piece === 'string') return [piece]
    const cutApart = (text: string) => (piece.quoted ? text : text.trim().replace(/\s+/g, cut))
    if ('output' in piece) {
      const { output } = this.follow(piece.output, standing)
      return [piece.asFile ? streamFile : cutApart(output)]
    }
    const { variable, edit, otherwise } = piece
    const isCurrent = this.line.isPowerShell && variable === '_'
    const known = isCurrent ? [standing.input] : this.line.variables.valuesOf(variable)
    // For a variable that isn't known the demand fails, and below its value counts as anything.
    this.line.demand(known !== null)
    // The paths of both folders stand for themselves, as "." and "~": there is nothing to cut off.
    const isFolder = /^(?:home|pwd|env:\w+)$/i.test(variable)
    const values = (known ?? [anything]).map(value => (edit ? (isFolder ? anything : edited(value, edit)) : value))
    // Whether the fallback applies isn't decided here: a known value a with the fallback b gives
    // both.
    return [...new Set([...values, ...(otherwise ? this.textsOf(otherwise, standing) : [])].map(cutApart))]
  }
}
