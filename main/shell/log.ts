import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'

let file: string | null = null
/** In bytes, as far as this run has written to it. */
let size = 0
const secrets = { settings: [] as string[], account: [] as string[] }

/** Writes to `main.log` in this folder from now on. Without a folder to write to, entries go nowhere. */
export function openMainLog(dir: string): void {
  try {
    mkdirSync(dir, { recursive: true, mode: 0o700 })
    file = join(dir, 'main.log')
    size = statSync(file, { throwIfNoEntry: false })?.size ?? 0
    if (size <= largest) return
    renameSync(file, join(dir, 'main.old.log'))
    size = 0
  } catch {
    file = null
  }
}

const largest = 512 * 1024
/** An error that comes back without end must not fill the disk. */
const largestInOneRun = 16 * 1024 * 1024

/**
 * Adds one entry, beginning with its area: `log('update: installing', version)`. Never throws. Entries outlive the chats
 * that they come from, and are sent along with questions: no words, names or commands of a chat go in.
 */
export function log(...parts: unknown[]): void {
  const entry = `${new Date().toISOString()} ${withoutSecrets(parts.map(textOf).join(' '))}`
  if (process.env.ZIVEL_DEBUG) console.log(entry) // unlike a plain write, it may fail: the terminal may have closed
  if (!file) return
  try {
    appendFileSync(file, `${entry}\n`, { mode: 0o600 })
    size += entry.length
    if (size > largestInOneRun) openMainLog(dirname(file))
  } catch {
    // The disk may be full. There is no better place to say so.
  }
}

/** The user's keys, in place of those given before from there. A service may repeat one in an error text. */
export function keepOutOfLog(keys: string[], from: keyof typeof secrets = 'settings'): void {
  const bare = keys.map(key => key.replace(/^(?:Bearer|Basic|Token) +/i, '')) // a header's key is repeated without that
  secrets[from] = bare.filter(key => key.length >= 8)
}

/** Also for what a service says when it refuses: that is shown, stored with the conversation and read by models. */
export function withoutKeys(text: string): string {
  return Object.values(secrets)
    .flat()
    .reduce((cut, secret) => cut.replaceAll(secret, '…'), text)
}

function withoutSecrets(text: string): string {
  return withoutKeys(text).replace(/(\b[a-z][a-z\d+.-]{0,30}:\/\/)[^\s/?#@]*@/gi, '$1')
}

function textOf(value: unknown): string {
  if (typeof value === 'string') return value
  if (value instanceof Error) return `${value.message}\n${value.stack}`
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    return String(value)
  }
}
