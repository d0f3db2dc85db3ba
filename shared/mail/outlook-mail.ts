import { charsetOf, decodeOlder } from '../formats/older-encoding'
import { damaged, openCompoundFile, viewOf } from '../office/compound-file'
import type { Mail, MailFile } from './mail'

/** A mail as Outlook saves it (.msg): each property is a file, which is named by the property's number and kind. */
export function outlookMail(bytes: Uint8Array): Mail {
  const mail = new OutlookFile(bytes).mailIn('')
  if (!mail) throw damaged()
  return mail
}

const none = new Uint8Array()

class OutlookFile {
  private readonly read: (path: string) => Uint8Array | undefined
  /** How many attachments may still be looked for: a hostile mail holds itself. */
  private left = 500
  /** Of the texts that aren't in Unicode; 0 where nothing tells it. */
  private codePage = 0

  constructor(bytes: Uint8Array) {
    this.read = openCompoundFile(bytes)
  }

  /** Null for a folder that holds no mail. */
  mailIn(folder: string): Mail | null {
    const facts = this.read(`${folder}__properties_version1.0`)
    if (!facts || facts.length < 24) return null
    const number = (property: number) => numberIn(facts, folder ? 24 : 32, property)
    this.codePage = number(0x3ffd0003) || number(0x3fde0003) || this.codePage
    const text = (property: string) => this.text(folder, property)
    const [name, address] = [text('0c1a'), text('5d01') || text('0c1f')]
    const from = /^[^/].*@/.test(address) && address !== name ? `${name} <${address}>`.trim() : name
    const sent = number(0x00390040)
    const heads = {
      From: from,
      To: text('0e04'),
      Cc: text('0e03'),
      Date: sent ? new Date(sent / 10_000 - 11_644_473_600_000).toUTCString() : '', // since 1601
      Subject: text('0037'),
    }
    const plain = text('1000')
    const page = text('1013') || decodeOlder(this.read(`${folder}__substg1.0_10130102`) ?? none)
    const files: MailFile[] = []
    for (let i = 0; i < viewOf(facts).getUint32(12, true) && this.left-- > 0; i++) {
      files.push(...this.filesIn(`${folder}__attach_version1.0_#${i.toString(16).padStart(8, '0')}/`))
    }
    return { heads, text: plain, html: plain ? '' : page, files }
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

  private text(folder: string, property: string): string {
    const path = `${folder}__substg1.0_${property}`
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

/** Numbers and times stand in a list, each with the number of its property and some flags before it. */
function numberIn(facts: Uint8Array, start: number, property: number): number {
  const view = viewOf(facts)
  for (let at = start; at + 16 <= facts.length; at += 16) {
    if (view.getUint32(at, true) !== property) continue
    return property % 0x10000 === 3 ? view.getUint32(at + 8, true) : Number(view.getBigUint64(at + 8, true))
  }
  return 0
}

function asInternetMail({ heads, text, html }: Mail): Uint8Array {
  const lines = Object.entries(heads).map(([name, value]) => `${name}: ${value.replace(/\s+/g, ' ')}`)
  const type = `Content-Type: text/${text ? 'plain' : 'html'}; charset=utf-8`
  return new TextEncoder().encode([...lines, type, '', text || html].join('\r\n'))
}
