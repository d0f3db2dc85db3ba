/** A line of commands as steps. Each shell's language is read into this form, and all else goes by it alone. */
export type ShellStep =
  | Command
  /** One after the other. */
  | { kind: 'row'; steps: ShellStep[] }
  /** `next` only runs when the first one has succeeded, or failed. */
  | { kind: 'and' | 'or'; first: ShellStep; next: ShellStep }
  /** Each gets what the one before it writes. */
  | { kind: 'pipe'; steps: ShellStep[] }
  /** Commands in a shell of their own: the folder outside stays. */
  | { kind: 'apart'; body: ShellStep }
  /** Pieces of loops and conditions. Each may run, also often. A loop gives the variable its values. */
  | { kind: 'maybe'; steps: ShellStep[]; variable?: string; values?: Word[] }
  | { kind: 'function'; name: string; body: ShellStep }
  /** A text that no shell would run like this, or that can't be read here. */
  | { kind: 'unclear' }

export interface Command {
  kind: 'command'
  /** The program and what it gets. Empty when variables are only set. */
  words: Word[]
  sets: { name: string; value: Word }[]
  /** Files that it reads and writes. `isOutput`: from then on the file holds what the command writes, and no more. */
  files: { path: Word; writes: boolean; isOutput: boolean }[]
  /** A text that it reads in place of a file. */
  input?: Word
  /** As it stands in the line. Empty for what only we put there. */
  text: string
}

/** A text that the shell puts together from pieces. Several words may come of one. */
export interface Word {
  pieces: Piece[]
  /** `a{b,c}` stands for "ab" and "ac". */
  braces?: boolean
}

export type Piece =
  | string
  /** Not in quotes, the value is cut at its spaces. */
  | { variable: string; quoted: boolean; edit?: Edit; otherwise?: Word }
  /** The output of commands, or a file that gives it. */
  | { output: ShellStep; quoted: boolean; asFile?: true }

/** How a value is cut: "#" takes its beginning off, "%" its end, "/" replaces a part; doubled, as much as it can. */
export interface Edit {
  sign: string
  pattern: string
  replacement: string
}

/** Stands in a text for a part that can't be known. */
export const anything = '\0'
/** A part that is some number or name, but no way out of the folder. It is what the shell writes for "any name". */
export const someName = '*'
/** The same, but it may lie in any folder further down. */
export const somePath = '**'
/** Whether what a word stands for may lie in several folders, as what `find` has found. */
export const isScattered = (text: string) => text.includes(somePath) || /[*?[][^\\/]*[\\/]/.test(text)
export const isUnsure = (text: string) => text.includes(anything) || text.includes(someName)
/** `<(ls)` is a file from which one reads what the command writes. */
export const streamFile = '/dev/fd/63'
/** Whether a word of a command names no file but a stream, of which nobody sees what it brings: `-f -`, `@/dev/stdin`. */
export const namesStream = (text: string) => /(?:^|[\s=@]|^-\w)-$|\/dev\/(?:std|fd|tty)|\/proc\//.test(text)
/** Where the shell cuts a word. */
export const cut = '\u0001'

export const word = (...pieces: Piece[]): Word => ({ pieces })
