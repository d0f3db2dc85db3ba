import type { Mail, MailFile } from './mail'

interface Part {
  headers: Map<string, string>
  body: Uint8Array
}

const deepest = 10
/** A hostile mail has millions. */
const mostParts = 1000
const longestHead = 1_000_000

/** A mail as it goes through the net (.eml). */
export function internetMail(bytes: Uint8Array): Mail {
  const mail = partOf(bytes)
  const head = (name: string) => withWords(mail.headers.get(name.toLowerCase()) ?? '')
  const leaves = leavesOf(mail).map(part => ({ part, name: nameOf(part), type: typeOf(part) }))
  const texts = leaves.filter(({ name, type }) => !name && /^text(?:\/|$)|^$/.test(type))
  const plain = texts.filter(({ type }) => type !== 'text/html')
  const textIn = (parts: typeof leaves) =>
    parts.map(({ part }) => decoded(contentOf(part), parameterOf(part, 'content-type', 'charset'))).join('\n\n')
  const files = leaves.flatMap(({ part, name }): MailFile[] => (name ? [{ name, bytes: () => contentOf(part) }] : []))
  const heads = { From: head('From'), To: head('To'), Cc: head('Cc'), Date: head('Date'), Subject: head('Subject') }
  const text = textIn(plain).trim() // many a shop sends its words as a page, and an empty text beside it
  return { heads, text, html: text ? '' : textIn(texts.filter(({ type }) => type === 'text/html')), files }
}

const [lineFeed, carriageReturn, blank, hyphen, equals] = [10, 13, 32, 45, 61]

/** Header lines that begin with a blank go on with the one before. An empty line ends them. */
function partOf(bytes: Uint8Array): Part {
  let end = bytes.indexOf(lineFeed)
  while (end >= 0 && ![lineFeed, carriageReturn].includes(bytes[end + 1] ?? lineFeed)) {
    end = bytes.indexOf(lineFeed, end + 1)
  }
  const head = asCharacters(bytes.subarray(0, Math.min(longestHead, end < 0 ? bytes.length : end)))
  const lines = head.replace(/\r?\n[ \t]+/g, ' ').split(/\r?\n/)
  const headers = lines.flatMap((line): [string, string][] => {
    const colon = line.indexOf(':')
    return colon > 0 ? [[line.slice(0, colon).toLowerCase(), line.slice(colon + 1).trim()]] : []
  })
  const body = end < 0 ? bytes.length : bytes.indexOf(lineFeed, end + 1) + 1 || bytes.length
  return { headers: new Map(headers.reverse()), body: bytes.subarray(body) }
}

function leavesOf(part: Part, depth = 0): Part[] {
  const boundary = parameterOf(part, 'content-type', 'boundary')
  if (!typeOf(part).startsWith('multipart/') || !boundary || depth > deepest) return [part]
  const inner = between(part.body, asBytes(`--${boundary}`)).map(partOf)
  return inner.flatMap(one => leavesOf(one, depth + 1)).slice(0, mostParts)
}

/** What stands between the lines that begin with the mark. The last of them has hyphens after it. */
function between(body: Uint8Array, mark: Uint8Array): Uint8Array[] {
  const pieces: Uint8Array[] = []
  let start = -1
  for (let line = 0; pieces.length < mostParts; ) {
    // Another mark may begin like this one.
    const after = body[line + mark.length] ?? lineFeed
    const isEnd = after === hyphen && body[line + mark.length + 1] === hyphen
    const isMark = isEnd || after <= blank
    if (isMark && body[line] === hyphen && mark.every((byte, i) => body[line + i] === byte)) {
      const end = line - (body[line - 2] === carriageReturn ? 2 : 1)
      if (start >= 0) pieces.push(body.subarray(start, Math.max(start, end)))
      if (isEnd) return pieces
      start = body.indexOf(lineFeed, line) + 1 || body.length
    }
    const next = body.indexOf(lineFeed, line)
    if (next < 0) break
    line = next + 1
  }
  if (start >= 0) pieces.push(body.subarray(start)) // a mail that was cut off
  return pieces
}

const typeOf = ({ headers }: Part) => /^[^;\s]*/.exec(headers.get('content-type') ?? '')?.[0].toLowerCase() ?? ''

/**
 * A name with foreign letters may come twice, as filename="…" and as filename*=utf-8''…, and a long one in pieces, as
 * filename*0="…"; filename*1="…".
 */
function parameterOf({ headers }: Part, header: string, name: string): string | undefined {
  const pattern = new RegExp(`;\\s*${name}(\\*\\d+)?(\\*?)=(?:"((?:[^"\\\\]|\\\\.)*)"|([^;\\s]*))`, 'gi')
  const found = Array.from((headers.get(header) ?? '').matchAll(pattern), ([, piece, star, quoted, plain = '']) => ({
    ...{ piece, star },
    value: quoted?.replace(/\\(["\\])/g, '$1') ?? plain,
  }))
  const pieces = found.filter(({ piece }) => piece)
  if (pieces.length > 0) return pieces.map(({ value }) => value).join('')
  return (found.find(({ star }) => star) ?? found[0])?.value
}

/** Empty for what belongs to the mail's own words. */
function nameOf(part: Part): string {
  const name = parameterOf(part, 'content-disposition', 'filename') ?? parameterOf(part, 'content-type', 'name')
  if (!name) return namelessOf(typeOf(part))
  const [, charset, encoded] = /^([\w-]+)'[^']*'(.*)$/.exec(name) ?? [] // utf-8''Rechnung%20M%C3%A4rz.pdf
  return encoded ? decoded(fromHex(asBytes(encoded), percent), charset) : withWords(name)
}

function namelessOf(type: string): string {
  if (type === 'message/rfc822') return 'mail.eml'
  if (type === 'text/calendar') return 'invitation.ics'
  return /^(?:image\/\w+|application\/pdf)$/.test(type) ? type.replace('/', '.') : ''
}

function contentOf({ headers, body }: Part): Uint8Array {
  const way = headers.get('content-transfer-encoding')?.toLowerCase()
  return way === 'base64' ? fromBase64(body) : way === 'quoted-printable' ? fromHex(body, equals) : body
}

/** "=?utf-8?B?5pel?=": words that aren't English. Between two of them the blank doesn't count. */
function withWords(header: string): string {
  const joined = header.replace(/(\?=)\s+(?==\?)/g, '$1')
  const text = joined.replace(/=\?([\w-]+)\?([bq])\?([^?]*)\?=/gi, (_, charset, way, word) =>
    decoded(/b/i.test(way) ? fromBase64(asBytes(word)) : fromHex(asBytes(word.replaceAll('_', ' ')), equals), charset),
  )
  return /[\x80-\xff]/.test(header) ? decoded(asBytes(header)) : text
}

const percent = 37

/** "K=C3=A4se" and "K%C3%A4se". A line that ends with the sign goes on with the next one. */
function fromHex(text: Uint8Array, sign: number): Uint8Array {
  const bytes = new Uint8Array(text.length)
  let length = 0
  for (let i = 0; i < text.length; i++) {
    const after = text[i] === sign && String.fromCharCode(text[i + 1] ?? 0, text[i + 2] ?? 0)
    if (after && /^\r?\n/.test(after)) {
      i += after.indexOf('\n') + 1
    } else if (after && /^[\da-f]{2}$/i.test(after)) {
      bytes[length++] = Number.parseInt(after, 16)
      i += 2
    } else bytes[length++] = text[i] ?? 0
  }
  return bytes.subarray(0, length)
}

const sixBits = new Int8Array(256).fill(-1)
for (const [i, sign] of [...'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'].entries()) {
  sixBits[sign.charCodeAt(0)] = i
}

/** The page's own way wants a text, which takes many times as long for a mail with photos. */
function fromBase64(text: Uint8Array): Uint8Array {
  const bytes = new Uint8Array(Math.ceil(text.length * 0.75))
  let [length, waiting, count] = [0, 0, 0]
  for (let i = 0; i < text.length; i++) {
    const value = sixBits[text[i] ?? 0] ?? -1
    if (value < 0) continue
    waiting = ((waiting << 6) | value) & 0xffff
    count += 6
    if (count < 8) continue
    count -= 8
    bytes[length++] = waiting >> count
  }
  return bytes.subarray(0, length)
}

/** A character for each byte. "latin1" would be Windows' own, which changes some of them. */
function asCharacters(bytes: Uint8Array): string {
  const pieces = Array.from({ length: Math.ceil(bytes.length / 8192) }, (_, i) =>
    String.fromCharCode(...bytes.subarray(i * 8192, (i + 1) * 8192)),
  )
  return pieces.join('')
}

const asBytes = (characters: string) => Uint8Array.from(characters, one => one.charCodeAt(0))

function decoded(bytes: Uint8Array, charset = 'utf-8'): string {
  try {
    return new TextDecoder(charset).decode(bytes)
  } catch {
    return new TextDecoder().decode(bytes) // a charset that nobody knows
  }
}
