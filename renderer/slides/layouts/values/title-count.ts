/** How chapters are numbered. */
type TitleCounting = 'plain' | 'padded' | 'wide' | 'chinese' | 'roman' | 'letters'

/** `before` and `after`: what stands around the number, such as "Part " and ". ". */
interface TitleCount {
  counting: TitleCounting
  before: string
  after: string
}

const upTo = 30
const numerals = [...'一二三四五六七八九十']
const chineseOf = (number: number) => {
  const [tens, ones] = [Math.floor(number / 10), number % 10]
  return (tens > 1 ? numerals[tens - 1] : '') + (tens > 0 ? '十' : '') + (ones > 0 ? numerals[ones - 1] : '')
}
const romanOf = (number: number) =>
  'X'.repeat(Math.floor(number / 10)) +
  (['', 'I', 'II', 'III', 'IV', 'V', 'VI', 'VII', 'VIII', 'IX'][number % 10] ?? '')

const forms: Record<TitleCounting, (number: number) => string> = {
  plain: String,
  padded: number => String(number).padStart(2, '0'),
  wide: number => String(number).replace(/\d/g, digit => String.fromCharCode(0xff10 + Number(digit))),
  chinese: chineseOf,
  roman: romanOf,
  letters: number => (number <= 26 ? String.fromCharCode(64 + number) : String(number)),
}

const chapter =
  'chapter|part|section|kapitel|teil|abschnitt|chapitre|partie|cap[ií]tulo|parte|capitolo|hoofdstuk|deel|rozdział|kapitola|bölüm|глава|раздел'
/** "3. ", "03 | ", "B) ", "Kapitel 2: ", "第二章 ". After digits, a blank will do. */
const numbered = new RegExp(
  String.raw`^(第\s?|(?:${chapter})\s+)?(\d{1,2}|[０-９]{1,2}|[A-Z]|[IVX]{1,5}|[一二三四五六七八九十]{1,3})(\s?(?:[章部节節]|部分)?\s?(?:[.．、)）:：|·•–—-]|\s)\s?)(?=[^\s\d])`,
  'iu',
)

export interface NumberedTitle extends TitleCount {
  number: number
}

/** In each way in which its number can be meant: "I" is a letter, too. */
export function numbersIn(title: string): NumberedTitle[] {
  const [whole, before = '', written = '', after = ''] = numbered.exec(title.trim()) ?? []
  const hasSign = !!before || /\S/.test(after)
  if (!whole) return []
  return (Object.keys(forms) as TitleCounting[]).flatMap(counting => {
    const number = Array.from({ length: upTo }, (_, i) => forms[counting](i + 1)).indexOf(written) + 1
    const isClear = hasSign || /^[\d０-９]/.test(written)
    return number > 0 && isClear ? { counting, before, after, number } : []
  })
}

/** The same of a number that stands alone, as over a title or beside it. */
export const numbersAlone = (text: string): NumberedTitle[] =>
  numbersIn(`${text}: x`).map(one => ({ ...one, after: one.after.replace(/:\s$/, '') }))

export const numberFor = (number: number, { counting, before, after }: TitleCount) =>
  before + forms[counting](number) + after
