/**
 * What the practice model does, written as words in the user's message:
 *
 *   #think The folder first. #call list_directory {"path": "/tmp"} #then #say Two files.
 *
 * Each `#then` waits for the results of the calls before it. Without a script the model answers in its usual way.
 */
export const words = [
  /** Answers with this text. */
  'say',
  /** Thinks this text. */
  'think',
  /** Calls a tool: its name, then the arguments as JSON. */
  'call',
  /** Answers with this many characters as fast as it can, in numbered lines. */
  'flood',
  /** Waits so many milliseconds. */
  'wait',
  /** Waits so many milliseconds before each of the pieces that follow. */
  'slow',
  /** Sends so many of the pieces that follow in a second. */
  'rate',
  /** Sends what follows in packets of so many bytes, which cut letters and lines anywhere. */
  'bytes',
  /** Sends this line as it is, such as one that is no JSON. */
  'line',
  /** Fails as one of `failures` says: "#error busy". With a number, only so many times. */
  'error',
  /** Fails while the request is longer than so many tokens. */
  'window',
  /** Only accepts the connection. */
  'open',
  /** Falls silent for good, with the connection open. */
  'hang',
  /** Cuts the connection. */
  'cut',
  /** Ends for this reason, such as "length". */
  'finish',
  'then',
] as const

export type Word = (typeof words)[number]

export interface Act {
  word: Exclude<Word, 'then'>
  text: string
}

/** The words for one call of a tool. */
export function call(tool: string, args: object = {}): string {
  return `#call ${tool} ${JSON.stringify(args)}`
}

const nextWord = new RegExp(`(?:^|\\s)#(${words.join('|')})(?=\\s|$)[ \\t]*`)

/** One list of acts for each model call that follows the message. Null: there is no script in it. */
export function scriptIn(text: string): Act[][] | null {
  const steps: Act[][] = [[]]
  let rest = text
  for (let match = nextWord.exec(rest); match; match = nextWord.exec(rest)) {
    const word = match[1] as Word
    rest = rest.slice(match.index + match[0].length)
    const end = word === 'call' ? endOfCall(rest) : (nextWord.exec(rest)?.index ?? rest.length)
    if (word === 'then') steps.push([])
    else steps.at(-1)?.push({ word, text: rest.slice(0, end).trim() })
    rest = rest.slice(end)
  }
  return steps.flat().length > 0 ? steps : null
}

/** Arguments may hold scripts of their own, for the agents that a call starts: only the closing bracket ends them. */
function endOfCall(text: string): number {
  let depth = 0
  for (const { 0: token, index } of text.matchAll(/"(?:[^"\\]|\\.)*"|[{}]/gs)) {
    if (token === '{') depth++
    if (token === '}' && --depth === 0) return index + 1
  }
  return nextWord.exec(text)?.index ?? text.length
}
