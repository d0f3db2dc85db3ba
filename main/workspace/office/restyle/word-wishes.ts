/*
 * Separates what a new text says from how it is to look. `takeWishes` first takes style sheet
 * rules out line by line and sorts them into rules for paragraphs and words for the page;
 * `withoutTags` then strips the tags and records which characters they covered. Both compare with
 * the old text at each step, because braces, tags or stars that the file already contains are
 * content and must survive. What looks like styling but can't be carried out raises an error
 * instead of ending up as words in the document.
 */
import { lookUp } from '../../../../shared/basics/look-up'
import { ellipsize } from '../../../../shared/basics/values'
import { decodeEntities } from '../../../../shared/office/xml'
import { translate } from '../../../../shared/texts/translate'
import { declarationsIn, type Words } from '../../style-words'
import { ToolInputError } from '../../tool-failure'
import { type Look, lengthOf, lookOf, merged, refuseLook } from './wished-look'

/** The look of a piece of the new text. */
export interface Marked {
  /**
   * Counted in characters of the cleaned text, not of the one with tags; `end` lies behind the
   * last character.
   */
  start: number
  end: number
  look: Look
  picture?: WishedPicture
}

/** It has a sign for itself in the text. */
export interface WishedPicture {
  /** As in `<img src="i1">`. */
  src: string
  /** Twentieths of a point. */
  width?: number | undefined
}

/**
 * A single character stands for a picture, so that it takes part in the counting of positions like
 * any letter.
 */
export const pictureSign = '\ufffc'

/** A line such as `h1 {color: blue}`. */
export interface WordRule {
  /**
   * In lower case and without `@`, with `*` already turned into `body`.
   */
  kinds: string[]
  look: Look
}

export interface WordWishes {
  /** What the file is to say. */
  text: string
  marked: Marked[]
  rules: WordRule[]
  page: Words
}

/** What the model reads with a Word file of the user's that it may change. */
export const wordLookHint =
  'Edits change its look, too: <b>, <i>, <u>, <mark>, <span style="font-size: 20pt; color: red"> around words, <img src="i1" width="160">; for more of it, an edit that finds "" and writes lines like `body {font: 宋体; font-size: 120%; line-height: 1.5; indent: 2em}` (also p, h1, headings, li, table), `page {margin: 2cm; landscape; numbers: bottom center}`; to send it out clean, `changes {accept}` and `comments {remove}`'

const kind = String.raw`(?:@?(?:body|p|h[1-6]|headings?|title|li|table|page)|\*)`
/**
 * The lookbehind keeps longer words and class names out: neither `step {…}` nor `.p {…}` is read
 * as a rule for `p`.
 */
const rule = new RegExp(String.raw`(?<![\w.#-])(${kind}(?:\s*,\s*${kind})*)\s*\{([^{}]*)\}[ \t]*`, 'gi')
/** Of other names, such as `.note {color: red}`. */
const strangeRule =
  /\{\s*(?:font|color|background|text-|line-|margin|padding|border|size|align)[\w-]*\s*:[^{}]*[{}]|@[a-z-]+[^{}\n]*\{/i
/** What style sheets have in the margins of pages. */
const marginBox = /@(top|bottom)-(left|center|right)\s*\{\s*content\s*:([^{};]*);?\s*\}/gi
/**
 * Braces after a known word are no proof of a rule: `table {3}` says nothing about a look and
 * stays text.
 */
const saysHow = /:|landscape|portrait|bold|italic|underline/

/** Takes out of a new text what says how it is to look. What stands in `old` is text. */
export function takeWishes(next: string, old: string): WordWishes {
  // The key is made of kinds and body, so a rule that is written twice counts once.
  const [rules, page] = [new Map<string, WordRule>(), [] as Words]
  const known = new Set(old.split('\n'))
  const take = (written: string, selector: string, body: string) => {
    // Returning the match unchanged leaves it in the text; returning an empty string takes it out.
    if (!saysHow.test(body) || old.includes(written.trim())) return written
    const words = declarationsIn(body)
    const kinds = selector.split(',').map(one => one.trim().toLowerCase().replace(/^@/, '').replace('*', 'body'))
    // As on web pages, what lies behind and around all texts is the paper.
    const isPaper = ([name]: Words[number]) => kinds.includes('body') && /^(?:background|margin)/.test(name)
    const isPage = kinds.includes('page')
    // One block may feed both sides: of `body {background: beige; font-size: 12pt}`, the
    // background goes to the page and the size becomes a rule.
    const own = words.filter(word => !isPage && !isPaper(word))
    page.push(...words.filter(word => isPage || isPaper(word)))
    if (own.length > 0) rules.set(`${kinds} ${body}`, { kinds, look: lookOf(own, written) })
    return ''
  }
  // Rules are looked for line by line further down, so a block spread over several lines has to be
  // joined first.
  const onOneLine = (block: string) => (old.includes(block) ? block : block.replace(/\s*\n\s*/g, ' '))
  const written = next
    .replace(marginBox, (box, ...parts: string[]) => (old.includes(box) ? box : edgeWords(parts)))
    .replace(/\{[^{}]*:[^{}]*\}/g, onOneLine)
    .replace(/<\/?style\b[^<>]*>/gi, keepOwn(old))
  const lines = written.split('\n').flatMap(line => {
    // A line that the file already has is passed on before any rule is looked for.
    if (known.has(line)) return line
    const rest = line.replace(rule, take)
    const [code] = strangeRule.exec(rest) ?? []
    if (code && !old.includes(code)) refuseLook(rest)
    // A line that held nothing but rules disappears, while a line that was blank from the start
    // stays as an empty paragraph.
    return rest !== line && !rest.trim() ? [] : rest
  })
  return { ...withoutTags(lines.join('\n'), old), rules: [...rules.values()], page }
}

/** `content: "Page " counter(page)` as it is written for a page here. */
function edgeWords([edge, side, content = '']: string[]): string {
  // The counters become sample digits: `"Page " counter(page) " of " counter(pages)` gives `Page 1
  // of 9`, the form in which page numbers are wished for here.
  const pieces = Array.from(content.matchAll(/"([^"]*)"|'([^']*)'|counter\((pages?)\)/g), ([, one, other, counter]) =>
    counter ? (counter === 'page' ? '1' : '9') : (one ?? other ?? ''),
  )
  const name = content.includes('counter(') ? `numbers: ${edge}` : edge === 'top' ? 'header:' : 'footer:'
  return `;${name} ${side} "${pieces.join('')}";`
}

/** Takes away what isn't in the file itself. */
const keepOwn = (old: string) => (found: string) => (old.includes(found) ? found : '')

/** What the tags of web pages say. */
const tags: Record<string, string> = {
  ...{ b: 'bold', strong: 'bold', i: 'italic', em: 'italic', u: 'underline', ins: 'underline' },
  ...{ s: 'strike', del: 'strike', strike: 'strike', mark: 'background: yellow', code: 'font: Consolas' },
  ...{ sub: 'vertical-align: sub', sup: 'vertical-align: super', big: 'size: larger', small: 'size: smaller' },
  ...{ span: '', font: '', p: '', div: '', center: 'align: center' },
  ...Object.fromEntries([1, 2, 3, 4, 5, 6].map(level => [`h${level}`, `heading: ${level}`])),
}
/**
 * These tags are refused with a message. Names that are neither here nor in `tags` are taken for
 * ordinary text in angle brackets.
 */
const strange =
  /^(?:a|table|t[rdh]|thead|tbody|[uo]l|li|hr|pre|blockquote|section|article|header|footer|figure|svg|style|script|html|head|body|title)$/
const tag = /<(\/?)([a-z][a-z0-9]*)((?:\s[^<>]*)?)>/gi
const stars = /\*\*(?=\S)([^*\n]+)(?<=\S)\*\*/g
/**
 * Adjacent blocks such as `</p><p>` stand for two paragraphs, so they need a line break between
 * them before the tags go.
 */
const nextBlock = /(<\/(?:p|div|center|h[1-6])>)[ \t]*(?=<(?:p|div|center|h[1-6])\b)/gi

function withoutTags(written: string, old: string): Pick<WordWishes, 'text' | 'marked'> {
  const next = (old.includes('**') ? written : written.replace(stars, '<strong>$1</strong>'))
    .replace(nextBlock, '$1\n')
    .replace(/<br\s*\/?>\n?/gi, found => (old.includes(found.trim()) ? found : '\n'))
  const open: { name: string; look: Look }[] = []
  const marked: Marked[] = []
  let [text, done] = ['', 0]
  const add = (end: number) => {
    // Moves the text up to `end` over and marks it with the open tags merged from outer to inner,
    // so the inner one wins. Marks thus come out in order and never overlap, as `markedPiece`
    // needs them.
    const piece = next.slice(done, end)
    const look = piece && open.length > 0 && open.map(({ look }) => look).reduce(merged)
    if (look) marked.push({ start: text.length, end: text.length + piece.length, look })
    text += piece
  }
  for (const { index, 0: found, 1: closes, 2: written = '', 3: attributes = '' } of next.matchAll(tag)) {
    const name = written.toLowerCase()
    const says = lookUp(tags, name)
    // `done` isn't moved for such a tag, so it is copied as text with the next piece.
    if ((says === undefined && !strange.test(name) && name !== 'img') || old.includes(found)) continue
    if (name === 'img') {
      // The text before the picture must be moved first, or the sign would land ahead of it.
      add(index)
      done = index + found.length
      const look = open.map(({ look }) => look).reduce(merged, { text: {}, paragraph: {} })
      marked.push({ start: text.length, end: text.length + 1, look, picture: pictureIn(attributes) })
      text += pictureSign
      continue
    }
    if (says === undefined) {
      throw new ToolInputError(
        translate(
          '{0} 放不进用户自己的 Word 文件。文字直接写，新的一行就是新的段落、列表项或表格行。可以用的标签：{1}',
          ellipsize(found, 100),
          'b i u s mark sub sup span font p center h1-h6',
        ),
      )
    }
    add(index)
    done = index + found.length
    // The attributes come after the tag's own meaning and so override it.
    if (!closes) open.push({ name, look: lookOf([...declarationsIn(says), ...wordsOf(attributes)], found) })
    else {
      // Closes the latest open tag of that name, even if others were opened after it. A closing
      // tag without a partner is dropped.
      const last = open.findLastIndex(one => one.name === name)
      if (last >= 0) open.splice(last, 1)
    }
  }
  // Brings in the rest; a tag that was never closed reaches to the end.
  add(next.length)
  return { text, marked }
}

function pictureIn(attributes: string): WishedPicture {
  const [, , src = ''] = /\bsrc\s*=\s*(["']?)(.*?)\1(?:\s|\/?$)/i.exec(attributes) ?? []
  const [, width = ''] =
    /(?<![\w-])width\s*[=:]\s*["']?\s*([\d.]+\s*(?:px|pt|cm|mm|in)?)(?!\s*%)/i.exec(attributes) ?? []
  // A bare number counts as pixels: `160` gives 160 * 15 = 2400 twips. Without a width the result
  // is `undefined`.
  return { src: decodeEntities(src), width: lengthOf(/\d$/.test(width) ? `${width}px` : width) }
}

/** Those of its style, and older attributes. */
function wordsOf(attributes: string): Words {
  return Array.from(attributes.matchAll(/([a-z-]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|(\S+))/gi)).flatMap(
    ([, name = '', ...values]): Words => {
      const value = decodeEntities(values.find(Boolean) ?? '')
      if (name === 'style') return declarationsIn(value)
      // Attributes other than these three and `style` are ignored without an error.
      return /^(?:color|face|align)$/.test(name) ? [[name, value]] : []
    },
  )
}
