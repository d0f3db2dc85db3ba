import { tmpdir } from 'node:os'
import { normalize } from 'node:path'
import { escapeForPattern } from '../../shared/basics/values'
import { madeByBuilds, neverUnasked, secretNames } from './programs'
import { anything, type Edit, namesStream, someName } from './script'

/** Variables that name programs, or files that programs load. */
const programVariables = new RegExp(
  `(?:${[
    'shellopts|bashopts|^ps\\d|pager|editor|visual|browser|askpass|git_ssh|command|external_diff|shell|cdpath|^env|^home',
    'goflags|pathext|comspec|psmodulepath|psdefaultparametervalues|bash_env|lessopen|lessclose|pythonstartup|pythonhome|perl5opt|perl5lib|rubyopt|java_tool_options|_options',
  ].join('|')})$|^(?:ld|dyld|git_(?:config|dir|exec|work|object|template|proxy)|bash_func)_?`,
  'i',
)
/** Variables that say from whom packages come, or to whom all goes. */
const foreignSources = /registry|proxy|index|find_links|^docker_host$/i
const plainPrograms = /^(?:(?:cat|less|more|true|:)(?: -\w+)*|--max[\w-]+=\d+|-mod=\w+)?$/
/** Texts that shells, make and others run: `a; b`, `$(a)`, `a(b)`. */
const code = /[;|`\n]|&&|\$[({]|\w\(/
/** Where the project's own programs lie, for which a line may widen the path. */
const programFolder = /^(?:\.\/)?(?:[\w-]+\/)*(?:node_modules\/\.bin|\.?venv\/bin|vendor\/bin)$/

/** The variables of a line, with every value that it ever gives them. */
export class Variables {
  private readonly known = new Map<string, Set<string>>()

  constructor(private readonly isPowerShell: boolean) {}

  set(name: string, values: readonly string[]): void {
    this.known.set(name, new Set([...(this.known.get(name) ?? []), ...values]))
  }

  /** Changes when anything new has come. */
  get size(): number {
    return [...this.known.values()].reduce((sum, values) => sum + values.size, 0)
  }

  /** Null where it would show what must stay secret. */
  valuesOf(name: string): string[] | null {
    const given = this.known.get(name)
    // Many plain names are as good as any name.
    if (given) return given.size > 8 && [...given].every(value => /^\w[\w.-]*$/.test(value)) ? [someName] : [...given]
    if (/^(?:home|env:home|env:userprofile)$/i.test(name)) return ['~']
    if (/^pwd$/i.test(name)) return ['.']
    if (/^(?:TMPDIR|env:te?mp)$/.test(name)) return [tmpdir()]
    if (this.isPowerShell && /^(?:true|false|null)$/.test(name)) return [name === 'null' ? '' : name]
    // `${C:\a.txt}` is what that file holds.
    if (secretNames.test(name) || /:/.test(name.replace(/^env:/, ''))) return null
    return [/^(?:[\d@*?#$!]|user|logname|hostname|random|seconds|lineno|uid)$/i.test(name) ? someName : anything]
  }

  /** Whether words are cut elsewhere than at spaces. */
  get cutsOddly(): boolean {
    return [...(this.known.get('IFS') ?? [])].some(value => /\S/.test(value))
  }
}

/** Whether no program will run the value, or load what it names. Others only find it when it is exported. */
export function isPlainSetting(name: string, value: string, isExported: boolean): boolean {
  if (/^path$/i.test(name)) return value.split(':').every(folder => folder === anything || programFolder.test(folder))
  if (programVariables.test(name)) return plainPrograms.test(value)
  // "cargo clean" removes that folder.
  if (/^cargo_(?:build_)?target_dir$/i.test(name)) return madeByBuilds.test(normalize(value))
  if (foreignSources.test(name) && value.includes('://')) return false
  if (!isExported || name === 'IFS') return true
  return !(neverUnasked.has(value) || /^[^-\s]\S*\s/.test(value) || code.test(value) || namesStream(value))
}

/** `${name%.txt}` and the like. */
export function edited(value: string, { sign, pattern, replacement }: Edit): string {
  if (value.includes(anything) || replacement.includes(anything) || !/^[^[\]()\\$`\0]*$/.test(pattern)) return anything
  const any = sign.length === 2 ? '.*' : '.*?'
  const found = [...pattern]
    .map(letter => (letter === '*' ? any : letter === '?' ? '.' : escapeForPattern(letter)))
    .join('')
  if (sign.startsWith('#')) return value.replace(new RegExp(`^${found}`, 's'), '')
  // What stands before takes all that it can, so that the least is cut off; or the other way round.
  if (sign.startsWith('%'))
    return value.replace(new RegExp(`^(.*${sign === '%' ? '' : '?'})${found.replaceAll('.*?', '.*')}$`, 's'), '$1')
  return value.replace(new RegExp(found.replaceAll('.*?', '.*'), sign === '//' ? 'gs' : 's'), () => replacement)
}
