import { resolve } from 'node:path'
import { escapeForPattern } from '../../shared/basics/values'
import { statsOf } from '../shell/disk/look'
import { madeByBuilds } from './programs'

// What a script in any language is seen to lose. Its calls tell that: what only stands there in words doesn't count.

const patternOf = (flags: string, ...parts: string[]) => new RegExp(parts.join('|'), flags)

/** What goes to the bin isn't gone, and a folder that must be empty holds nothing. */
const deletesFiles = patternOf(
  'g',
  String.raw`\b(?:os|fs\w*|Files?|FileUtils|Directory|Deno|file)(?:\.promises)?(?:\.|::)(?:rm(?!dir)|[rR]emove(?!dirs)|unlink|[dD]elete|emptyDir)\w*`,
  String.raw`\b(?:rmtree|rimraf(?:\.\w+)?|rmSync|unlink(?:Sync)?|rmdir(?:Sync)?(?=\(.*recursive))\b(?!\s*=)`,
  String.raw`(?<![\w.]|\b(?:def|function) )(?:rm|remove)(?=\()`, // `import { rm } from 'fs/promises'`
)
const importsRemover =
  /\bfrom os import\b.*\bremove\b|\{[^{}]{0,300}\brm\b[^{}]{0,300}\}\s*(?:from|=\s*(?:await\s+import|require)\()\s*["'](?:node:)?fs\b/

/** A set's own `delete` gets a plain value, and a chart's `destroy` nothing. */
const deletesRecords = patternOf(
  'im',
  String.raw`(?:\.|->|::)(?:(?:delete|destroy)_?(?:all|many|one|objects?|bucket)|find\w{0,20}and(?:delete|remove))\b`,
  String.raw`(?:\.|->|::)(?:drop_?(?:all|database|collection|table|schema)|flush_?(?:all|db))\b|(?:->|::)truncate\(`,
  String.raw`(?:\.|->|::)(?:delete\(\s*[){]|destroy(?:\(\s*\{|!?\s*(?:$|[;"'})])))|\bsession\.delete\(`,
)
/** What a program calls so itself, such as a list of its own. */
const definesDelete =
  /\b(?:def|function|func|fn|void|int|bool|boolean)\s+delete\s*\(|^\s*(?:async\s+)?delete\s*\([^()]*\)\s*\{/m
const deletesBySql =
  /(?:^|["'`;(])\s*(?:delete\s+from|drop\s+(?:table|database|schema)|truncate\s+(?:table|\w+(?=\s*["'`;])))\b/im
const runsSql = /\b(?:execute\w*|exec|query\w*|raw|run|prepare|sql)\s*\(/i
const database = /\.(?:db|sqlite\d?|duckdb)$|^:memory:$/i

/** An address that begins with a slash is the program's own, for which its tests ask. */
const sends = patternOf(
  'i',
  String.raw`\b(?:requests|httpx|axios|session|client|http|got|ky|superagent)\.(?:post|put|patch|delete)\((?!\s*f?["'\x60]/)`,
  String.raw`\.(?:post|put|patch|delete)\(\s*f?["'\x60]https?:`,
  String.raw`\b(?:fetch|request|urlopen|ajax|axios)\((?!\s*f?["'\x60]/)[^;]{0,500}?\bmethod\s*[:=]\s*["'](?:post|put|patch|delete)`,
  String.raw`\b(?:send_?mail|send_message|sendall|sendto|storbinary|put_?object|upload_?(?:file|blob)\w*)\(`,
)

const address = /\bhttps?:\/\/[^\s"'`/]+|\blocalhost\b|\b127\.0\.0\.1\b/g
const ofThisComputer = /^(?:https?:\/\/)?(?:localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1\])/

/**
 * A server, a bot or a program with a window: until somebody wants something of it, only those of its functions run that it
 * has called before. Those of tests clean up after themselves.
 */
const waits =
  /\b(?:listen|serve(?:_forever)?|mainloop|exec_)\s*\(|\b(?:app|server|uvicorn|socketio|demo|bot|client)\.(?:run|launch)\(|\b(?:unittest|pytest)\.main\(|\bnode:test\b/

const temporary =
  /(?<![A-Za-z])(?:te?mp|Te?mp|TE?MP)(?:dir|file|path|folder|name)?(?![a-z])|[a-z]Te?mp(?![a-z])|mks?d?temp|TemporaryFile/

const runsCommand =
  /(?:\b(?:system|popen|run|call|check_call|check_output|getoutput|exec\w*|spawn\w*|shell_exec|passthru)\b\s*\(?\s*|(?<!\w)\$)(?=f?["'`]|\[|[A-Za-z_]\w*\s*[,)])/gi

const quoted = String.raw`"(?:[^"\\\n]|\\.)*"|'(?:[^'\\\n]|\\.)*'|\x60(?:[^\x60\\]|\\[\s\S])*(?:\x60|$(?![\s\S]))`
const remarks = {
  '#': new RegExp(String.raw`^[ \t]*("""|''')[\s\S]*?\1|(${quoted})|#.*`, 'gm'),
  '//': new RegExp(String.raw`()(${quoted})|//.*|/\*[\s\S]*?(?:\*/|$(?![\s\S]))`, 'gm'),
}
const knowsSlashes = /\.(?:[cm]?[jt]sx?|go|rs|java|kts?|cs|swift|scala|dart|php|c|cc|cpp)$/i

/** Of a name that gets more, nobody looks at each. */
const mostValues = 8

/** `folders`: where the files lie that it names. */
export class ScriptCode {
  private readonly code: string
  private readonly waits: boolean
  /** What comes to stand in each name. */
  private readonly given = new Map<string, string[]>()

  constructor(
    script: string,
    name: string,
    private readonly folders: readonly string[],
  ) {
    // In longer lines and many empty ones, looking for a pattern could take ever so long.
    const short = script.replace(/[^\n]{1000}/g, '$&\n')
    const plain = short.replace(remarks[knowsSlashes.test(name) ? '//' : '#'], '$2').replace(/^\s*\n/gm, '')
    this.waits = waits.test(plain)
    this.code = (this.waits ? outsideFunctions(plain) : plain).replace(/([([])\s*\n\s*/g, '$1')
    for (const line of this.code.split('\n')) this.noteNames(line)
  }

  /** Whether it deletes files or records for good, or sends something to another computer. */
  get loses(): boolean {
    return this.losesFiles() || this.losesRecords() || this.isSending()
  }

  /** Whether it loads a module of this name. What a server loads runs when somebody wants something of it. */
  loads(module: string): boolean {
    const loading = String.raw`(?:^\s*(?:import|from|include)\b|\brequire\w*\b|\bfrom\s*["'])`
    return !this.waits && new RegExp(String.raw`${loading}.*\b${escapeForPattern(module)}\b`, 'm').test(this.code)
  }

  /** What it has a shell or another program do, as lines for the shell. */
  get commands(): string {
    const given = [...this.code.matchAll(runsCommand)].map(({ 0: call, index }) => {
      const text = this.code.slice(index + call.length, index + call.length + 1000)
      return /^\w+(?=\s*[,)])/.exec(text)?.[0] ?? text
    })
    const texts = [...new Set(given)].flatMap(text => this.given.get(text) ?? text)
    const lines = texts.map(text => this.commandIn(text.trim()))
    return lines.filter(Boolean).join('\n')
  }

  private losesFiles(): boolean {
    const importsOne = importsRemover.test(this.code)
    return this.code.split('\n').some(line =>
      [...line.matchAll(deletesFiles)].some(({ 0: call, index }) => {
        if (/^(?:rm|remove)$/.test(call) && !importsOne) return false
        const [before = ''] = /(?:\([^()]*\)|[\w.\]"'])*$/.exec(line.slice(0, index)) ?? []
        const [after = ''] =
          /^\((?:[^()]|\((?:[^()]|\([^()]*\))*\))*\)?|^[^;]*/.exec(line.slice(index + call.length)) ?? []
        return !this.isPassing(before + after)
      }),
    )
  }

  private losesRecords(): boolean {
    const code = definesDelete.test(this.code) ? this.code.replace(/\bdelete\(/g, '(') : this.code
    if (!deletesRecords.test(code) && !(runsSql.test(this.code) && deletesBySql.test(this.code))) return false
    const files = textsIn(this.code).filter(text => database.test(text))
    return files.length === 0 || files.some(file => this.isThere(file.replace(/^\w+:\/{3}/, '')))
  }

  private isSending(): boolean {
    const addresses = this.code.match(address)
    return sends.test(this.code) && !addresses?.every(one => ofThisComputer.test(one))
  }

  private isThere(path: string): boolean {
    return this.folders.some(folder => statsOf(resolve(folder, path)))
  }

  private noteNames(line: string): void {
    const [, name, value = ''] = /^\s*(?:[a-z]+ )*\$?([A-Za-z_]\w*)\s*(?::[^=]{1,40})?:?=(?![=>])(.*)/.exec(line) ?? []
    const [, names = '', from = ''] = /\bfor\b([^=;]{1,80}?)\b(?:in|of)\b(.*)/.exec(line) ?? []
    const [, opened = '', file] = /\bwith\b(.*)\bas (\w+)/.exec(line) ?? []
    const all = [[name, value], ...(names.match(/\w+/g) ?? []).map(one => [one, from]), [file, opened]]
    for (const [one, text = ''] of all) {
      const known = this.given.get(one ?? '')
      if (known) known.push(text)
      else if (one) this.given.set(one, [text])
    }
  }

  /** Whether all that an expression may name is temporary, made anew by each build, or not there. */
  private isPassing(expression: string, depth = 2): boolean {
    const texts = textsIn(expression)
    if (temporary.test(expression) || (texts.length > 0 && texts.every(text => madeByBuilds.test(text)))) return true
    const [, , lone] = /^[^"'`]*\(\s*(["'`])([^"'`{}*?]+)\1\s*[,)]/.exec(expression) ?? []
    if (lone) return !this.isThere(lone)
    const names = depth > 0 ? new Set(expression.match(/[A-Za-z_]\w*/g)) : []
    return [...names].some(name => {
      const given = this.given.get(name) ?? []
      return (
        given.length > 0 && given.length <= mostValues && given.every(text => this.isPassing(`(${text})`, depth - 1))
      )
    })
  }

  /** `["rm", "-rf", folder]`, `"rm", ["-rf", folder]` and `"rm -rf " + folder` come to the same. */
  private commandIn(text: string): string {
    const [given = ''] = /^\[[^\]]*\]|^f?(["'`]).*?\1(?:\s*,\s*\[[^\]]*\]|\s*\+\s*[\w.]+)*/s.exec(text) ?? []
    const unknown = this.isPassing(given) ? '/tmp/x' : '$x'
    const words = [...given.matchAll(/f?(["'`])(.*?)\1|[A-Za-z_][\w.]*/gs)]
    return words.map(([, , word]) => word?.replace(/\$?\{[^{}]*\}/g, unknown) ?? unknown).join(' ')
  }
}

function textsIn(code: string): string[] {
  return (code.match(new RegExp(quoted, 'g')) ?? []).map(text => text.slice(1, -1))
}

/**
 * What runs by itself: without what stands further in than the first line of a function that isn't called before the script
 * waits, and what follows that within the line. `rounds`: how often one that is called may call the next.
 */
function outsideFunctions(code: string, called = new Set<string>(), rounds = 3): string {
  let depth = Number.POSITIVE_INFINITY
  const outside = code.split('\n').flatMap(line => {
    const begin = line.search(/\S/)
    if (begin > depth) return []
    const [, name = ''] = /\b(?:def|function|func|fn|const)\s+(\w+)/.exec(line) ?? []
    const isCalled = called.has(name) || line.startsWith('(') // `(async () => {`
    const isLeftOut = !isCalled && /\b(?:def|function|func|fn|class)\b|=>/.test(line)
    depth = isLeftOut ? begin : Number.POSITIVE_INFINITY
    return isCalled ? line : line.replace(/(?:=>|\blambda\b|\bfunction\b).*/, '')
  })
  const text = outside.join('\n')
  const [before = ''] = text.split(waits, 1)
  const calls = new Set([...called, ...(before.match(/(?<!\b(?:def|func|fn) |[\w.])\w+(?=\()/g) ?? [])])
  return rounds === 0 || calls.size === called.size ? text : outsideFunctions(code, calls, rounds - 1)
}
