import { hasOption, plainWords, readArguments, valuesOf } from './arguments'
import { curlData, staysHere } from './curl'
import { type Call, namesLoss } from './programs'
import { anything, someName } from './script'

const sending = new Set('scp sftp ftp nc ncat netcat mail mailx sendmail'.split(' '))

const tells = (word: string) => /^[\w:-]+$/.test(word) && namesLoss(word)

const isNever = () => false
const isAlways = () => true

/**
 * Whether a command is seen to delete, publish or send. Much else asks when it is typed; in a script, only this does. What
 * only comes out when the script runs counts as some name.
 */
export function isSeenToLose(name: string, given: readonly string[], calls: readonly Call[] | null): boolean {
  if (sending.has(name)) return true
  // `git push`, `sudo rm a`: of the programs that are known, these are none.
  if (!calls) return plainWords(readArguments(given)).slice(0, 2).some(tells)
  const { program = {}, words = [] } = calls.at(-1) ?? {}
  const { asks, only, tasks, discards, runs, takes = '', text = '' } = program
  if (runs && runs !== 'found') return false // what it runs is looked at by itself
  const plain = words.map(word => word.replaceAll(anything, 'x').replaceAll(someName, 'x'))
  const args = readArguments(plain, `${takes} ${text}`)
  if (name === 'curl') {
    const isChange = /^(?:post|put|patch|delete)$/i.test(valuesOf(args, '-X --request').join())
    return !staysHere(args) && (isChange || hasOption(args, curlData()))
  }
  if (args.some(arg => hasOption([arg], asks) && /^--?(?:delete|remove|push|post|body)/.test(arg.option))) return true
  if (tasks) return plainWords(args).some(tells)
  const isPlain = !only || only(args, isNever, isAlways)
  return (discards !== undefined || name === 'rsync') && (hasOption(args, asks) || !isPlain)
}
