import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { randomId } from '../../../shared/basics/random-id'
import { translate } from '../../../shared/texts/translate'
import { removeTemporary } from '../../shell'
import { workOnFile } from '../work-on-file'
import { runProgram } from './run-program'

/** What keeps a JavaScript file from being run, in one line; null when nothing does. */
export async function checkScriptSyntax(path: string, text: string, signal: AbortSignal): Promise<string | null> {
  const form = await workOnFile('scriptForm', text, signal)
  if (form === 'other') return null
  const output = await syntaxErrorOf(path, signal)
  const mayBeModule = output
    ? /Cannot use import statement|Unexpected token 'export'|import\.meta/.test(output)
    : extname(path) === '.js' && form === 'module' // Node may not look into these
  const problem = mayBeModule ? await moduleErrorOf(path, text, signal) : output
  return problem ? scriptProblemLine(path, problem) : null
}

/** Only its name tells Node that a file is a module. */
async function moduleErrorOf(path: string, text: string, signal: AbortSignal): Promise<string> {
  const module = join(tmpdir(), `tavrin-check-${process.pid}-${randomId()}.mjs`)
  try {
    await writeFile(module, text, { flag: 'wx', mode: 0o600 })
    return (await syntaxErrorOf(module, signal)).replaceAll(module, path)
  } finally {
    await removeTemporary(module)
  }
}

/** Node reads the file without running it. Empty when it is fine, or when that can't be told. */
async function syntaxErrorOf(path: string, signal: AbortSignal): Promise<string> {
  const { code, out } = await runProgram(process.execPath, ['--check', path], { env: { NODE_OPTIONS: '' }, signal })
  return code === null || code === 0 ? '' : out
}

function scriptProblemLine(path: string, output: string): string {
  const lines = output.split('\n').map(line => line.trimEnd())
  const place = lines.find(line => /:\d+/.test(line) && !/^\s+at /.test(line)) ?? ''
  const number = (/:(\d+)$/.exec(place) ?? /:(\d+)/.exec(place))?.[1]
  const message = lines.find(line => /SyntaxError|ReferenceError|TypeError/.test(line)) ?? lines.find(Boolean) ?? ''
  return `${path}${number ? `:${number}` : ''}: ${message.trim().slice(0, 200) || translate('语法错误')}`
}
