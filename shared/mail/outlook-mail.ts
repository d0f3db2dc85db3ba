import { viewOf } from '../basics/bytes'
import { charsetOf, decodeOlder } from '../formats/older-encoding'
import { damaged, openCompoundFile } from '../office/compound-file'
import { escapeXml } from '../office/write-xml'
import type { Mail, MailFile } from './mail'
import { addressIn, itemLines } from './outlook-items'

/** A mail as Outlook saves it (.msg): each property is a file, which is named by the property's number and kind. */
export function outlookMail(bytes: Uint8Array): Mail {
  const mail = new OutlookFile(bytes).mailIn('')
  if (!mail) throw damaged()
  return mail
}

const none = new Uint8Array()
const hex = (number: number, digits = 4) => number.toString(16).padStart(digits, '0')
/** The sets to which the properties of appointments, tasks and contacts belong. */
const itemSets = [0x62002, 0x62003, 0x62004]
/** Outlook's date for "none" is in 4501. */
const noTime = Date.UTC(4500, 0)

class OutlookFile {
  private readonly read: (path: string) => Uint8Array | undefined
  /** How many attachments may still be looked for: a hostile mail tells of any number. */
  private left = 500
  /** How long the names and addresses of all its people may still be. */
  private lettersLeft = 1_000_000
  /** Of the texts that aren't in Unicode; 0 where nothing tells it. */
  private codePage = 0
  /** Each file numbers the properties of appointments, tasks and contacts anew. */
  private readonly ownNumbers = new Map<string, string>()

  constructor(bytes: Uint8Array) {
    this.read = openCompoundFile(bytes)
    const names = (id: string) => viewOf(this.read(`__nameid_version1.0/__substg1.0_${id}0102`) ?? none)
    const [sets, list] = [names('0002'), names('0003')]
    for (let at = 0; at + 8 <= list.byteLength; at += 8) {
      const kind = list.getUint16(at + 4, true) // odd for a property that has a word as its name
      const set = 16 * ((kind >> 1) - 3)
      if (kind % 2 || set < 0 || set + 16 > sets.byteLength || !itemSets.includes(sets.getUint32(set, true))) continue
      this.ownNumbers.set(hex(list.getUint32(at, true)), hex(0x8000 + list.getUint16(at + 6, true)))
    }
  }

  /** Null for a folder that holds no mail. */
  mailIn(folder: string): Mail | null {
    const facts = this.read(`${folder}__properties_version1.0`)
    if (!facts || facts.length < 24) return null
    const number = (property: string) => numberIn(facts, folder ? 24 : 32, this.numberOf(property))
    const time = (property: string) => {
      const since1601 = number(property) / 10_000
      const time = since1601 - 11_644_473_600_000
      return since1601 && time < noTime ? time : 0
    }
    this.codePage = number('3ffd') || number('3fde') || this.codePage
    const text = (property: string) => this.text(folder, property)
    const sent = time('0039')
    const [, to, cc] = this.peopleIn(folder, viewOf(facts).getUint32(8, true))
    const heads = {
      From: person(text('0c1a'), text('5d01'), text('0c1f')),
      To: to || text('0e04'),
      Cc: cc || text('0e03'),
      Date: sent ? new Date(sent).toUTCString() : '',
      Subject: text('0037'),
    }
    const item = itemLines(text('001a'), { text, number, time })
    const plain = text('1000')
    const page = text('1013') || decodeOlder(this.read(`${folder}__substg1.0_10130102`) ?? none)
    const files: MailFile[] = []
    for (let i = 0; i < viewOf(facts).getUint32(12, true) && this.left-- > 0; i++) {
      files.push(...this.filesIn(`${folder}__attach_version1.0_#${hex(i, 8)}/`))
    }
    if (plain || !page) return { heads, text: [item, plain].filter(Boolean).join('\n\n'), html: '', files }
    return { heads, text: '', html: (item && `<pre>${escapeXml(item)}\n\n</pre>`) + page, files }
  }

  /** At 1 those it was sent to, at 2 those who got a copy. Nothing where there are too many. */
  private peopleIn(folder: string, count: number): string[] {
    const lists: string[][] = [[], [], []]
    for (let i = 0; i < count; i++) {
      const one = `${folder}__recip_version1.0_#${hex(i, 8)}/`
      const kind = numberIn(this.read(`${one}__properties_version1.0`) ?? none, 8, '0c15') % 16
      const [name = '', ...addresses] = ['3001', '39fe', '3003'].map(property => this.text(one, property))
      this.lettersLeft -= 100 + name.length + addresses.join('').length
      if (this.lettersLeft < 0) return []
      lists[kind]?.push(person(name, ...addresses))
    }
    return lists.map(list => list.filter(Boolean).join('; '))
  }

  /** Of a mail within the mail also what is attached to that. */
  private filesIn(folder: string): MailFile[] {
    const data = `${folder}__substg1.0_3701`
    const forwarded = this.mailIn(`${data}000d/`)
    if (forwarded) {
      const name = `${forwarded.heads.Subject || 'mail'}.eml`
      return [{ name, bytes: () => asInternetMail(forwarded) }, ...forwarded.files]
    }
    const [name] = ['3707', '3704', '3001'].map(property => this.text(folder, property)).filter(Boolean)
    return name ? [{ name, bytes: () => this.read(`${data}0102`) ?? none }] : []
  }

  private numberOf(property: string): string {
    return property < '8' ? property : (this.ownNumbers.get(property) ?? '')
  }

  private text(folder: string, property: string): string {
    const path = `${folder}__substg1.0_${this.numberOf(property)}`
    const wide = this.read(`${path}001f`)
    const narrow = this.read(`${path}001e`) ?? none
    const text = wide
      ? new TextDecoder('utf-16le').decode(wide)
      : this.codePage > 0
        ? new TextDecoder(charsetOf(this.codePage)).decode(narrow)
        : decodeOlder(narrow)
    return text.replace(/\0+$/, '')
  }
}

const person = (name: string, ...addresses: string[]) => {
  const address = addressIn(...addresses)
  return address && address !== name ? `${name} <${address}>`.trim() : name
}

/** Numbers and times stand in a list, each after its kind, the number of its property and some flags. */
function numberIn(facts: Uint8Array, start: number, property: string): number {
  const view = viewOf(facts)
  const wanted = Number.parseInt(property, 16)
  for (let at = start; at + 16 <= facts.length; at += 16) {
    if (view.getUint16(at + 2, true) !== wanted) continue
    const kind = view.getUint16(at, true)
    if (kind === 0x40) return Number(view.getBigUint64(at + 8, true))
    return kind === 0x0b ? view.getUint8(at + 8) : view.getUint32(at + 8, true)
  }
  return 0
}

function asInternetMail({ heads, text, html }: Mail): Uint8Array {
  const lines = Object.entries(heads).map(([name, value]) => `${name}: ${value.replace(/\s+/g, ' ')}`)
  const type = `Content-Type: text/${text ? 'plain' : 'html'}; charset=utf-8`
  return new TextEncoder().encode([...lines, type, '', text || html].join('\r\n'))
}
