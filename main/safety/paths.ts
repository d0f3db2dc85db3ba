import { homedir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { unescape as percentDecoded } from 'node:querystring'
import { fitsPattern } from '../../shared/basics/fits-pattern'
import { escapeForPattern } from '../../shared/basics/values'
import { dataFolderName, isInsideFolders, realPathOf } from '../shell/disk/folders'
import { isLink, namesIn } from '../shell/disk/look'
import { anything } from './script'

const onWindows = process.platform === 'win32'

/** No system opens a longer one. */
const longestPath = 4096

/** Our own data, but for the skills and their scripts. */
const ownData = new RegExp(`${dataFolderName}(?![\\\\/]+skills[\\\\/](?!\\S*\\.\\.))`, 'i')
/**
 * Another name that Windows has for what lies there: `.env::$DATA`; and a folder of another computer, in which Windows
 * would sign the user in: `file://computer/x`.
 */
const oddNames = /::\$|file:\/\/(?!\/|localhost\/)/i
/** Git's own files name commands that it runs by itself. */
const gitsFiles = /(?:^|[\\/])\.git(?:[\\/]+(?:hooks|config|info|modules)\b|[\\/]*$)/i
/** A pattern that may also stand for "..", such as ".*" or "[.].". */
const dot = '\\[(?:[!^]|[^\\]]*[.-])[^\\]]*\\]'
const upwards = new RegExp(`(?<=^|[\\\\/])(?!\\.(?:[\\\\/]|$))(?:\\.|${dot})\\**(?:[.?]|${dot})?\\**(?=[\\\\/]|$)`, 'g')
const devices = /^\/dev\/(?:null|zero|u?random|std(?:in|out|err)|tty|fd\/\d+)$/

/** Files that usually hold keys and passwords. */
const secrets = new RegExp(
  `(?:^|[\\\\/@:])(?:${[
    '\\.env(?:rc)?(?![\\w.~-]*(?:example|sample|template|dist|defaults))(?:[._~-][\\w.~-]*)?|id_(?:rsa|dsa|ecdsa|ed25519)',
    '[^\\\\/]+(?<!process|meta|example|sample|template|default)\\.env', // "process.env" stands in code
    '\\.(?:npmrc|netrc|pypirc|pgpass|htpasswd|git-credentials)|(?:credentials|secrets?)(?:\\.\\w+)?',
    '[^\\\\/]*\\.(?:pem|key|p12|pfx|keystore|jks|kdbx)',
  ].join('|')})[. ]*$`, // Windows leaves away dots and blanks at the end
  'i',
)

export function mayHoldSecrets(path: string): boolean {
  const name = path.replace(/^.*[\\/]/s, '')
  return secrets.test(path) || (/^\.|^\[|env/.test(name) && mayStandFor(name, '.env'))
}

/** The place itself, and all that lies there and fits its last part as a pattern. Bash leaves out hidden files. */
export function placesNamed(place: string): string[] {
  const [folder, pattern] = [dirname(place), basename(place)]
  const found = /[*?[]/.test(pattern) ? namesIn(folder).filter(name => mayStandFor(pattern, name)) : []
  const isMeant = (name: string) => onWindows || !name.startsWith('.') || /^[.[]/.test(pattern)
  return [place, ...found.filter(isMeant).map(name => join(folder, name))]
}

/** Whether the shell may take a pattern for this path. */
export function mayStandFor(pattern: string, path: string): boolean {
  return /[*?[]/.test(pattern) && fitsPattern(path, pattern.replace(/\[[^\]]*\]/g, '?'))
}

export const isGitsOwn = (path: string) => gitsFiles.test(path)

/** Whether all that may be a path in a word leads into the open folders. */
export function staysInside(word: string, folder: string, roots: readonly string[]): boolean {
  if (word.length > longestPath || word.includes(anything) || ownData.test(word)) return false
  if (onWindows && oddNames.test(word)) return false
  if (/^\w[\w.-]*$/.test(word) && !isLink(join(folder, word))) return true
  return pathsIn(word, roots).every(path => isInside(path, folder, roots))
}

/** The word as a whole, and what stands in it behind an option, a sign or in an address: `-T/etc/x`, `file:///etc/x`. */
function pathsIn(word: string, roots: readonly string[]): string[] {
  const isAddress = (text: string) => /^(?!file:)[a-z][\w+.-]+:\/\//i.test(text) && !text.includes('/..')
  if (isAddress(word)) return []
  // The path of an open folder is one piece, whatever signs it has.
  const whole = roots.map(root => `${escapeForPattern(root)}|`).join('')
  const pieces = word.match(
    new RegExp(`(?:${whole}[a-z][\\w+.-]+://|${onWindows ? '[a-z]:|' : ''}[^\\s=:@,;'"\`{}()<>|])+`, 'gi'),
  )
  const paths = (pieces ?? [])
    .filter(piece => !isAddress(piece))
    .flatMap(piece => {
      const ofAddress = /^file:\/\/[\w.]*(\/.*)/is.exec(piece)?.[1]
      const ofOption = /^-\w((?:~|\.\.)?[\\/].*|\.\.$)/s.exec(piece)?.[1]
      return ofAddress ? [percentDecoded(ofAddress)] : ofOption ? [piece, ofOption] : [piece]
    })
  const leadsAway = (path: string) => /^[~/\\]|(?:^|[\\/])\.\.|^[a-z]\w*:/i.test(path) || path.search(upwards) >= 0
  return [word, ...paths.filter(leadsAway)].filter(path => !/^file:/i.test(path))
}

function isInside(path: string, folder: string, roots: readonly string[]): boolean {
  if (/^~[^\\/]/.test(path)) return false // another user's
  if (onWindows) {
    if (/^\/\w{1,2}(?::|$)/.test(path)) return true // an option: "/p:Name=x"
    // "C:x" depends on what was done on that drive before, "HKLM:\x" is no file.
    if (/^[a-z]:(?![\\/])|^\w{2,}:[\\/]|(?:^|\\)(?:env\w*|function|alias|variable|cert\w*|registry|hk\w+):/i.test(path))
      return false
  } else if (devices.test(path)) return true
  const allowed = !onWindows && /^\/tmp(?:\/|$)/.test(path) ? [...roots, '/tmp'] : roots
  const plain = path.replace(/^~/, homedir()).replace(upwards, '..')
  return (
    isInsideFolders(resolve(folder, plain), allowed) &&
    (!plain.includes('..') || isInsideFolders(walked(folder, plain), allowed))
  )
}

/** Step by step, as the system goes: behind a link, ".." is the folder above where the link leads. */
function walked(folder: string, path: string): string {
  const steps = path.split(onWindows ? /[\\/]+/ : /\/+/)
  const start = resolve(folder, /^[\\/]/.test(path) ? '/' : '.')
  return steps.reduce((at, step) => (step === '..' ? dirname(realPathOf(at)) : join(at, step)), start)
}
