import { readFile } from 'node:fs/promises'
import type { Node } from 'web-tree-sitter'
import { readBash } from './bash'
import { quoteForPowerShell, readPowerShell } from './powershell'
import type { ShellStep } from './script'

export type Shell = 'bash' | 'powershell'

/** Reads a line as the shell itself would. */
export type ReadLine = (line: string) => ShellStep

/** A line that takes longer is none that anybody writes. */
const longestMs = 300

const readers = new Map<Shell, Promise<ReadLine>>()

/** The grammars lie in the folder of the engines. They are loaded on first use, and kept. */
export function readerFor(shell: Shell, engines: string): Promise<ReadLine> {
  const reader = readers.get(shell) ?? load(shell, engines)
  readers.set(shell, reader)
  reader.catch(() => readers.delete(shell))
  return reader
}

async function load(shell: Shell, engines: string): Promise<ReadLine> {
  const [{ Language, Parser }, wasmBinary, grammar] = await Promise.all([
    import('web-tree-sitter'),
    readFile(`${engines}/tree-sitter.wasm`),
    readFile(`${engines}/${shell}.wasm`),
  ])
  await Parser.init({ wasmBinary })
  const parser = new Parser()
  parser.setLanguage(await Language.load(grammar))
  const read: (root: Node) => ShellStep = shell === 'bash' ? readBash : readPowerShell
  const readLine = (line: string): ShellStep => {
    const end = performance.now() + longestMs
    const text = shell === 'bash' ? line : quoteForPowerShell(line)
    const tree = parser.parse(text, null, { progressCallback: () => performance.now() > end })
    if (!tree) parser.reset()
    // The grammar joins more lines than bash: also with a blank or "\r" behind the backslash, or nothing before it.
    const isCut = shell === 'bash' && /\\[^\S\n]+\n|\n[^\S\n]*\\\n/.test(line)
    const step: ShellStep = tree && !tree.rootNode.hasError && !isCut ? read(tree.rootNode) : { kind: 'unclear' }
    tree?.delete()
    return step
  }
  readLine('ls') // the engine is slow the first time
  return readLine
}
