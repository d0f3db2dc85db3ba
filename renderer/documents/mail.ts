/*
 * Puts a mail together from its heads, its words and its attachments, with blank lines between.
 * The plain text is preferred to the web page, and the attachments are read through the caller's
 * textOf, which may lead back here for a mail within a mail.
 */
import { readMail } from '../../shared/mail/mail'
import { translate } from '../../shared/texts/translate'
import { ClosedFile } from './closed-file'
import { paragraphsOfHtml } from './html-paragraphs'
import { innerTexts, type TextOf } from './inner-texts'
import type { TextBudget } from './text-budget'

/**
 * A saved mail as one reads it: from whom, when and about what, its words, and what is attached.
 */
export async function mailText(path: string, bytes: Uint8Array, budget: TextBudget, textOf: TextOf): Promise<string> {
  const { heads, text, html, files } = readMail(bytes)
  const head = Object.entries(heads).flatMap(([name, value]) => (value ? `${name}: ${value}` : []))
  const parts = [head.join('\n'), (text || paragraphsOfHtml(html, { links: true })).trim()]
  // The hint about paths is given for the outermost mail alone; inner ones have a slash in theirs.
  if (files[0] && !path.includes('/')) {
    parts.push(translate('附件（路径是这封邮件的路径加上文件名，比如 {0}）：', `${path}/${files[0].name}`))
  }
  parts.push(...(await innerTexts(path, files, budget, textOf)))
  // An empty file gives an empty text rather than a failure.
  if (bytes.length > 0 && !parts.some(Boolean)) throw new ClosedFile(translate('文件已损坏'))
  return parts.filter(Boolean).join('\n\n')
}
