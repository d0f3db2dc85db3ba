/** A word that a program gets, or an option with its value. */
export interface Argument {
  /** As "-v" or "--name", letters that stand together as "-xvf". Empty for a plain word. */
  option: string
  /** The word, or the option's value. */
  value: string
  /** Where it stands. */
  at: number
}

/** Sorts what a program gets. `takes` lists the options whose value stands behind them. */
export function readArguments(words: readonly string[], takes = ''): Argument[] {
  const taking = takes.split(/\s+/)
  // PowerShell knows no letter case.
  const takesNext = (word: string) =>
    taking.some(option => option === word || (option.length > 2 && option.toLowerCase() === word.toLowerCase()))
  const letters = taking.filter(option => /^-\w$/.test(option)).map(([, letter]) => letter ?? '')
  const read: Argument[] = []
  let onlyWords = false
  for (let at = 0; at < words.length; at++) {
    const word = words[at] ?? ''
    const assigned = /^(--?[\w.-]+)[=:](.*)$/s.exec(word) // PowerShell's are `-Path:x`
    const last = /^-\w/.test(word) ? [...word].findIndex((sign, index) => index > 0 && letters.includes(sign)) : -1
    if (onlyWords || !/^-./.test(word)) read.push({ option: '', value: word, at })
    else if (word === '--') {
      onlyWords = true
      read.push({ option: word, value: '', at })
    } else if (takesNext(word)) {
      read.push({ option: word, value: words[at + 1] ?? '', at })
      at++
    } else if (last > 0 && /^-\w+$/.test(word.slice(0, last + 1))) {
      const glued = word.slice(last + 1)
      read.push({ option: word.slice(0, last + 1), value: glued || (words[at + 1] ?? ''), at })
      if (!glued) at++
    } else if (assigned?.[1]) read.push({ option: assigned[1], value: assigned[2] ?? '', at })
    else read.push({ option: word, value: '', at })
  }
  return read
}

/** "--expr" for "--expression", which then takes the next word: where it ends can't be told. Only curl's "--head" is whole. */
export function isCutShort(word: string, takes: string): boolean {
  const options = takes.split(/\s+/)
  return /^--\w/.test(word) && word !== '--head' && !options.includes(word) && options.some(one => one.startsWith(word))
}

export function plainWords(args: readonly Argument[]): string[] {
  return args.filter(({ option }) => option === '').map(({ value }) => value)
}

/** The values of these options. */
export function valuesOf(args: readonly Argument[], options?: string): string[] {
  return args.filter(arg => hasOption([arg], options)).map(({ value }) => value)
}

/** Whether one of them is there. Long options may be shortened, letters may stand among others. */
export function hasOption(args: readonly Argument[], options = ''): boolean {
  const wanted = options.split(/\s+/).filter(option => option !== '')
  return args.some(arg => wanted.some(option => isOption(arg.option || arg.value, option)))
}

function isOption(text: string, option: string): boolean {
  if (text === option) return true
  if (!text.startsWith('-')) return false
  if (/^-\w$/.test(option)) return /^-\w/.test(text) && text.split(/[^\w-]/, 1)[0]?.includes(option[1] ?? '') === true
  // Most programs take "--del" for "--delete", and PowerShell "-met" for "-Method".
  const mayBeShort = option.startsWith('--') || /^-[A-Z]/.test(option)
  return mayBeShort && text.length > 2 && option.toLowerCase().startsWith(text.toLowerCase())
}
