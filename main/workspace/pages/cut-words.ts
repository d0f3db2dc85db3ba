import type { HiddenPage } from '../../../desktop'
import { ellipsize } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { textIn } from '../disk/document-text'
import type { FileToolContext } from '../file-tool'
import { pageBegunBy } from '../files/page-marks'
import { onOneLine } from '../on-one-line'
import { a4 } from './folder-page'
import { sheetOf } from './word-file'

const mostTold = 5
/** Browsers print no smaller. */
const leastScale = 0.1

/**
 * Lines that a print lacks because they run out of their box or off the right side of the paper. A browser leaves letters
 * out that nobody would see, so that another print has more of them, with room for all and no box that hides anything.
 * The page stays like that. Ends a sentence.
 */
export async function cutWords(drawn: HiddenPage, print: Uint8Array, context: FileToolContext): Promise<string> {
  const { width, height } = sheetOf(print)
  drawn.resize({ width: Math.round(width), height: Math.round(height) })
  const script = `for (const box of document.querySelectorAll('*')) box.style?.setProperty('overflow', 'visible', 'important')
    document.body.innerText.trim() && document.documentElement.scrollWidth / innerWidth`
  const times = Number(await drawn.run(script, { isolated: true }))
  if (!times) return '' // it has no words
  const whole = await drawn.print({ paper: a4, scale: Math.max(leastScale, 1 / Math.max(1, times)) })
  if (undated(whole) === undated(print)) return ''
  const [all = [], printed = []] = await Promise.all([whole, print].map(bytes => linesIn(bytes, context)))
  const seen = withoutBlanks(printed.join(''))
  const cut = all.filter(line => !seen.includes(withoutBlanks(line)))
  if (cut.length === 0) return ''
  const lines = cut.slice(0, mostTold).map(line => `“${ellipsize(onOneLine(line), 80)}”`)
  return translate('。有 {0} 行超出了所在的框或页面，印出来是残缺的：{1}', cut.length, lines.join(translate('、')))
}

async function linesIn(pdf: Uint8Array, context: FileToolContext): Promise<string[]> {
  const text = await textIn({ bytes: pdf, ext: 'pdf' }, context).catch(() => '') // it may have none
  return text.split('\n').filter(line => !pageBegunBy(line))
}

const undated = (pdf: Uint8Array) =>
  Buffer.from(pdf)
    .toString('latin1')
    .replace(/\(D:\d+[^()]*\)/g, '')

/** Lines may break elsewhere. */
const withoutBlanks = (text: string) => text.replace(/\s+/g, '')
