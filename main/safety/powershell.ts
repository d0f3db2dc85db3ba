import type { Node } from 'web-tree-sitter'
import { anything, type Command, cut, type Piece, type ShellStep, word } from './script'

/** Methods that only look at a value. */
const harmlessMethods = new RegExp(
  `^(?:${[
    'to(?:string|upper|lower|array)|trim(?:start|end)?|split|replace|(?:last)?indexof|contains|startswith|endswith',
    'substring|pad(?:left|right)|add\\w*s|equals|gettype|round|floor|ceiling|abs|min|max',
  ].join('|')})$`,
  'i',
)

/** Types whose own methods only reckon. */
const harmlessTypes = /^\[(?:math|string|char|int|long|double|decimal|datetime|timespan|version|guid)\]$/i

/** To turn a value into one of these does nothing else. Of others a file is made, or another computer asked. */
const plainTypes = new RegExp(
  `^\\[(?:system\\.)?(?:${[
    'string|char|u?int(?:16|32|64)?|u?long|u?short|s?byte|float|single|double|decimal|bigint|bool(?:ean)?|switch|void',
    'datetime|timespan|version|guid|uri|regex|math|xml|object|array|hashtable|ordered|ps(?:custom)?object',
    'io\\.(?:file|directory)info',
  ].join('|')})(?:\\[\\])?\\]$`,
  'i',
)

const plainSign = '[\\w./\\\\:@=+~^*?%-]'
/** Such as `--mode=x`, `--`, `@types/node`, `a, b` and `1..5`. */
const bareWords = [
  `--?[\\w.-]+=(?:${plainSign}|"[^"\`]*"|'[^'"]*')*`,
  '--',
  `@[\\w-]+/${plainSign}+`,
  `${plainSign}+(?:,[ \\t]*${plainSign}+)+`,
  `${plainSign}+(?=,)`,
  '\\d+\\.\\.\\d+',
].join('|')
/** What PowerShell reads as one piece. */
const quotesAndComments =
  /`[\s\S]|@"[\s\S]*?\n"@|@'[\s\S]*?\n'@|"(?:[^"`]|`[\s\S]|"")*"|'[^']*'|<#[\s\S]*?#>|(?<![^\s;({|])#.*/
const chained = new RegExp(`${quotesAndComments.source}|(&&)`, 'g')
const stumbling = new RegExp(
  `${quotesAndComments.source}|(?<=^|\\s)(?:(${bareWords})(?=[\\s;|)},]|$)|([\u2013-\u2015]))`,
  'g',
)

/** To PowerShell, “these” ‘quotes’ are as good as plain ones, and so are blanks of all kinds. */
const withPlainSigns = (line: string) =>
  line
    .replace(/[\u2018-\u201b]/g, "'")
    .replace(/[\u201c-\u201e]/g, '"')
    .replace(/[\v\f\u0085\u00a0\u1680\u2000-\u200a\u2028\u2029\u202f\u205f\u3000]/g, ' ')
    .replace(/\r(?!\n)/g, '\n')

/** The parts of a line between its "&&", as PowerShell reads it. */
export function partsOfChain(line: string): string[] {
  const cuts = [...withPlainSigns(line).matchAll(chained)].filter(([, sign]) => sign).map(({ index }) => index)
  return [...cuts, line.length].map((end, at) => line.slice(at === 0 ? 0 : (cuts[at - 1] ?? 0) + 2, end))
}

/** The grammar stumbles over some words that only other programs get, and over long dashes. In quotes they mean the same. */
export function quoteForPowerShell(line: string): string {
  const quoted = withPlainSigns(line).replace(stumbling, (piece, found?: string, dash?: string) =>
    dash ? '-' : found ? `"${found.replace(/["']/g, '')}"` : piece,
  )
  return quoted.replace(/\b\d+[kmgt]b\b/gi, size => size.toLowerCase())
}

/** Reads what the grammar has found in a line for PowerShell. */
export function readPowerShell(node: Node): ShellStep {
  // What a parameter is when nothing is given may be a command, and so may be what looks at its value.
  const parameters = node.namedChildren.filter(({ type }) =>
    /^(?:param_block|function_parameter_declaration)$/.test(type),
  )
  if (parameters.some(child => child.descendantsOfType(['command', 'invokation_expression']).length > 0)) {
    return { kind: 'unclear' }
  }
  if (node.type === 'program' && node.descendantsOfType('comment').some(comment => !mayBegin(comment, node))) {
    return { kind: 'unclear' }
  }
  const inner = node.namedChildren.filter(child => !/^(?:comment|empty_statement|param_block)$/.test(child.type))
  const rows = () => inner.map(readPowerShell)
  switch (node.type) {
    case 'program':
    case 'statement_list':
    case 'statement_block':
    case 'script_block':
    case 'script_block_body':
      return { kind: 'row', steps: rows() }
    case 'pipeline':
      return chain(inner)
    case 'pipeline_chain':
      return inner.length === 1 && inner[0] ? readPowerShell(inner[0]) : { kind: 'pipe', steps: rows() }
    case 'command':
      return commandOf(node)
    case 'assignment_expression':
      return assignment(node)
    case 'foreach_statement': {
      const [variable, values, ...body] = inner
      if (!variable || !values) return { kind: 'unclear' }
      const each = word({ output: readPowerShell(values), quoted: false })
      return { kind: 'maybe', steps: body.map(readPowerShell), variable: variableName(variable.text), values: [each] }
    }
    case 'function_statement': {
      const body = inner.find(child => child.type === 'script_block')
      // What it gets, nobody knows.
      const given = node
        .descendantsOfType('script_parameter')
        .flatMap(parameter => parameter?.namedChildren.filter(({ type }) => type === 'variable') ?? [])
      const names = ['args', ...given.map(({ text }) => variableName(text))]
      const start: Command = {
        ...emptyCommand(node),
        sets: names.map(name => ({ name, value: word(anything) })),
        text: '',
      }
      return {
        kind: 'function',
        name: inner[0]?.text.toLowerCase() ?? '',
        body: body ? { kind: 'row', steps: [start, readPowerShell(body)] } : { kind: 'unclear' },
      }
    }
    default:
      if (/_expression$|^string_literal$/.test(node.type)) return shown(node)
      if (!/_(?:statement|clauses?|condition|body|initializer|iterator)$/.test(node.type)) return { kind: 'unclear' }
      return { kind: 'maybe', steps: rows() }
  }
}

/** In the middle of a word, "#" begins no remark: `$a#b; ls` goes on. */
function mayBegin(comment: Node | null, { text, startIndex }: Node): boolean {
  const at = (comment?.startIndex ?? 0) - startIndex
  return at === 0 || /[\s;|&=(){},]/.test(text[at - 1] ?? '')
}

function chain(parts: Node[]): ShellStep {
  const [first, ...rest] = parts
  if (!first) return { kind: 'unclear' }
  let whole = readPowerShell(first)
  for (const [index, part] of rest.entries()) {
    if (part.type === 'pipeline_chain_tail') continue
    whole = { kind: rest[index - 1]?.text === '||' ? 'or' : 'and', first: whole, next: readPowerShell(part) }
  }
  return whole
}

const emptyCommand = (node: Node): Command => ({
  kind: 'command',
  words: [],
  sets: [],
  files: [],
  text: node.text.trim(),
})

/** A value by itself is written out. */
function shown(node: Node): ShellStep {
  return { ...emptyCommand(node), words: [word('write-output'), { pieces: piecesOf(node) }] }
}

function assignment(node: Node): ShellStep {
  const [target, value] = node.namedChildren.filter(child => child.type !== 'assignement_operator')
  const [, type, name] = /^(\[\w+\])?(\$\{?[\w:]+\}?)$/.exec(target?.text ?? '') ?? []
  if (!name || !value || (type && !plainTypes.test(type))) return { kind: 'unclear' }
  const given = word({ output: readPowerShell(value), quoted: false })
  return { ...emptyCommand(node), sets: [{ name: variableName(name), value: given }] }
}

function commandOf(node: Node): ShellStep {
  const command = emptyCommand(node)
  for (const part of node.namedChildren) {
    if (part.type === 'command_name') command.words.push(word(bareText(part.text)))
    else if (part.type === 'command_name_expr') command.words.push({ pieces: piecesOf(part) })
    else if (part.type === 'command_invokation_operator') {
      // The dot runs a file in this shell, "&" whatever its name says.
      if (part.text.trim() === '.') command.words.push(word('.'))
    } else if (
      part.type !== 'command_elements' ||
      !part.namedChildren.every(element => takeElement(element, command))
    ) {
      return { kind: 'unclear' }
    }
  }
  return command
}

function takeElement(node: Node, { words, files }: Command): boolean {
  const redirect = /^[\d*]?(>>?)([^&].*)/s.exec(node.text)
  if (node.type === 'command_argument_sep') return true
  if (node.type === 'stop_parsing') return false
  if (/^<(?!#)/.test(node.text)) return false // this shell takes no input from files, and refuses the whole line
  if (node.type === 'redirection' || (node.type === 'generic_token' && redirect)) {
    const file = redirect?.[2]?.trim()
    const name = node.descendantsOfType('redirected_file_name')[0]?.namedChildren.at(-1)
    if (file) {
      const path = name ? { pieces: piecesOf(name) } : word(/(?<!`)\$/.test(file) ? anything : bareText(file))
      if (file !== '$null')
        files.push({ path, writes: true, isOutput: redirect?.[1] === '>' && !/^[2-9]/.test(node.text) })
    }
    return true
  }
  if (node.type === 'generic_token' && /(?<!`)[<>]/.test(node.text)) return false // `echo a>b` writes "b"
  words.push({ pieces: piecesOf(node) })
  return true
}

function piecesOf(node: Node): Piece[] {
  const parts = node.namedChildren
  const [first] = parts
  switch (node.type) {
    case 'generic_token':
    case 'command_name':
    case 'command_parameter':
      return /(?<!`)\$/.test(node.text) ? [anything] : [bareText(node.text)]
    case 'verbatim_string_characters':
      return [node.text.slice(1, -1).replaceAll("''", "'")]
    case 'expandable_string_literal':
    case 'expandable_here_string_literal':
      return stringPieces(node)
    case 'variable':
      return [{ variable: variableName(node.text), quoted: false }]
    case 'pipeline': // `@{ a = ls }`
      return [{ output: readPowerShell(node), quoted: false }]
    case 'parenthesized_expression':
    case 'sub_expression':
    case 'array_expression':
      return [{ output: { kind: 'row', steps: parts.map(readPowerShell) }, quoted: false }]
    case 'script_block_expression':
      // The space tells its result from a word: `% Delete` calls a method.
      return [{ output: { kind: 'maybe', steps: parts.map(readPowerShell) }, quoted: true }, ' ']
    case 'member_access':
      // Such as the name of a file. What a type knows can't be told.
      if (parts.slice(1).some(part => part.type !== 'member_name' || /\$\(|[*?]/.test(part.text)))
        return [{ output: { kind: 'unclear' }, quoted: true }]
      if (/^(?:parent|directory|root|target|ps\w+|location)$/i.test(parts.at(-1)?.text ?? '')) return [anything]
      return first && first.type !== 'type_literal' ? piecesOf(first) : [anything]
    case 'invokation_expression': {
      const isPlainType = first?.type !== 'type_literal' || harmlessTypes.test(first.text)
      const isHarmless =
        isPlainType && harmlessMethods.test(parts.find(part => part.type === 'member_name')?.text ?? '')
      if (!isHarmless) return [{ output: { kind: 'unclear' }, quoted: true }]
      return [...parts.flatMap(piecesOf), anything]
    }
    case 'type_literal':
      return plainTypes.test(node.text) ? [] : [{ output: { kind: 'unclear' }, quoted: true }]
    case 'member_name':
    case 'comparison_operator':
      return []
  }
  if (parts.length === 0) return [node.text]
  if (parts.length === 1 || node.type === 'additive_expression') return parts.flatMap(piecesOf)
  const pieces = parts.flatMap(part => [...piecesOf(part), cut])
  return /^(?:array_literal|range)/.test(node.type) ? pieces : [...pieces, anything]
}

function stringPieces(node: Node): Piece[] {
  const pieces: Piece[] = []
  const { text, startIndex } = node
  const edge = text.startsWith('@') ? 2 : 1
  let end = edge
  for (const child of node.namedChildren) {
    const inside = piecesOf(child).map(piece => (typeof piece === 'string' ? piece : { ...piece, quoted: true }))
    pieces.push(bareText(text.slice(end, child.startIndex - startIndex), false), ...inside)
    end = child.endIndex - startIndex
  }
  return [...pieces, bareText(text.slice(end, -edge), false)]
}

/** Without the marks that only tell the shell to take a sign as it is. "`u{2e}" is a dot to the newer ones. */
function bareText(text: string, withQuotes = true): string {
  const plain = text.replace(/`u\{/gi, anything).replace(/`(.)/gs, '$1')
  return withQuotes ? plain.replace(/["']/g, '') : plain.replaceAll('""', '"')
}

/** `$script:a` may be the same as `$a`. */
function variableName(text: string): string {
  return text
    .replace(/[${}@]/g, '')
    .toLowerCase()
    .replace(/^(?:global|script|local|private|using|variable):/, '')
}
