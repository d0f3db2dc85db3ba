export type MarkPair = [opening: string, closing: string]

/** By languages; all others write “so”. */
const usualMarks: [languages: string, pair: string][] = [
  ['de cs sk sl hr is et lt bg ka sr', '„“'],
  ['pl ro hu', '„”'],
  ['fr', '«\u00a0\u00a0»'],
  ['es ca it pt el ru uk be nb ar hy sq', '«»'],
  ['sv fi', '””'],
  ['ja zh-TW', '「」'],
]

/** The single ones of those who write these. */
const singleMarks: Record<string, string> = { '„“': '‚‘', '„”': '‚’', '””': '’’' }

export function quotationMarks(lang: string): MarkPair {
  const isFor = (one: string) => one === lang || one === lang.split('-')[0]
  const usual = usualMarks.find(([all]) => all.split(' ').some(isFor))
  return halves(usual?.[1] ?? '“”')
}

const halves = (pair: string): MarkPair => [pair.slice(0, pair.length / 2), pair.slice(pair.length / 2)]

/**
 * What stands in place of straight apostrophes and quotation marks, by where these are in the text. Code, addresses, names
 * of files, feet and inches keep theirs.
 */
export function curledMarks(text: string, [opening, closing]: MarkPair): Map<number, string> {
  const curled = new Map<number, string>()
  if (!/['"]/.test(text) || code.test(text)) return curled
  const [open, close] = halves(singleMarks[opening + closing] ?? '‘’')
  // What ends the quotation that has begun, and the one in single marks.
  let end = ''
  let singleEnd = ''
  for (const { index, 0: sign } of text.matchAll(/['"„“”«»]/g)) {
    const [before, after] = [text.slice(0, index).replace(/\*+$/, ''), text.slice(index + 1).replace(/^\*+/, '')]
    if (isInAddress(before, after)) continue
    const put = (mark: string) => curled.set(index, mark)
    if (sign !== "'") {
      if (end) {
        if (sign === '"') put(end)
        end = ''
      } else if (sign !== '"') {
        end = sign === opening.trim() ? closing : (ends[sign] ?? '')
      } else if (!isInches(before) && !isWithinWord(before, after) && /["“”»]/.test(after)) {
        put(opening)
        end = closing
      }
    } else if (/(?:^|[\s([/"“„«–—-])$/.test(before)) {
      // "'24" has no other half.
      const isOpening = /^[^\s'](?:[^']|(?<=\p{L})'\p{L})*'(?!\p{L})/u.test(after)
      if (isOpening) singleEnd = close
      if (/^\S/.test(after)) put(isOpening ? open : '’')
    } else if (singleEnd && !/^[\p{L}\p{Nd}]/u.test(after)) {
      put(singleEnd)
      singleEnd = ''
    } else if (/[\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}]$/u.test(before) || isAfterNumber(before, after))
      put('’')
  }
  return curled
}

const ends: Record<string, string> = { '„': '“', '“': '”', '«': '»' }

const code = /\w\(["']|=\s?["']|[{}]|["'];|<\/?\w+[^<]*>/

function isInAddress(before: string, after: string): boolean {
  const [start = '', end = ''] = [/\S*$/.exec(before)?.[0], /^\S*/.exec(after)?.[0]]
  return /\w$/.test(start) && /^\w/.test(end) && /:\/\/|www\.|@|\\|\w\.[a-z]{2,4}\W*$/i.test(`${start}'${end}`)
}

const isInches = (before: string) => /\p{Nd}$/u.test(before)

/** As in Hebrew. Chinese has no spaces around quotations. */
const isWithinWord = (before: string, after: string) =>
  /[^\P{L}\p{Script=Han}]$/u.test(before) && /^[^\P{L}\p{Script=Han}]/u.test(after)

/** As in "1'250" and "1980's". */
const isAfterNumber = (before: string, after: string) => /\d$/.test(before) && /^(?:s\b|\d{3}(?!\d))/.test(after)
