import type { ChartSpec } from '../../../../shared/slides/deck'
import type { DeckLanguages } from '../../../../shared/slides/language'
import { formatChartNumber, withUnit } from '../../charts/chart-text'

/** With its sign and unit: "+62%", "R$ 24 milhões", "3,7 mil. Kč", "390명". */
const figures = new RegExp(
  [
    '(?:[+−–-] ?)?(?:(?:R\\$|\\p{Sc})[\\s\\u00a0]?)?',
    "\\p{Nd}(?:[\\p{Nd}.,’'\\u00a0\\u202f ]*\\p{Nd})?",
    '(?:[万億亿萬만억]*[日天人次倍個个件家명배원개번회円元]',
    '|[\\s\\u00a0\\u202f]?(?:(?:M|k|bn|mn|[Mm]io|[Mm]rd|mil|mld|mln|млн|млрд|тис|tis|tys)(?!\\p{L})\\.?[\\s\\u00a0]?)?',
    '(?:[%‰×]|\\p{Sc}|(?:x|kr|zł|Kč|грн|km|kg)(?!\\p{L}))',
    '|[\\s\\u00a0\\u202f]?(?:M|k|bn|mn|[Mm]io|[Mm]rd|mil|mld|mln|млн|млрд|тис|tis|tys)(?!\\p{L})\\.?)?',
  ].join(''),
  'gu',
)

/**
 * The one that a remark on a chart is about: that of the bar that counts, else the last of those that are stressed, else the
 * only one. The remark is read on through it, from `lead` to `rest`, so that nothing is said twice: a sentence begins or
 * ends with it, and isn't torn apart by it. A number that others stand before says nothing alone: it needs its unit. "More
 * than 10%" isn't 10%.
 */
export function mainFigure(remark: string, { series, labels, highlight }: ChartSpec) {
  const said = remark.trim()
  const [, compared = '', more = ''] = twoFigures.exec(said) ?? []
  if (compared) return { text: compared, rest: more.replaceAll('**', '') }
  const found = [...said.matchAll(figures)].flatMap(({ 0: text, index }) => {
    const before = said.slice(0, index)
    const [last = '', next = ''] = [before.at(-1), said[index + text.length]]
    // "Q3", "4th", "4주차"
    const isWord = /\p{L}/u.test(last) || (/\p{Nd}$/u.test(text) && /\p{L}/u.test(next))
    const isYear = /^(?:19|20)\d\d$/.test(text)
    const isStressed = (before.split('**').length - 1) % 2 === 1
    return isWord || isYear ? [] : { text: text.trim(), index, isStressed }
  })
  const at = labels.indexOf(highlight ?? '')
  const counting = series.flatMap(({ values }) => (values[at] === undefined ? [] : digitsOf(`${values[at]}`)))
  const ofBar = found.filter(({ text }) => counting.includes(digitsOf(text)))
  const stressed = found.filter(({ isStressed }) => isStressed)
  const figure = ofBar.at(-1) ?? stressed.at(-1) ?? (found.length === 1 ? found[0] : undefined)
  // Where each sentence stresses its own, none says all.
  const isOneOfSome = !ofBar.at(-1) && /[.!?…]\**\s/.test(said.slice(stressed[0]?.index, stressed.at(-1)?.index))
  if (!figure || (stressed.length > 1 && isOneOfSome) || isLimited.test(said.slice(0, figure.index))) return undefined
  const isFirst = /^\**$/.test(said.slice(0, figure.index))
  const after = said
    .slice(figure.index + figure.text.length)
    .replaceAll('**', '')
    .trim()
  const goesOn = isFirst && /^\p{L}/u.test(after) && after.length > 8
  if (goesOn) return { text: figure.text, rest: after }
  const isClear = ofBar.includes(figure) || hasUnit(figure.text)
  const text = isClear ? figure.text : stressedFrom(figure, said)
  const around = text === undefined ? undefined : aroundFigure(said, figure.index, text)
  return text === undefined || !around ? undefined : { text, ...around }
}

/** "**3 instead of 14 days** for a repair": stressed together, they are one thing, which says all. */
const twoFigures = /^\*\*(?=[^*]{5,18}\*\*)(\p{Nd}[\p{Nd}.,]*\s\p{L}[^*\p{Nd}]*\s\p{Nd}[^*]*)\*\*\s+(\p{L}.{8,})$/su

/** Where other letters are joined to the figure, the remark stays whole. Nothing within a sentence. */
function aroundFigure(said: string, index: number, text: string): { lead?: string; rest: string } | undefined {
  const [before, after] = [said.slice(0, index), said.slice(index + text.length)].map(part => part.replaceAll('**', ''))
  const isApart = /(?:^|\s)$/.test(before ?? '') && /^(?:[.,;:!?]?\s|[.!?]?$)/.test(after ?? '')
  if (!isApart) return { rest: said.replaceAll('**', '') }
  const isAtStart = /(?:^|[.!?…:])\s*$/.test(before ?? '')
  const isAtEnd = /^(?:$|[.!?:;])/.test(after ?? '')
  if (!isAtStart && !isAtEnd) return undefined
  return { lead: before?.trim() || undefined, rest: after?.replace(/^[.,;:!?]/, '').trim() ?? '' }
}

const isLimited = new RegExp(
  [
    '(?<!\\p{L})(?:(?:more|less|fewer) than|over|under|above|below|at (?:least|most)|up to|(?:mehr|weniger) als|über|unter',
    'mindestens|höchstens|bis zu|(?:plus|moins) de|au moins|jusqu’à|(?:más|menos) de|al menos|hasta|(?:più|meno) del?|oltre',
    'almeno|fino al?|(?:mais|menos) de|até|(?:meer|minder) dan|ruim|minstens|ponad|(?:więcej|mniej) niż|över|mer än|minst',
    'mere end|mer enn|mindst|более|менее|больше|меньше|свыше)\\s*\\**$|(?:超过|超過|不到|低于|至少)\\s*\\**$',
  ].join('|'),
  'iu',
)

const hasUnit = (text: string) => /[\p{L}\p{Sc}%‰×]/u.test(text)

/** "35 visits", where these few words are stressed together. */
function stressedFrom({ index, isStressed }: { index: number; isStressed: boolean }, said: string): string | undefined {
  const [phrase = ''] = said.slice(index).split('**')
  return isStressed && hasUnit(phrase) && phrase.length <= 14 ? phrase.trim() : undefined
}

/** What stands large over a remark without any figure: the one of the bar that counts, as it stands there. */
export function figureOfBar(
  chart: ChartSpec,
  { main: lang, group }: Pick<DeckLanguages, 'main' | 'group'>,
): string | undefined {
  const { type, series, labels, highlight = '' } = chart
  const value = series[0]?.values[labels.indexOf(highlight)]
  if (type === 'line' || series.length > 1 || value === undefined) return undefined
  return withUnit(formatChartNumber(value, { ...chart, lang, group }), { ...chart, lang })
}

const digitsOf = (text: string) => text.replace(/\D/g, '')
