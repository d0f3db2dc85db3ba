/*
 * Turns the syntax tree of a bash line into nested steps: rows, pipes, pairs joined by `&&` or
 * `||`, parts that may run, functions and single commands. Statements are read from the outside
 * in, and redirects are handed down until they reach the step that they belong to. A command
 * gathers its words, assignments, files and input; each word becomes a list of pieces, which are
 * plain text, variables or the output of nested commands. Such an output is a step again, so
 * reading words and reading statements call each other. Syntax that has no reading here becomes a
 * step of the kind "unclear", so that it still shows in the result.
 */
import type { Node } from 'web-tree-sitter'
import { anything, type Command, cut, type Piece, type ShellStep, someName, type Word, word } from './script'

/** What may stand where a command can, but only compares or counts. Commands within them run all the same. */
const expressions = new Set(['test_command', 'binary_expression', 'unary_expression', 'postfix_expression'])
/**
 * Node types that count as a word. The set also tells roles apart: the values of a `for` from its
 * body, and the patterns of a `case` from its commands.
 */
const words = new Set([
  ...['word', 'number', 'string', 'raw_string', 'ansi_c_string', 'concatenation', 'simple_expansion', 'expansion'],
  ...['command_substitution', 'process_substitution', 'arithmetic_expansion', 'brace_expression', 'variable_name'],
  ...['array', 'translated_string'],
])

/**
 * The grammar names comments too. Left in, one could be taken for the last part of a pipeline,
 * which is the part that gets the redirects.
 */
const partsOf = (node: Node) => node.namedChildren.filter(child => child.type !== 'comment')

/**
 * Reads what the grammar has found in a line for bash. To the grammar, a file behind `a | b` belongs to both; to the shell
 * it is b's, so `redirects` go on to the last part.
 */
export function readBash(node: Node, redirects: readonly Node[] = []): ShellStep {
  const parts = partsOf(node)
  // A function, because a redirected statement reads its parts in another way. For `a | b > f`,
  // "a" is read with no redirects and "b" with `> f`.
  const rows = () => parts.map((part, index) => readBash(part, index === parts.length - 1 ? redirects : []))
  switch (node.type) {
    case 'redirected_statement': {
      const [first, ...others] = parts
      if (!first?.type.endsWith('_redirect'))
        return first ? readBash(first, [...others, ...redirects]) : { kind: 'unclear' }
      // A line such as `> file` has no command but still empties the file, so it becomes a command
      // without words that carries the redirect.
      return withFiles(emptyCommand(node), [...parts, ...redirects])
    }
    case 'negated_command':
      return { kind: 'maybe', steps: rows() }
    case 'pipeline':
      return { kind: 'pipe', steps: rows() }
    case 'list': {
      const [first, next] = rows()
      // The operator is no named node, so `parts` lacks it and it must be looked up among all
      // children.
      const kind = node.children.some(child => child.type === '&&') ? 'and' : 'or'
      return first && next ? { kind, first, next } : { kind: 'unclear' }
    }
    default:
      return redirects.length > 0 ? withFiles(singleStep(node), redirects) : singleStep(node)
  }
}

function singleStep(node: Node): ShellStep {
  const inner = partsOf(node)
  const rows = () => inner.map(part => readBash(part))
  if (expressions.has(node.type)) return expression(node)
  switch (node.type) {
    case 'program':
    case 'do_group':
      return { kind: 'row', steps: rows() }
    case 'compound_statement':
      // The grammar has one type for `{ ls; }` and `((i++))`. The second counts, so nothing but
      // the substitutions in it become steps.
      return node.text.startsWith('((') ? expression(node) : { kind: 'row', steps: rows() }
    case 'subshell':
      return { kind: 'apart', body: { kind: 'row', steps: rows() } }
    case 'if_statement':
    case 'elif_clause':
    case 'else_clause':
    case 'while_statement':
      // Conditions and bodies go into one list in the order of the text; which of them a run
      // reaches is left open.
      return { kind: 'maybe', steps: rows() }
    case 'c_style_for_statement':
      return {
        kind: 'maybe',
        steps: inner.map(child => (child.type === 'do_group' ? readBash(child) : expression(child))),
      }
    case 'for_statement': {
      // The name is itself of a type in `words`, so it must be taken off before the rest is
      // sorted. `for f in a b; do rm $f; done` gives the variable "f", the values "a" and "b", and
      // a body with the one `do` group.
      const [name, ...rest] = inner
      const values = rest.filter(child => words.has(child.type)).map(wordOf)
      const body = rest.filter(child => !words.has(child.type)).map(child => readBash(child))
      return { kind: 'maybe', steps: body, variable: name?.text ?? '', values }
    }
    case 'case_statement':
    case 'case_item': {
      const isPattern = (child: Node) => words.has(child.type) || child.type === 'extglob_pattern'
      // The tested word and the patterns run nothing but their substitutions. Each `case_item`
      // comes back here through `readBash`, where its patterns are parted from its commands.
      return { kind: 'maybe', steps: inner.map(child => (isPattern(child) ? expression(child) : readBash(child))) }
    }
    case 'function_definition': {
      const [name, body, ...rest] = inner
      // A third part, such as a redirect behind the body, would take effect at each call and not
      // here.
      if (!name || !body || rest.length > 0) return { kind: 'unclear' }
      return { kind: 'function', name: name.text, body: readBash(body) }
    }
    case 'command':
    case 'declaration_command':
    case 'unset_command':
    case 'variable_assignment':
    case 'variable_assignments':
      return commandOf(node)
    default:
      return { kind: 'unclear' }
  }
}

/** Only what runs in it counts. */
function expression(node: Node): ShellStep {
  // Substitutions are found at any depth, so one inside another gets its own step and is also part
  // of the outer one's. Without any, the result is an empty row: `[ -f x ]` runs nothing further.
  const found = node.descendantsOfType(['command_substitution', 'process_substitution']).filter(child => child !== null)
  // Where the shell counts, it runs what stands in a text: `[ 'a[$(ls)]' -eq 1 ]`.
  const texts = node.type === 'test_command' ? node.descendantsOfType('raw_string') : []
  if (texts.some(text => /\$\(|`/.test(text?.text ?? ''))) return { kind: 'unclear' }
  return { kind: 'row', steps: found.map(outputOf) }
}

/**
 * For `$(…)` and `<(…)`: the body runs in a subshell, so it is kept apart just as `( … )` is, and
 * variables set in it don't reach the line around it.
 */
function outputOf(node: Node): ShellStep {
  const steps = partsOf(node).map(part => readBash(part))
  const [only] = node.namedChildren
  // `$(<file)` reads the file.
  if (only?.type === 'file_redirect') {
    return { ...emptyCommand(node), words: [word('cat')], files: readRedirect(only, []) }
  }
  return { kind: 'apart', body: { kind: 'row', steps } }
}

/**
 * The arrays must be new for each command, since the readers below push into them.
 */
const emptyCommand = (node: Node): Command => ({ kind: 'command', words: [], sets: [], files: [], text: node.text })

function commandOf(node: Node): ShellStep {
  const command = emptyCommand(node)
  const isDeclaration = node.type === 'declaration_command' || node.type === 'unset_command'
  // The keyword is no named child, so the loop below would miss it. `export A=1` gets the words
  // "export" and "A" and also sets "A".
  if (isDeclaration) command.words.push(word(node.children[0]?.text ?? ''))
  const parts = node.type === 'variable_assignment' ? [node] : node.namedChildren
  for (const [at, part] of parts.entries()) {
    if (part.type === 'variable_assignment') {
      // To the shell, `x=(a)b c` runs "c".
      if (parts[at + 1]?.startIndex === part.endIndex) return { kind: 'unclear' }
      const set = assignmentOf(part)
      command.sets.push(set)
      if (isDeclaration) command.words.push(word(set.name))
    } else if (part.type === 'command_name') command.words.push(...part.namedChildren.map(wordOf))
    else if (part.type === 'file_redirect') command.files.push(...readRedirect(part, command.words))
    else if (part.type === 'herestring_redirect') command.input = readHereString(part, command.words)
    else if (words.has(part.type)) command.words.push(wordOf(part))
    else if (part.type !== 'comment') return { kind: 'unclear' }
  }
  return command
}

function assignmentOf(node: Node): Command['sets'][number] {
  const [name, value] = node.namedChildren
  // `a[$(ls)]=1` runs "ls".
  const place: Piece[] = name?.type === 'subscript' ? [{ output: expression(name), quoted: true }] : []
  return {
    name: /^\w+/.exec(name?.text ?? '')?.[0] ?? '',
    value: word(...place, ...(value ? wordOf(value).pieces : [])),
  }
}

/** What stands behind the file's name are further words of the command: `cat > a b`. */
function readRedirect(node: Node, more: Word[]): Command['files'] {
  // `more` is the command's own list of words and is changed here: `cat > a b` yields the file "a"
  // and pushes "b".
  const [path, ...rest] = node.namedChildren.filter(child => words.has(child.type))
  more.push(...rest.map(wordOf))
  const sign = node.children.find(child => /[<>]/.test(child.type))?.type ?? ''
  // `2>&1` and `>&-` name no file.
  if (!path || (sign.endsWith('&') && /^\d+$|^-$/.test(path.text))) return []
  // `> out` writes and is output. `2> err` and `>> log` write as well but don't count as output:
  // one begins with another descriptor, the other keeps what the file held.
  return [
    { path: wordOf(path), writes: sign.includes('>'), isOutput: !sign.includes('>>') && !/^[2-9]/.test(node.text) },
  ]
}

function readHereString(node: Node, more: Word[]): Word {
  const [text, ...rest] = node.namedChildren.filter(child => words.has(child.type)).map(wordOf)
  more.push(...rest)
  return text ?? word('')
}

/** Gives a step the files that it reads and writes. */
function withFiles(body: ShellStep, redirects: readonly Node[]): ShellStep {
  // Those of a loop or block are like those of commands that stand before and behind it.
  const command: Command =
    body.kind === 'command' ? body : { kind: 'command', words: [], sets: [], files: [], text: '' }
  // Tells afterwards whether a redirect has brought further words along.
  const own = command.words.length
  const after: ShellStep[] = []
  for (const redirect of redirects) {
    if (redirect.type === 'file_redirect') command.files.push(...readRedirect(redirect, command.words))
    else if (redirect.type === 'herestring_redirect') command.input = readHereString(redirect, command.words)
    else if (redirect.type === 'heredoc_redirect') after.push(...readHereDocument(redirect, command))
    else return { kind: 'unclear' }
    // Keeps a real command's text in step with its redirects. The one made for a loop or block has
    // no text and stays without.
    if (command.text) command.text += ` ${redirect.text}`
  }
  // A command was changed in place. What stood on the first line of its here-document follows in a
  // pipe: `cat <<END | sh` gives "cat", then "sh".
  if (body === command) return after.length > 0 ? { kind: 'pipe', steps: [command, ...after] } : command
  // A loop or block takes no arguments, so further words have no command to go to.
  if (command.words.length > own) return { kind: 'unclear' }
  // `while …; done < in > out` becomes three steps: a command that holds "in", the loop, and a
  // "cat" that writes "out". This copy must be made before the written files are taken from
  // `command`, and it drops the input, which belongs in front.
  const behind: Command = {
    ...command,
    words: [word('cat')],
    input: undefined,
    files: command.files.filter(file => file.writes),
  }
  command.files = command.files.filter(file => !file.writes)
  return { kind: 'pipe', steps: [command, body, behind, ...after] }
}

/** The rest of the first line stands inside: `cat <<END > file && ls`. Answers what runs after the command. */
function readHereDocument(node: Node, command: Command): ShellStep[] {
  const end = node.namedChildren.find(child => child.type === 'heredoc_start')?.text ?? ''
  // With any quoting in the end word, as in `<<'END'`, bash leaves `$x` and `$(…)` in the text as
  // they are; otherwise it expands them, so the body is split into pieces.
  const isText = /['"\\]/.test(end)
  // `<<A<<'B'` are two texts, and one only ends with a line that has nothing else: not with "A;".
  const last = node.namedChildren.find(child => child.type === 'heredoc_end')
  // Node positions count from the start of the whole input, but the root's text begins at the
  // root, hence the subtraction. The sign right behind the end word must be a line break or
  // nothing.
  const { text, startIndex } = node.tree.rootNode
  const isOdd = /[<>]/.test(end) || /[^\n]/.test(text[(last?.endIndex ?? 0) - startIndex] ?? '')
  const after: ShellStep[] = isOdd ? [{ kind: 'unclear' }] : []
  for (const part of node.namedChildren) {
    if (part.type === 'heredoc_body') command.input = isText ? word(part.text) : { pieces: piecesWithin(part) }
    else if (part.type === 'file_redirect') command.files.push(...readRedirect(part, command.words))
    else if (words.has(part.type)) command.words.push(wordOf(part))
    else if (part.type !== 'heredoc_start' && part.type !== 'heredoc_end') after.push(readBash(part))
  }
  return after
}

function wordOf(node: Node): Word {
  const parts = node.type === 'concatenation' ? node.namedChildren : [node]
  // Marks words that bash may spread into several, such as `{a,b}` or `x{1,2}`. `\{` and `${`
  // don't count, nor do braces in quotes, since just bare parts are tested.
  const braces = parts.some(part => part.type === 'word' && /^\{|[^\\$]\{/.test(part.text))
  return { pieces: node.type === 'concatenation' ? piecesWithin(node, false) : piecesOf(node, false), braces }
}

/** Also what stands between the parts that the grammar names. */
function piecesWithin(node: Node, quoted = true): Piece[] {
  const pieces: Piece[] = []
  // Up to here the text has been handed out.
  let end = node.startIndex
  const textTo = (index: number) => node.text.slice(end - node.startIndex, index - node.startIndex)
  for (const child of node.namedChildren) {
    // Plain content is skipped without moving `end`, so the next slice picks it up together with
    // its surroundings. `"a $x b"` yields `"a `, the variable, and ` b"`, with the quotes still
    // on.
    if (child.type === 'string_content' || child.type === 'heredoc_content') continue
    pieces.push(unescaped(textTo(child.startIndex), quoted), ...piecesOf(child, quoted))
    end = child.endIndex
  }
  return [...pieces, unescaped(textTo(node.endIndex), quoted)]
}

function piecesOf(node: Node, quoted: boolean): Piece[] {
  switch (node.type) {
    case 'string': {
      const pieces = piecesWithin(node)
      const [first, last] = [pieces[0], pieces.at(-1)]
      // The list begins and ends with text, so the quotes sit in the first and last piece. With a
      // single piece, as for `"abc"`, both must come off the same one.
      if (pieces.length === 1) return [String(first).slice(1, -1)]
      return [String(first).slice(1), ...pieces.slice(1, -1), String(last).slice(0, -1)]
    }
    case 'raw_string':
      return [node.text.slice(1, -1)]
    case 'ansi_c_string':
      return [spelledOut(node.text.slice(2, -1))]
    case 'translated_string':
      return node.namedChildren.flatMap(child => piecesOf(child, true))
    case 'simple_expansion':
      if (/\s/.test(node.text)) return [{ output: { kind: 'unclear' }, quoted }] // in `a=$ b` the sign stands for itself
      return [{ variable: node.text.slice(1), quoted }]
    case 'expansion':
      return expansionOf(node, quoted)
    case 'command_substitution':
      return [{ output: outputOf(node), quoted }]
    case 'process_substitution':
      // The command gets a path from which to read the output, not the output itself.
      return [{ output: outputOf(node), quoted: true, asFile: true }]
    case 'arithmetic_expansion':
    case 'brace_expression':
      // The result isn't worked out: nested commands come first, then `someName` in place of the
      // value.
      return [{ output: expression(node), quoted }, someName]
    case 'concatenation':
      return piecesWithin(node, quoted)
    case 'array':
      // The cut keeps the elements apart: `(a b)` is "a", cut, "b", cut.
      return node.namedChildren.flatMap(child => [...piecesOf(child, quoted), cut])
    // An odd number of backslashes before a line break joins the lines and passes this test; none
    // or an even number leaves a real break, which is unclear outside of quotes.
    default:
      // To the grammar, a line that begins with a backslash goes on with the one before it. To the shell it does not.
      if (/(?<!\\)(?:\\\\)*\n/.test(node.text) && !quoted) return [{ output: { kind: 'unclear' }, quoted }]
      return [unescaped(node.text, quoted)]
  }
}

/** `${name}` and what can be done to its value. */
function expansionOf(node: Node, quoted: boolean): Piece[] {
  const [name, ...rest] = node.namedChildren
  // For `${list[0]}` this is "list"; special names such as `@` or `?` are one sign.
  const variable = /^\w+|^[@*#?$!-]/.exec(name?.text ?? '')?.[0] ?? ''
  const sign = node.children.find(child => !child.isNamed && !/^[${}]+$/.test(child.type))?.type ?? ''
  // `${a%$(b)}` runs "b", which the grammar takes for a pattern, and `${a@P}` runs what stands in the value.
  const runsUnseen = sign === '@' || node.descendantsOfType('regex').some(part => /\$\(|`/.test(part?.text ?? ''))
  const inner: Piece[] = [{ output: runsUnseen ? { kind: 'unclear' } : expression(node), quoted: true }]
  // `${#x}` is a length and `${x#y}` cuts a prefix. Both have the sign "#", so the beginning of
  // the text decides.
  if (sign === '#' && node.text.startsWith('${#')) return [...inner, someName]
  // `${!name}` takes the value for a name.
  if (sign === '!' || !variable) return [...inner, anything]
  // `${d:-/tmp}` gives the variable "d" with "/tmp" as `otherwise`. `inner` can be left out,
  // because the pieces of the other value bring their nested commands along.
  if (/^:?[-=+]$/.test(sign)) {
    return [{ variable, quoted, otherwise: { pieces: rest.flatMap(child => piecesOf(child, quoted)) } }]
  }
  if (!sign || sign === '[') return [...inner, { variable, quoted }]
  // `${f%.txt}` has the sign "%" and the pattern ".txt"; `${p/a/b/c}` has the pattern "a" and the
  // replacement "b/c". A `$` or backtick in the pattern, or another operation such as `${x:0:3}`,
  // doesn't match and may come to anything.
  const [, kind = '', text = ''] = /^\$\{\w+(##?|%%?|\/\/?)([^$`]*)\}$/s.exec(node.text) ?? []
  if (!kind) return [...inner, anything]
  const [pattern = '', ...more] = kind.startsWith('/') ? text.split('/') : [text]
  const edit = { sign: kind, pattern: unquoted(pattern), replacement: unquoted(more.join('/')) }
  return [...inner, { variable, quoted, edit }]
}

function unquoted(text: string): string {
  return text.replace(/["'\\]/g, '')
}

function unescaped(text: string, quoted: boolean): string {
  // Joined lines must go first, or the second step would turn an unquoted backslash and line break
  // into a line break. In quotes a backslash vanishes just before the four listed signs: `\n`
  // stays as it is there, but is "n" outside.
  return text.replace(/\\\r?\n/g, '').replace(quoted ? /\\([$`"\\])/g : /\\(.)/gs, '$1')
}

/** `$'\x72m'` is "rm". */
function spelledOut(text: string): string {
  const signs: Record<string, string> = { n: '\n', t: '\t', r: '\r', a: '', b: '', e: '', E: '', f: '', v: '' }
  return text.replace(
    /\\(?:x([\da-f]{1,2})|u([\da-f]{1,4})|U([\da-f]{1,8})|([0-7]{1,3})|(.))/gis,
    (_, x, u, U, o, sign) => {
      // `\x72` and `\162` both come to 114, which is "r".
      const code = o ? Number.parseInt(o, 8) : Number.parseInt(x ?? u ?? U ?? '', 16)
      // A sign without an entry stands for itself, as in `\'`. The limit is needed because
      // `String.fromCodePoint` throws above it.
      return sign ? (signs[sign] ?? sign) : code <= 0x10ffff ? String.fromCodePoint(code) : ''
    },
  )
}
