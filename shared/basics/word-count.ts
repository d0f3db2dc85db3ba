import { type FileKind, fileKind } from '../formats/file-kinds'
import { textOfHtml } from '../formats/html-text'
import { translate } from '../texts/translate'

const wide = '[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\u3001-\\u303f\\uff01-\\uff60]'
/** Signs that Chinese and Latin texts share. They count on their own only in the first. */
const shared = '[“”‘’…—·]'
const sharedSigns = new RegExp(`(?<=${wide}${shared}*)${shared}|${shared}(?=${shared}*${wide})`, 'gu')
const words = new RegExp(`${wide}|(?:(?!${wide})\\S)+`, 'gu')

/** As word processors count: each Chinese character and sign, and what stands between blanks. */
function wordCount(text: string): number {
  return text.replace(sharedSigns, '、').match(words)?.length ?? 0
}

/** Above what stands beside a document's own text: what each page repeats, and what others have written. */
export const edgesBegin = () => translate('--- 页眉和页脚 ---')
export const commentsBegin = () => translate('--- 批注 ---')

const letters = new Set<FileKind | undefined>(['text', 'pdf', 'docx', 'doc', 'odt', 'rtf'])
const longestText = 5_000_000
const inLine = /<\/?(?:a|b|i|u|s|em|strong|span|sub|sup|small|mark|font|code)\b[^<>]*>|<title\b[^<>]*>[^<]*/gi

/** The words of a text document, read or as the HTML that it is made of. Models can't count them. None for other files. */
export function wordsIn(name: string, text: string): number | undefined {
  if (!letters.has(fileKind(name)) || text.length > longestText) return undefined
  if (/^\s*<[a-z!]/i.test(text)) return wordCount(textOfHtml(text.replace(inLine, '')))
  // Not what is ours: a list's numbers, and notes where a picture stands, a page begins, or how a document was read.
  const ends = [edgesBegin(), commentsBegin()].map(begin => text.indexOf(`\n${begin}\n`)).filter(at => at >= 0)
  const own = text.slice(0, Math.min(text.length, ...ends))
  return wordCount(own.replaceAll(translate('[图片]'), '').replace(/^\[\S+\] |^(?:--- .+ ---|\[.+\])$/gm, ''))
}

/** So many a model can count by itself. */
const fewWords = 30

const asksForWords = /字数|(?:多少|几)个?字|\d ?个?字|\b(?:how many|\d+)[ -]words?\b|\bwords? (?:count|limit|long)\b/i

/** What a model has to know when the user asks whether a text of this chat is long enough, or makes it shorter. */
export function wordsInChat(message: string, lastAnswer: string): string {
  if (!asksForWords.test(message)) return ''
  const text = message.split('\n').filter(line => line.length > 200 || !asksForWords.test(line))
  const counts = [
    ['your last answer', wordCount(lastAnswer)],
    ['the text below', wordCount(text.join('\n'))],
  ] as const
  return counts.flatMap(([name, words]) => (words > fewWords ? `${name} has ${words} words` : [])).join(', ')
}

/** Goes on after the length or the name of a file. */
export const wordsTold = (words = 0) => (words > fewWords ? translate('，字数 {0}', words) : '')
