import { charsetOf } from '../../shared/formats/older-encoding'

/** Groups that hold no text of the document: fonts, colours, styles, pictures, notes of programs. */
const hidden =
  /^\\(?:\*|(?:fonttbl|colortbl|stylesheet|info|pict|object|header\w*|footer\w*|listtable|listoverridetable|generator|themedata|datastore|fldinst)\b)/
const breaks: Record<string, string> = {
  par: '\n',
  line: '\n',
  sect: '\n',
  page: '\n',
  row: '\n',
  tab: '\t',
  cell: '\t',
}
const signs: Record<string, string> = {
  ...{ emdash: '—', endash: '–', lquote: '‘', rquote: '’', ldblquote: '“', rdblquote: '”', bullet: '•' },
}
const token = /\\([a-z]+)(-?\d+)? ?|\\'([\da-f]{2})|\\([^a-z'])|([{}])|[\r\n]+|[^\\{}\r\n]+/gi

/** The words of an RTF file, as word processors save letters for others. */
export function rtfText(bytes: Uint8Array): string {
  const rtf = new TextDecoder('latin1').decode(bytes)
  const codePage = new TextDecoder(charsetOf(/\\ansicpg(\d+)/.exec(rtf)?.[1]))
  let text = ''
  let waiting: number[] = [] // bytes of a character that takes several
  /** Of each open group: whether it is hidden, and how many signs stand in for one of Unicode. */
  const groups = [{ isHidden: false, standIns: 1 }]
  let skipped = 0
  const flush = () => {
    if (waiting.length > 0) text += codePage.decode(Uint8Array.from(waiting))
    waiting = []
  }
  for (const match of rtf.matchAll(token)) {
    const [piece, word, number, hex, escaped, brace] = match
    const group = groups.at(-1) ?? { isHidden: false, standIns: 1 }
    if (brace === '{') {
      const isHidden = group.isHidden || hidden.test(rtf.slice(match.index + 1, match.index + 30))
      groups.push({ ...group, isHidden })
    } else if (brace) groups.pop()
    if (brace || group.isHidden) continue
    if (hex) {
      if (skipped > 0) skipped--
      else waiting.push(Number.parseInt(hex, 16))
      continue
    }
    flush()
    if (word === 'u') {
      text += String.fromCharCode((Number(number) + 65_536) % 65_536)
      skipped = group.standIns
    } else if (word === 'uc') group.standIns = Number(number)
    else if (word === 'deleted')
      group.isHidden = number !== '0' // and waits for somebody to agree
    else if (word) text += breaks[word] ?? signs[word] ?? ''
    else if (escaped) text += escaped === '~' ? ' ' : escaped === '_' ? '-' : /[\\{}]/.test(escaped) ? escaped : ''
    else if (!/^[\r\n]/.test(piece)) {
      text += piece.slice(skipped)
      skipped = 0
    }
  }
  flush()
  return text.trim()
}
