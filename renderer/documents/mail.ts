import { sizeText } from '../../shared/format'
import { readMail } from '../../shared/mail/mail'
import { translate } from '../../shared/texts/translate'
import type { TextBudget } from './text-budget'

/** In mails within mails. */
const deepest = 5
/** In characters. A longer file can still be read by its own path. */
const longestAttached = 5_000_000

/**
 * A saved mail as one reads it: from whom, when and about what, its words, and what is attached. `textOf` fails for files
 * that hold no text.
 */
export async function mailText(
  path: string,
  bytes: Uint8Array,
  budget: TextBudget,
  textOf: (path: string, bytes: Uint8Array) => Promise<string>,
): Promise<string> {
  const { heads, text, html, files } = readMail(bytes)
  const head = Object.entries(heads).flatMap(([name, value]) => (value ? `${name}: ${value}` : []))
  const parts = [head.join('\n'), (text || withoutTags(html)).trim()]
  const outer = path.split('/')
  if (files[0] && outer.length === 1) {
    parts.push(translate('附件（路径是这封邮件的路径加上文件名，比如 {0}）：', `${path}/${files[0].name}`))
  }
  let left = longestAttached
  for (const { name, bytes } of files) {
    const content = bytes()
    const isRead = !budget.isSpent && outer.length <= deepest
    const text = isRead ? await textOf(`${path}/${name}`, content).catch(() => '') : ''
    const words = text.length <= left ? text : ''
    left -= words.length
    parts.push(`--- ${[...outer.slice(1), name].join('/')} (${sizeText(content.length)}) ---\n${words}`.trim())
  }
  return parts.filter(Boolean).join('\n\n')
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
