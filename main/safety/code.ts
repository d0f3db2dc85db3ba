import { type Argument, hasOption, plainWords, valuesOf } from './arguments'

// Short programs in other languages, given on the command line. What isn't known to be harmless asks.

/** Where the shell takes a value for a number, it runs what stands in it like this: `x='a[$(ls)]'; echo $((x))`. */
export const runsWhenCounted = (value: string) => /\[[^\]]*(?:\$\(|`)/.test(value)

/** Where a set such as `[/]` holds the sign that ends a pattern, not every sed and awk reads on. Here none does. */
const patternUpTo = (end: string) =>
  String.raw`(?:(?!${end})[^[\\\n]|\\.|\[(?:\^?\]|(?!\^?\]))(?:(?!${end})[^\]\\\n]|\\.)*\])*${end}`

const sedAddress = String.raw`(?:\d+|\$|/${patternUpTo('/')}I?|\d+~\d+)`
const sedChange = String.raw`s([/|#,@!:])${patternUpTo(String.raw`\1`)}(?:(?!\1)[^\\\n]|\\.)*\1[gpiI\d]*`
const sedCommand = String.raw`(?:${sedAddress}(?:,\s*\+?${sedAddress})?)?\s*!?\s*(?:${sedChange}|[dpqDPNnGgHhx=]|[aic]\\?\s?[^\n]*|\{|\})`
const sedScript = new RegExp(`^\\s*(?:${sedCommand}\\s*(?:[;\\n]\\s*|(?=[{}])|$))*$`)

/** `s///e` runs what it finds, `w` writes files. Behind "-i", other letters are the end of a file's name. */
export function isPlainSed(args: readonly Argument[], _: unknown, isKnown: (text: string) => boolean): boolean {
  if (args.some(({ option }) => /^-\w*i\w*e$/.test(option))) return false
  const given = valuesOf(args, '-e --expression')
  const [first = ''] = plainWords(args).filter(word => word !== '')
  const scripts = given.length > 0 ? given : [first]
  const empties = hasOption(args, '-i --in-place') && scripts.some(script => /^\s*(?:1,\s*\$)?\s*d/.test(script))
  // Many blanks in a row could be read in ever so many ways.
  return (
    !empties &&
    scripts.every(
      script => isKnown(script) && sedScript.test(script.replace(/\s*\n\s*/g, '\n').replace(/[ \t]+/g, ' ')),
    )
  )
}

/** Jq knows all variables, and so the keys among them. A module may lie anywhere. */
export function isPlainJq(args: readonly Argument[]): boolean {
  return plainWords(args).every(word => {
    const code = word.includes('#') ? word : word.replace(/"(?:[^"\\]|\\.)*"/gs, '""') // a quote in a remark begins no text
    return !/(?<![.\w"])env\b|\$ENV/.test(word) && !/(?<![.\w])(?:import|include)\b/.test(code)
  })
}

const awkOptions = /^(?:|--|-F|-v|--assign|--field-separator|--posix|--version)$/

/** Awk can run commands, read any file and write files. Of a statement that prints, what comes behind ">" is a file. */
export function isPlainAwk(args: readonly Argument[], _: unknown, isKnown: (text: string) => boolean): boolean {
  const [program = ''] = plainWords(args)
  if (!isKnown(program) || !args.every(({ option }) => awkOptions.test(option))) return false
  if (/system|getline/.test(program)) return false // wherever it stands: nobody reads awk as awk does
  const code = awkCode(program)?.replace(/([^\s\w")\]};$])[^\S\n]*\n/g, '$1 ') // behind a comma, the line goes on
  if (code === undefined) return false
  return !/\b(?:ENVIRON|ARG[VC]|PROCINFO|SYMTAB)\b|@|\bprintf?\b[^;}\n]*>|(?<!\|)\|(?!\|)/.test(code)
}

const awkPattern = new RegExp(`^/${patternUpTo('/')}`)
/** Behind a value, a slash divides: `1 / system(c) / 1`. */
const awkValue = /(?:(?<!\b(?:printf?|return|in|else|do|case|exit))(?<=\w)|[)\]"$]|\+\+|--)[ \t]*$/

/** Without its texts, patterns and remarks. Undefined when it could be read in two ways. */
function awkCode(text: string): string | undefined {
  let code = ''
  const hasConditions = /\b(?:if|while|for)\b/.test(text) // behind one, a slash begins a pattern: `if (a) /b/`
  for (let rest = text; rest; ) {
    let [piece = ''] = /^"(?:[^"\\\n]|\\[\s\S])*"|^#[^\n]*|^\\\r?\n|^[ \t]+|^[^"]/.exec(rest) ?? []
    if (piece === '/') {
      const [pattern = ''] = awkPattern.exec(rest) ?? []
      const before = code.slice(-10)
      if (!awkValue.test(before)) piece = pattern
      else if (hasConditions && /\) ?$/.test(before) && /["#;{}]/.test(pattern)) return
    }
    if (!piece) return
    // A line that a backslash cuts goes on, but for a remark.
    if (/^[ \t\\]/.test(piece)) code += code.endsWith(' ') ? '' : ' '
    else if (!piece.startsWith('#')) code += piece.length > 1 ? '""' : piece
    rest = rest.slice(piece.length)
  }
  return code
}

/** Only looks something up. */
export function isPlainSql(args: readonly Argument[]): boolean {
  const reads = /^\s*(?:\.(?:tables|schema|databases|indexes)\b[\w\s]*|(?:select|explain)\b[^;]*;?\s*)$/i
  const acts = /\b(?:writefile|readfile|load_extension|edit|fsdir|zipfile|readblob)\b/i // also in quotes
  const [file, ...more] = plainWords(args)
  const shows = /^--?(?:header|column|csv|json|line|list|readonly|table|box|markdown)$/
  if (!file || more.length === 0 || args.some(({ option }) => option && !shows.test(option))) return false
  return more.every(sql => reads.test(sql) && !acts.test(sql))
}

const pythonWords = words(
  'import from as print for in if else elif and or not is None True False lambda def return len str int float list dict',
  'set tuple range sum min max sorted enumerate zip map filter any all abs round isinstance type repr format join split',
  'strip lower upper replace startswith endswith get items keys values append count index sys version version_info argv',
  'stdin stdout read readline readlines write json load loads dump dumps indent ensure_ascii sort_keys math sqrt pi floor',
  'ceil re findall search match group datetime date time now today isoformat strftime platform python_version system_alias',
  'machine random randint choice uuid uuid4 secrets token_hex token_urlsafe hashlib sha256 md5 hexdigest encode decode',
  'base64 b64encode b64decode collections Counter most_common statistics mean median pprint os getcwd listdir path exists',
  'isfile isdir basename sep cpu_count open close with __version__ numpy np pandas pd torch requests flask django cuda',
  'read_csv df head tail describe shape columns dtypes info is_available csv reader DictReader ast parse end sep file flush data d k v x i n line lines f',
)
const scriptWords = words(
  'const let var of in for if else return new function null undefined true false typeof console log table error require',
  'process version versions node argv platform arch cwd exit uptime memoryUsage stdout write JSON stringify parse Math max',
  'min round floor ceil random sqrt pow PI abs Date now toISOString getTime Object keys values entries Array from isArray',
  'length map filter reduce forEach join split slice trim replace replaceAll includes startsWith endsWith indexOf sort',
  'toString toUpperCase toLowerCase toFixed Number String parseInt parseFloat BigInt Buffer base64 hex utf8 crypto',
  'os cpus totalmem freemem randomUUID randomBytes createHash update digest path resolve basename extname fs readFileSync existsSync readdirSync',
  'name scripts dependencies devDependencies main engines test build data x i n a b s k v f p pkg r e',
)

function words(...lines: string[]): Set<string> {
  return new Set(lines.flatMap(line => line.split(' ')))
}

const quoted =
  /(?<![\w])([fFrRbBuU]{0,2})("""[\s\S]*?"""|'''[\s\S]*?'''|"(?:[^"\\\n]|\\.)*"|'(?:[^'\\\n]|\\.)*')|`(?:[^`\\]|\\.)*`/g

/** A file, and no package. With a backslash it could be read as another one. */
export const isOwnModule = /^(?:\.{0,2}|[a-z]:)\/[^\\]*$/i

/** What a program loads: packages and files. */
export function modulesIn(code: string): string[] {
  return [...code.matchAll(/\brequire\s*\(\s*(["'`])(.*?)\1/gs)].map(([, , name = '']) => name)
}

/**
 * Names that a program in Python gives to its own values: `rows = list(x)`, `for row in rows`. What it imports or looks for
 * in a thing by its name keeps that name, and some words do much by themselves.
 */
function ownNames(code: string): Set<string> {
  if (/\bcase\b|\bimport\s*[*(]|\\\n/.test(code)) return new Set()
  const naming =
    /(?:^|[;\n])([\w \t,]+)=(?!=)|\bfor\b([\w \t,()]{1,80}?)\bin\b|\b(?:def|lambda)\b([\w \t,(]{1,80})|\bas[ \t]+(\w+)/g
  const names = [...code.matchAll(naming)].flatMap(([, ...given]) => given.join(' ').match(/\w+/g) ?? [])
  const imported = [...code.matchAll(/\bimport\b([^;\n]*)/g)].flatMap(([, list = '']) => list.match(/\w+/g) ?? [])
  const mighty = 'vars locals compile breakpoint setattr delattr input help super object memoryview'.split(' ')
  return new Set(names.filter(name => !imported.includes(name) && !mighty.includes(name)))
}

/**
 * The texts in a program, which may name files. Null when it uses a word that isn't known to be harmless. Words are all
 * that counts: without one, there is no way to another program or to writing a file.
 */
export function textsInCode(code: string, language: 'python' | 'script'): string[] | null {
  // Wherever they stand: what looks like a text may be read as code.
  if (
    /__(?!version__)\w|\b(?:eval|exec\w*|system|popen|subprocess|child_process|spawn\w*|getattr|constructor|globals)\b/.test(
      code,
    )
  ) {
    return null
  }
  if (/\{[^{}]*\{/.test(code.replace(/^[^`"']*/, '')) && /\bf["']|`/i.test(code)) return null // of nested ones only the innermost would be read
  const texts: string[] = []
  const rest = code.replace(quoted, (piece, kind = '') => {
    texts.push(piece.replace(/^\w*["'`]+|["'`]+$/g, ''))
    if (!/f/i.test(kind) && !piece.startsWith('`')) return ' "" '
    // What stands in braces is code again.
    return ` "" ${[...piece.matchAll(/\{([^{}]*)\}/g)].map(([, inside]) => inside).join(' ')} `
  })
  const known = language === 'python' ? pythonWords : scriptWords
  const own = language === 'python' ? ownNames(rest) : new Set()
  const used = [...rest.matchAll(/(\.[\s\\]*)?([\p{L}_$][\p{L}\p{N}_$]*)/gu)]
  if (!used.every(([, dot, name = '']) => known.has(name) || /^[a-z]$/i.test(name) || (!dot && own.has(name))))
    return null
  // A name that is put together could be any: x['ex' + 'ec'], require(a + b), open(a, 'w').
  const putTogether =
    language === 'python'
      ? /\bopen\b(?!\s*\(\s*""\s*\))|\bos\b[\s\S]*\breplace\b|\breplace\b[\s\S]*\bos\b|\bread_csv\b(?!\s*\(\s*""\s*[,)])|\brequests\b(?!\s*\.\s*__version__|\s*(?:;|,|$))/
      : /[\w)\]]\s*\[(?!\s*\d+\s*\])|\brequire\b(?!\s*\(\s*""\s*\))|\bprocess\b(?!\s*\.\s*\w)|\bfs\b(?!\s*\.\s*(?:readFile|exists|readdir)Sync\b|\s*=\s*require\b)/
  // What a module has under other names than those that are known is reached by going through all of it.
  const modules = modulesIn(code)
  const isPlain = modules.every(
    name => /\.json$/.test(name) || isOwnModule.test(name) || /^(?:node:)?(?:fs|path|os|crypto)$/.test(name),
  )
  const goesThrough = /\bObject\b|\]\s*\(/.test(rest) && !modules.every(name => name.endsWith('.json'))
  return putTogether.test(rest) || !isPlain || goesThrough ? null : texts
}
