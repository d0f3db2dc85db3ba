import { delimiter, join, resolve } from 'node:path'
import { isFile } from '../shell/disk/look'

/** Ends of programs' names, in the order in which PowerShell looks for them. */
const endings = ['ps1', 'com', 'exe', 'bat', 'cmd']

/** Whether a program is a batch file. Of what such a one gets, cmd.exe runs what stands behind an "&". */
export function isBatchFile(name: string, folders: readonly string[]): boolean {
  if (/\.\w+$/.test(name)) return /\.(?:bat|cmd)$/i.test(name)
  const places = /[\\/]/.test(name)
    ? folders.map(folder => resolve(folder, name))
    : (process.env.PATH ?? '').split(delimiter).map(folder => join(folder, name))
  const found = places.flatMap(place => endings.filter(ending => isFile(`${place}.${ending}`)))
  return /^(?:bat|cmd)$/.test(found[0] ?? '')
}

/**
 * Windows PowerShell puts the words for a program into one text, without marking the quotes in them. The program cuts
 * that apart anew: 'a "b --output=x' comes to two words.
 */
export function asProgramsRead(words: readonly string[]): string[] {
  const line = words.map(word => (hasOpenBlank(word) ? `"${word.replace(/\\+$/, '$&$&')}"` : word)).join(' ')
  const read: string[] = []
  let [word, quoted] = ['', false]
  for (const [, slashes = '', sign = ''] of line.matchAll(/(\\*)(["\s]|[^"\s\\]+|$)/g)) {
    if (sign === '"') {
      word += slashes.slice(slashes.length / 2) // half of them, and one more marks the quote
      if (slashes.length % 2 === 1) word = `${word.slice(0, -1)}"`
      else quoted = !quoted
    } else if (quoted || /\S/.test(sign)) word += slashes + sign
    else {
      read.push(word + slashes)
      word = ''
    }
  }
  return [...read, word].filter(text => text !== '')
}

/** Outside of its own quotes. */
const hasOpenBlank = (word: string) => /\s/.test(word.replace(/\\"/g, '').replace(/"[^"]*(?:"|$)/g, ''))
