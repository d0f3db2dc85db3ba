import { tmpdir } from 'node:os'
import { basename, join, resolve } from 'node:path'
import { isFile, isFolder } from '../shell/disk/look'
import { type Argument, hasOption, plainWords, valuesOf } from './arguments'
import type { Standing } from './line'
import type { Program } from './programs'
import { anything, isScattered, someName, somePath } from './script'

/** What a program writes, as far as it can be known. What files hold can't. */
export function outputOf(
  { prints, parts, lists, texts = 0 }: Program,
  args: readonly Argument[],
  { input, folders }: Standing,
): string {
  const words = plainWords(args)
  if (hasOption(args, parts)) return anything
  if (hasOption(args, lists)) {
    const leavesOutGit = valuesOf(args, '--exclude-dir').some(name => /git|^\./.test(name))
    const seesAll = hasOption(args, '-r -R --recursive') && !leavesOutGit
    return filesBelow(words.slice(texts), join(somePath, onlyOne(valuesOf(args, '--include'))), folders, seesAll)
  }
  if (texts === 99 && words.some(leadsUp)) return anything
  switch (prints) {
    case 'paths':
      return somePath
    case 'names':
      return words.some(isScattered) || hasOption(args, '-R --recursive -Recurse') ? somePath : someName
    case 'temporary':
      return words.length > 0 ? anything : join(tmpdir(), someName)
    case 'name': {
      const [path = '', end = ''] = words
      const isPlain = args.every(({ option }) => option === '') && !path.includes(anything)
      return isPlain ? basename(path, end) : anything
    }
    case 'value':
      // A blank or "+" may make an option of what stands behind it: `find . $(date +-delete)`.
      return words.some(word => /[\\/]|\.\.|(?:^\+?|\s)-\w/.test(word)) ? anything : someName
    case 'input': {
      const files = words.slice(texts)
      return files.every(file => file === '/dev/null') ? (files.length > 0 ? '' : input) : anything
    }
    case 'nothing':
      return ''
    default:
      return anything
  }
}

/** The files that `find` comes to with these tests. */
export function filesFound(tests: readonly Argument[], folders: readonly string[]): string {
  const isTurned = tests.some(({ option, value }) => option === '-not' || value === '!')
  const name = isTurned ? someName : onlyOne(valuesOf(tests, '-name'))
  const pattern = valuesOf(tests, '-maxdepth').includes('1') ? name : join(somePath, name)
  return filesBelow(plainWords(tests), pattern, folders, !hasOption(tests, '-name -iname -path -regex'))
}

const onlyOne = (names: readonly string[]) => (names.length === 1 ? names.join() : someName)

/** As patterns. `seesAll`: Git's own are among them. */
function filesBelow(words: readonly string[], pattern: string, folders: readonly string[], seesAll: boolean): string {
  const isThere = (place: string, isOne: typeof isFile) => folders.some(folder => isOne(resolve(folder, place)))
  const found = (words.length > 0 ? words : ['.']).flatMap(place => {
    if (isThere(place, isFile)) return place
    const hasGit = seesAll && isThere(join(place, '.git'), isFolder)
    return [join(place, pattern), ...(hasGit ? [join(place, '.git', somePath)] : [])]
  })
  return found.some(path => /\s/.test(path)) ? somePath : found.join('\n') // at blanks, they would be cut
}

/** Of a file, these lead to another one: `Select-Object -ExpandProperty Parent`. */
const leadsUp = (word: string) => /\.\.|\0|^(?:parent|directory|root|target|ps\w+|location)$/i.test(word)
