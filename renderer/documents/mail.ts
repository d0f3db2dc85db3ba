import { translate } from '../../shared/texts/translate'

interface Part {
  headers: Map<string, string>
  /** As it stands in the file, a character for each byte. */
  body: string
}

const deepest = 10

/** A saved mail as one reads it: from whom, when and about what, its words, and the names of its attachments. */
export function mailText(bytes: Uint8Array): string {
  const mail = partOf(asCharacters(bytes))
  const heads = ['from', 'to', 'cc', 'date', 'subject'].flatMap(name => {
    const value = mail.headers.get(name)
    return value ? `${name[0]?.toUpperCase()}${name.slice(1)}: ${withWords(value)}` : []
  })
  const leaves = leavesOf(mail)
  const texts = leaves.filter(part => !nameOf(part) && /^text\/|^$/.test(typeOf(part)))
  const plain = texts.filter(part => typeOf(part) !== 'text/html')
  const words = plain.length > 0 ? plain.map(textOf) : texts.map(part => withoutTags(textOf(part)))
  const files = leaves.flatMap(part => nameOf(part) || [])
  const attached = files.length > 0 ? `${translate('附件')}: ${files.join(', ')}` : ''
  return [heads.join('\n'), words.join('\n\n').trim(), attached].filter(Boolean).join('\n\n')
}

/** "latin1" would be Windows' own, which changes some of them. */
function asCharacters(bytes: Uint8Array): string {
  const pieces = Array.from({ length: Math.ceil(bytes.length / 32_768) }, (_, i) =>
    bytes.subarray(i * 32_768, (i + 1) * 32_768),
  )
  return pieces.map(piece => String.fromCharCode(...piece)).join('')
}

/** Header lines that begin with a blank go on with the one before. */
function partOf(text: string): Part {
  const [, head = '', body = ''] = /^([\s\S]*?)\r?\n\r?\n([\s\S]*)$/.exec(text) ?? [text, text]
  const lines = head.replace(/\r?\n[ \t]+/g, ' ').split(/\r?\n/)
  const headers = lines.flatMap((line): [string, string][] => {
    const colon = line.indexOf(':')
    return colon > 0 ? [[line.slice(0, colon).toLowerCase(), line.slice(colon + 1).trim()]] : []
  })
  return { headers: new Map(headers.reverse()), body }
}

function leavesOf(part: Part, depth = 0): Part[] {
  const boundary = parameterOf(part, 'content-type', 'boundary')
  if (!typeOf(part).startsWith('multipart/') || !boundary || depth > deepest) return [part]
  const pieces = part.body.split(`--${boundary}`).slice(1)
  const inner = pieces.filter(piece => !piece.startsWith('--')).map(piece => partOf(piece.replace(/^\r?\n/, '')))
  return inner.flatMap(one => leavesOf(one, depth + 1))
}

const typeOf = ({ headers }: Part) => /^[^;\s]*/.exec(headers.get('content-type') ?? '')?.[0].toLowerCase() ?? ''

function parameterOf({ headers }: Part, header: string, name: string): string | undefined {
  const [, quoted, plain] =
    new RegExp(`;\\s*${name}\\*?=(?:"([^"]*)"|([^;\\s]*))`, 'i').exec(headers.get(header) ?? '') ?? []
  return quoted ?? plain
}

function nameOf(part: Part): string {
  const name = parameterOf(part, 'content-disposition', 'filename') ?? parameterOf(part, 'content-type', 'name') ?? ''
  const [, charset, encoded] = /^([\w-]+)'[^']*'(.*)$/.exec(name) ?? [] // utf-8''Rechnung%20M%C3%A4rz.pdf
  return encoded ? decoded(encoded.replace(/%([\da-f]{2})/gi, byteOf), charset) : withWords(name)
}

function textOf(part: Part): string {
  const way = part.headers.get('content-transfer-encoding')?.toLowerCase() ?? ''
  const charset = parameterOf(part, 'content-type', 'charset')
  return decoded(
    way === 'base64' ? fromBase64(part.body) : way === 'quoted-printable' ? fromQuoted(part.body) : part.body,
    charset,
  )
}

/** "=?utf-8?B?5pel?=": words that aren't English. Between two of them the blank doesn't count. */
function withWords(header: string): string {
  const joined = header.replace(/(\?=)\s+(?==\?)/g, '$1')
  const text = joined.replace(/=\?([\w-]+)\?([bq])\?([^?]*)\?=/gi, (_, charset, way, word) =>
    decoded(/b/i.test(way) ? fromBase64(word) : fromQuoted(word.replaceAll('_', ' ')), charset),
  )
  return /[\x80-\xff]/.test(header) ? decoded(header) : text
}

const byteOf = (_: string, hex: string) => String.fromCharCode(Number.parseInt(hex, 16))
const fromQuoted = (text: string) => text.replace(/=\r?\n/g, '').replace(/=([\da-f]{2})/gi, byteOf)

function fromBase64(text: string): string {
  try {
    return atob(text.replace(/[^a-z\d+/]/gi, ''))
  } catch {
    return text
  }
}

/** The bytes stand as characters. */
function decoded(bytes: string, charset = 'utf-8'): string {
  const array = Uint8Array.from(bytes, sign => sign.charCodeAt(0))
  try {
    return new TextDecoder(charset).decode(array)
  } catch {
    return new TextDecoder().decode(array) // a charset that nobody knows
  }
}

function withoutTags(html: string): string {
  const document = new DOMParser().parseFromString(
    html.replace(/<(?:br|\/p|\/div|\/tr|\/h\d|\/li)\b[^<>]*>/gi, '$&\n'),
    'text/html',
  )
  for (const one of document.querySelectorAll('script, style, head')) one.remove()
  return (document.body.textContent ?? '')
    .replace(/[ \t\u00a0]+/g, ' ')
    .replace(/\n\s*\n\s*/g, '\n\n')
    .trim()
}
