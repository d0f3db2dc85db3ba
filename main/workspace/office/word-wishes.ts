/*
 * Turns text written with web-like tags and style rules into plain text plus Word properties.
 * takeWishes goes line by line, cutting out rules for kinds of paragraph and words for the page,
 * then hands the remainder to withoutTags, which drops the tags and records the stretches they
 * covered. Both send declarations through lookOf, which finds a step for each word and merges the
 * results, the later one winning. Lines and tags that already stood in the old text are kept as
 * text, and a declaration without a step or a usable value raises a ToolInputError.
 */
import { lookUp } from '../../../shared/look-up'
import type { Attributes } from '../../../shared/office/write-xml'
import { decodeEntities } from '../../../shared/office/xml'
import { translate } from '../../../shared/texts/translate'
import { ellipsize } from '../../../shared/values'
import { colorOf, declarationsIn, type Words, yes } from '../style-words'
import { ToolInputError } from '../tool-failure'
import { fontsOf, isChineseFace } from './word-looks'
import type { Properties } from './word-properties'

/** How words and paragraphs are to look. All else about them stays. */
export interface Look {
  /**
   * Character properties under Word's element names without the prefix, such as color or rFonts; a
   * step may also put null there.
   */
  text: Properties
  paragraph: Properties
  /** Half-points: so many times the size that a text has, and so many more. */
  size?: { times: number; plus: number }
  /** The level of a title. */
  heading?: number
}

/** The look of a piece of the new text. */
export interface Marked {
  /**
   * Offsets into WordWishes.text, counted after rules and tags are gone, with the end exclusive. A
   * bold tag around the c of "a c" gives 2 to 3.
   */
  start: number
  end: number
  look: Look
}

/** A line such as `h1 {color: blue}`. */
export interface WordRule {
  /**
   * Selectors without a leading @, and with * already turned into body.
   */
  kinds: string[]
  look: Look
}

export interface WordWishes {
  /** What the file is to say. */
  text: string
  /**
   * In the order of the text and without overlaps; words outside every tag have no entry.
   */
  marked: Marked[]
  rules: WordRule[]
  page: Words
}

/** What the model reads with a Word file of the user's that it may change. */
export const wordLookHint =
  'Edits change its look, too: <b>, <i>, <u>, <mark>, <span style="font-size: 20pt; color: red"> around words; for more of it, an edit that finds "" and writes lines like `body {font: 宋体; font-size: 120%; line-height: 1.5; indent: 2em}` (also p, h1, headings, li, table), `page {margin: 2cm; landscape; numbers: bottom center}`'

const possible =
  'font, font-size: 12pt (120%, 小四), color, background, bold, italic, underline, strike, line-height: 1.5, indent: 2em, align, space-before, space-after, margin-left, page-break-before for body, p (no titles), h1 to h6, headings, title, li, table; page {margin: 2cm; size: A4; landscape; columns: 2; numbers: bottom center "Page 1 of 9"; header: …; footer: …}'

/**
 * The return type never lets it stand behind ?? in lookOf, where a failed step ends the whole
 * call.
 */
export function refuseLook(written: string): never {
  throw new ToolInputError(translate('看不懂 {0}。可以用：{1}', ellipsize(written.trim(), 200), possible))
}

const kind = String.raw`(?:@?(?:body|p|h[1-6]|headings?|title|li|table|page)|\*)`
/**
 * The lookbehind keeps the tail of a longer name from matching, so "my-p {…}" isn't taken for a
 * rule about p. Several rules on one line are each found.
 */
const rule = new RegExp(String.raw`(?<![\w.#-])(${kind}(?:\s*,\s*${kind})*)\s*\{([^{}]*)\}[ \t]*`, 'g')
/** Of other names, such as `.note {color: red}`. */
const strangeRule = /\{\s*(?:font|color|background|text-|line-|margin|padding|border|size|align)[\w-]*\s*:[^{}]*\}/
/**
 * Braces without a colon or one of these words are ordinary text: "table {1}" stays as it is,
 * while "page {landscape}" is a rule.
 */
const saysHow = /:|landscape|portrait|bold|italic|underline/

/** Takes out of a new text what says how it is to look. What stands in `old` is text. */
export function takeWishes(next: string, old: string): WordWishes {
  const [rules, page] = [new Map<string, WordRule>(), [] as Words]
  // Whole lines are compared, so a rule quoted in an untouched line of the document stays there,
  // but editing that line makes its rule count.
  const known = new Set(old.split('\n'))
  // Returning the match unchanged leaves it in the text; returning nothing cuts it out.
  const take = (written: string, selector: string, body: string) => {
    if (!saysHow.test(body)) return written
    const words = declarationsIn(body)
    const kinds = selector.split(',').map(one => one.trim().replace(/^@/, '').replace('*', 'body'))
    // As on web pages, what lies behind all texts is the paper.
    const isPaper = ([name]: Words[number]) => kinds.includes('body') && /^background/.test(name)
    const isPage = kinds.includes('page')
    // One rule can be split: "body {background: white; color: red}" gives its background to the
    // page and its color to a rule. With page among the selectors, all its words go to the page.
    const own = words.filter(word => !isPage && !isPaper(word))
    page.push(...words.filter(word => isPage || isPaper(word)))
    // Keyed by selectors and body, so the same rule written twice counts once.
    if (own.length > 0) rules.set(`${kinds} ${body}`, { kinds, look: lookOf(own, written) })
    return ''
  }
  // A line that held nothing but rules disappears, else it would leave an empty paragraph. Lines
  // that were empty from the start stay.
  const lines = next.split('\n').flatMap(line => {
    const rest = known.has(line) ? line : line.replace(rule, take)
    if (!known.has(line) && strangeRule.test(rest)) refuseLook(rest)
    return rest !== line && !rest.trim() ? [] : rest
  })
  // Tags are taken out last, because the offsets of marked must count in a text that no longer has
  // its rules.
  return { ...withoutTags(lines.join('\n'), old), rules: [...rules.values()], page }
}

/** What the tags of web pages say. */
const tags: Record<string, string> = {
  ...{ b: 'bold', strong: 'bold', i: 'italic', em: 'italic', u: 'underline', ins: 'underline' },
  ...{ s: 'strike', del: 'strike', strike: 'strike', mark: 'background: yellow', code: 'font: Consolas' },
  ...{ sub: 'vertical-align: sub', sup: 'vertical-align: super', big: 'size: larger', small: 'size: smaller' },
  ...{ span: '', font: '', p: '', div: '', center: 'align: center' },
  ...Object.fromEntries([1, 2, 3, 4, 5, 6].map(level => [`h${level}`, `heading: ${level}`])),
}
/**
 * Tags that are refused with a message. A name found neither here nor in tags is no markup for
 * this code and stays in the text.
 */
const strange =
  /^(?:a|img|table|t[rdh]|thead|tbody|[uo]l|li|hr|pre|blockquote|section|article|header|footer|figure|svg|style|script|html|head|body|title)$/
/**
 * Global, as matchAll requires. Calling test or exec on it would carry lastIndex from one call to
 * the next.
 */
const tag = /<(\/?)([a-z][a-z0-9]*)((?:\s[^<>]*)?)>/gi
/**
 * The stars must touch the words, so "2 ** 3 ** 4" isn't read as bold.
 */
const stars = /\*\*(?=\S)([^*\n]+)(?<=\S)\*\*/g
/**
 * Blocks closed and opened on one line would run together: paragraphs a and b would read "ab". A
 * line break goes between them.
 */
const nextBlock = /(<\/(?:p|div|center|h[1-6])>)[ \t]*(?=<(?:p|div|center|h[1-6])\b)/gi

/**
 * Walks through the tags while keeping a list of the open ones. Text between two tags is copied
 * with the merged look of all that are open at that point.
 */
function withoutTags(written: string, old: string): Pick<WordWishes, 'text' | 'marked'> {
  // If the old text has double stars anywhere, they are taken as its own characters and left
  // alone.
  const next = (old.includes('**') ? written : written.replace(stars, '<strong>$1</strong>'))
    .replace(nextBlock, '$1\n')
    .replace(/<br\s*\/?>\n?/gi, found => (old.includes(found.trim()) ? found : '\n'))
  const open: { name: string; look: Look }[] = []
  const marked: Marked[] = []
  let [text, done] = ['', 0]
  // Copies next from done up to end. Positions are measured in text, not in next, since tags
  // already dropped make the two differ. Looks merge from the outermost tag inwards, so the inner
  // one wins.
  const add = (end: number) => {
    const piece = next.slice(done, end)
    const look = piece && open.length > 0 && open.map(({ look }) => look).reduce(merged)
    if (look) marked.push({ start: text.length, end: text.length + piece.length, look })
    text += piece
  }
  for (const { index, 0: found, 1: closes, 2: written = '', 3: attributes = '' } of next.matchAll(tag)) {
    const name = written.toLowerCase()
    const says = lookUp(tags, name)
    if ((says === undefined && !strange.test(name)) || old.includes(found)) continue
    if (says === undefined) {
      throw new ToolInputError(
        translate(
          '{0} 放不进用户自己的 Word 文件。文字直接写，新的一行就是新的段落、列表项或表格行。可以用的标签：{1}',
          ellipsize(found, 100),
          'b i u s mark sub sup span font p center h1-h6',
        ),
      )
    }
    // Must come before open changes: the words before a tag belong to the tags open until then.
    add(index)
    done = index + found.length
    if (!closes) open.push({ name, look: lookOf([...declarationsIn(says), ...wordsOf(attributes)], found) })
    else {
      // The innermost open tag of that name is closed, even when others were opened after it, so
      // crossed tags work. A closing tag without an opening one just vanishes.
      const last = open.findLastIndex(one => one.name === name)
      if (last >= 0) open.splice(last, 1)
    }
  }
  // The words after the last tag; one that was never closed reaches to the end of the text.
  add(next.length)
  return { text, marked }
}

/** Those of its style, and older attributes. */
function wordsOf(attributes: string): Words {
  return Array.from(attributes.matchAll(/([a-z-]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|(\S+))/gi)).flatMap(
    ([, name = '', ...values]): Words => {
      // Of the three ways to write a value (double quotes, single quotes, none) only one group is
      // filled. Entities are decoded before the declarations are read.
      const value = decodeEntities(values.find(Boolean) ?? '')
      if (name === 'style') return declarationsIn(value)
      return /^(?:color|face|align)$/.test(name) ? [[name, value]] : []
    },
  )
}

/**
 * Properties of text and paragraph are joined by name, but a size is replaced and not multiplied:
 * 120% inside 150% gives 120%.
 */
const merged = (one: Look, other: Look): Look => ({
  ...one,
  ...other,
  text: { ...one.text, ...other.text },
  paragraph: { ...one.paragraph, ...other.paragraph },
})

/**
 * An alias is resolved first, then its step is called. One word that isn't understood refuses
 * everything in written, so no look is applied by halves.
 */
function lookOf(words: Words, written: string): Look {
  const looks = words.map(([name, value]) => {
    const look = lookUp(steps, lookUp(alike, name) ?? name)?.(value.replace(/\s*!important$/, ''))
    return look ?? refuseLook(written)
  })
  return looks.map(look => ({ text: {}, paragraph: {}, ...look })).reduce(merged, { text: {}, paragraph: {} })
}

/**
 * Twentieths of a point in each unit: an inch is 72 points, so 1440, and a pixel is a 96th of
 * that, 15.
 */
const twipsIn: Record<string, number> = {
  ...{ pt: 20, px: 15, cm: 567, mm: 56.7, in: 1440, inch: 1440, '"': 1440 },
  ...{ 磅: 20, 厘米: 567, 毫米: 56.7, 英寸: 1440 },
}

/** In twentieths of a point. */
export function lengthOf(value: string): number | undefined {
  const [, number, unit = ''] = /^(-?[\d.]+)\s*(\S*)$/.exec(value.trim()) ?? []
  // Only zero may go without a unit. "2cm" gives 1134; "12" or an unknown unit becomes NaN and
  // thus undefined.
  const length = Math.round(Number(number) * (Number(number) === 0 ? 0 : (lookUp(twipsIn, unit) ?? Number.NaN)))
  return Number.isNaN(length) ? undefined : length
}

/** Chinese sizes, in points. */
const named: Record<string, number> = {
  ...{ 初号: 42, 小初: 36, 一号: 26, 小一: 24, 二号: 22, 小二: 18, 三号: 16, 小三: 15 },
  ...{ 四号: 14, 小四: 12, 五号: 10.5, 小五: 9, 六号: 7.5, 小六: 6.5 },
}
const relative: Record<string, number> = { larger: 1.2, bigger: 1.2, smaller: 0.85 }

/**
 * Relative sizes fill times, fixed ones fill plus: "120%" is 1.2 and 0, "12pt" is 0 and 24
 * half-points, "+2pt" is 1 and 4.
 */
function sizeOf(value: string): Look['size'] | undefined {
  const size = value.trim().replace(/^(小.)号$/, '$1')
  const [, times, unit] = /^([\d.]+)(%|r?em)$/.exec(size) ?? []
  if (times) return { times: Number(times) / (unit === '%' ? 100 : 1), plus: 0 }
  const factor = lookUp(relative, size)
  if (factor) return { times: factor, plus: 0 }
  const points =
    lookUp(named, size) ?? (lengthOf(/^\+?[\d.]+$/.test(size) ? `${size}pt` : size.replace('+', '')) ?? 0) / 20
  // Zero points stands for a value that couldn't be read as well as for a size of zero; neither is
  // accepted.
  return points === 0 ? undefined : { times: /^[+-]/.test(size) ? 1 : 0, plus: Math.round(points * 2) }
}

const text = (properties: Properties) => ({ text: properties })
/**
 * Passes undefined on, which lookOf takes as a value not understood.
 */
const paragraph = (name: string, attributes: Attributes | undefined) =>
  attributes && { paragraph: { [name]: attributes } }
const flag = (value: string, ...names: string[]) =>
  text(Object.fromEntries(names.map(name => [name, { 'w:val': yes(value) ? 1 : 0 }])))
const length = (value: string, name: string, attribute: string) => {
  const found = lengthOf(value)
  return paragraph(name, found === undefined ? undefined : { [`w:${attribute}`]: found })
}

const highlights: Record<string, string> = {
  ...{ FFFF00: 'yellow', '00FF00': 'green', '00FFFF': 'cyan', FF00FF: 'magenta', FF0000: 'red', '0000FF': 'blue' },
  '': 'none',
}
const sides: Record<string, string> = { start: 'left', end: 'right', middle: 'center', centre: 'center' }

/** What each word changes; `undefined` for a value that isn't understood. */
const steps: Record<string, (value: string) => Partial<Look> | undefined> = {
  // Shorthand as in style sheets: "bold 14pt/1.5 宋体" is split into the size 14pt, the line height
  // 1.5, the face 宋体 and bold. Size and style words are removed first, so that what remains can be
  // read as faces.
  font: value => {
    const sizes = value.match(
      /(?<!\S)(?:[\d.]+(?:pt|px|em|%)|[初一二三四五六]号|小[初一二三四五六]号?)(?:\/\S+)?(?!\S)/,
    )
    const [size = '', line] = sizes?.[0].split('/') ?? []
    const words = value
      .replace(sizes?.[0] ?? '', '')
      .replace(/\b(?:normal|bold|italic)\b/g, '')
      .trim()
    const looks = [
      size ? { size: sizeOf(size) } : {},
      line ? steps['line-height']?.(line) : {},
      words ? text({ rFonts: faces(words) }) : {},
      ...(value.match(/\b(?:bold|italic)\b/g) ?? []).map(name => steps[name]?.('')),
    ]
    return looks.map(look => ({ text: {}, paragraph: {}, ...look })).reduce(merged)
  },
  size: value => {
    const size = sizeOf(value)
    return size && { size }
  },
  color: value => {
    const color = colorOf(value)
    return color === undefined ? undefined : text({ color: { 'w:val': color || 'auto' } })
  },
  background: value => {
    const color = colorOf(value)
    if (color === undefined) return undefined
    // Word's highlighter has only a few fixed colors; others become shading. Both properties are
    // set each time, so that in merged a later background replaces an earlier one of either sort.
    const highlight = lookUp(highlights, color)
    return text({
      highlight: highlight ? { 'w:val': highlight } : null,
      shd: highlight ? null : { 'w:val': 'clear', 'w:color': 'auto', 'w:fill': color },
    })
  },
  bold: value => flag(value, 'b', 'bCs'),
  italic: value => flag(value, 'i', 'iCs'),
  strike: value => flag(value, 'strike'),
  underline: value => text({ u: { 'w:val': yes(value) ? 'single' : 'none' } }),
  'text-decoration': value => {
    const isStruck = value.includes('through')
    const line = steps.underline?.(value.includes('underline') ? '' : 'none')
    return isStruck ? flag('', 'strike') : value === 'none' ? text({ ...line?.text, strike: { 'w:val': 0 } }) : line
  },
  'text-transform': value => flag(value === 'uppercase' ? '' : 'none', 'caps'),
  'vertical-align': value =>
    text({ vertAlign: { 'w:val': value === 'sub' ? 'subscript' : value === 'super' ? 'superscript' : 'baseline' } }),
  'line-height': value => {
    const times = Number.parseFloat({ single: '1', normal: '1', double: '2' }[value] ?? value)
    // A bare number, a percentage or 倍 is a multiple, and so is a unit lengthOf doesn't know, such
    // as em. "20pt" is fixed at 400 twentieths of a point.
    const fixed =
      /\d(?:%|倍)?$/.test(value) || Number.isNaN(lengthOf(value) ?? Number.NaN) ? undefined : lengthOf(value)
    // Word counts multiples in 240ths of a line: "1.5" and "150%" both give 360. Zero, negative or
    // unreadable values are refused below.
    const line = fixed ?? Math.round(times * 240 * (value.endsWith('%') ? 0.01 : 1))
    const rule = fixed === undefined ? 'auto' : 'exact'
    return paragraph('spacing', line > 0 ? { 'w:line': line, 'w:lineRule': rule } : undefined)
  },
  indent: value => {
    const [, letters] = /^([\d.]+)\s*(?:em|字符?|ch|characters?)$/.exec(value) ?? []
    // "2em" gives 200 hundredths of a character, and 420 twips at 10.5 points a letter. With a
    // length such as "1cm" the count is 0 and the twips are 567.
    const first = letters ? Number(letters) * 210 : lengthOf(value)
    // A hanging indent would count more than one of the first line in Word, so its attributes are
    // named here as undefined.
    const none = { 'w:hanging': undefined, 'w:hangingChars': undefined }
    return paragraph(
      'ind',
      first === undefined
        ? undefined
        : { ...none, 'w:firstLineChars': letters ? Number(letters) * 100 : 0, 'w:firstLine': first },
    )
  },
  align: value => {
    // Anything outside the four sides ends as undefined and is refused; Word's name for justify is
    // both.
    const side = /^(?:left|center|right|justify)$/.exec(lookUp(sides, value) ?? value)?.[0]
    return paragraph('jc', side === undefined ? undefined : { 'w:val': side === 'justify' ? 'both' : side })
  },
  'space-before': value => length(value, 'spacing', 'before'),
  'space-after': value => length(value, 'spacing', 'after'),
  'margin-left': value => length(value, 'ind', 'left'),
  'page-break-before': value => paragraph('pageBreakBefore', { 'w:val': yes(value) ? 1 : 0 }),
  heading: value => ({ heading: Number(value) }),
}
/**
 * Other names for the steps, looked up before them; the values on the right must be keys of steps.
 */
const alike: Record<string, string> = {
  ...{ 'font-family': 'font', face: 'font', 'font-size': 'size', 'font-weight': 'bold', 'font-style': 'italic' },
  ...{ 'background-color': 'background', highlight: 'background', 'font-color': 'color', 'text-align': 'align' },
  ...{ 'line-spacing': 'line-height', 'text-indent': 'indent', 'margin-top': 'space-before' },
  ...{ 'margin-bottom': 'space-after', 'break-before': 'page-break-before', strikethrough: 'strike' },
}

/** Those of a theme would count more than the named ones. */
function faces(list: string): Attributes {
  // The East Asian face is set only if the list names one that isChineseFace accepts, so a purely
  // Latin list doesn't touch the font of Chinese characters.
  const { latin, ea } = fontsOf(list)
  const own = { 'w:ascii': latin, 'w:hAnsi': latin, 'w:cs': latin }
  const themed = { 'w:asciiTheme': undefined, 'w:hAnsiTheme': undefined, 'w:cstheme': undefined }
  const isChinese = list.split(',').some(name => isChineseFace(name.trim().replace(/^["']|["']$/g, '')))
  return { ...own, ...themed, ...(isChinese && { 'w:eastAsia': ea, 'w:eastAsiaTheme': undefined }) }
}
