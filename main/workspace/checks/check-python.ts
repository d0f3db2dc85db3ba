/*
 * Finds syntax errors in Python files by letting an installed Python 3 parse them, without running
 * their code. One process takes all paths and prints a line for each error, which is then matched
 * to its path. The interpreter is searched for once and remembered.
 */
import { translate } from '../../../shared/texts/translate'
import { runProgram } from './run-program'

interface Interpreter {
  program: string
  args: string[]
}

/** Apart from the folder it runs in and from the user's own settings. */
const alone = ['-I', '-X', 'utf8', '-c']

/**
 * With `-c`, the paths start at `sys.argv[1]`. A file that fails for a reason other than its
 * syntax, such as being unreadable, prints nothing.
 */
const pythonChecker = `
import ast, sys, warnings
warnings.simplefilter('ignore')
for path in sys.argv[1:]:
    try:
        with open(path, 'rb') as file:
            ast.parse(file.read(), path)
    except SyntaxError as error:
        print(f'{path}:{error.lineno or 0}: {error.msg}')
    except Exception:
        pass
`

/** What keeps Python files from being run, by path. One interpreter reads them all; without one they count as fine. */
export async function checkPythonFiles(paths: readonly string[], signal: AbortSignal): Promise<Map<string, string>> {
  const problems = new Map<string, string>()
  const python = paths.length > 0 ? await findPythonForChecks() : null
  if (!python) return problems
  // `alone` ends in `-c`, so the checker must follow it directly.
  const { out } = await runProgram(python.program, [...python.args, ...alone, pythonChecker, ...paths], { signal })
  for (const line of out.split('\n')) {
    // Compared by prefix, because a Windows path holds a colon itself and couldn't be split off at
    // the first one.
    const path = paths.find(candidate => line.startsWith(`${candidate}:`))
    if (!path || problems.has(path)) continue
    problems.set(path, translate('{0}（Python 语法错误）', line.trim().slice(0, 240)))
  }
  return problems
}

/**
 * Keeps the promise, so overlapping checks share one search. A null result stays too, until the
 * program restarts.
 */
let found: Promise<Interpreter | null> | undefined

function findPythonForChecks(): Promise<Interpreter | null> {
  found ??= firstPython()
  return found
}

async function firstPython(): Promise<Interpreter | null> {
  const known: Interpreter[] =
    process.platform === 'win32'
      ? [
          { program: 'py', args: ['-3'] },
          { program: 'python', args: [] },
        ]
      : [
          { program: 'python3', args: [] },
          { program: 'python', args: [] },
        ]
  // Tried one after another; a `python` that answers 2 is passed over.
  for (const python of known) {
    const ask = [...python.args, '-c', 'import sys; print(sys.version_info[0])']
    const { code, out } = await runProgram(python.program, ask, { timeoutMs: 10_000 })
    if (code === 0 && /^3\r?$/m.test(out)) return python // warnings may follow
  }
  return null
}
