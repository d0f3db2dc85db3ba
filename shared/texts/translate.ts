/**
 * What the user reads, in the current language. Texts are written in Chinese where they are used, and that Chinese
 * text is the key to the English one. Main process and pages each set their language once, before they show anything.
 */

export type Language = 'zh' | 'en'

/** What a text can be filled with. */
export type MessageArgument = string | number

let current: Language = 'zh'
let english: Record<string, string> = {}

/** Resolves once texts come in the new language. Chinese needs no dictionary, so it never pays for loading one. */
export async function setLanguage(language: Language): Promise<void> {
  current = language
  if (language === 'en') english = (await import('./english.json')).default
}

export function getLanguage(): Language {
  return current
}

/** The language to use for the user's setting and the system's locale tag ("zh-CN"). */
export function resolveLanguage(setting: string | undefined, locale: string): Language {
  if (setting === 'zh' || setting === 'en') return setting
  return /^zh(?!\w)/i.test(locale) ? 'zh' : 'en'
}

/** For dates and numbers in the current language. */
export function localeTag(): string {
  return current === 'zh' ? 'zh-CN' : 'en-US'
}

/**
 * The text for a key: `translate('{0} 个文件', 3)`. Two meanings of the same Chinese text are told apart by a context
 * after "@@", which is never shown: '模型@@one'.
 */
export function translate(key: string, ...args: MessageArgument[]): string {
  return fillMessageArgs(messageFor(key), args)
}

/**
 * Like `translate`, for texts that hold page elements: the text cut at its placeholders, with each element in its
 * place.
 */
export function translateParts<Part extends object>(
  key: string,
  ...args: (MessageArgument | Part)[]
): (string | Part)[] {
  const texts = args.map(arg => (typeof arg === 'object' ? '' : arg))
  return messageFor(key)
    .split(/(\{\d+\})/)
    .map((piece, i) => {
      const arg = i % 2 === 1 ? args[Number(piece.slice(1, -1))] : undefined
      return typeof arg === 'object' ? arg : fillMessageArgs(piece, texts)
    })
    .filter(part => part !== '')
}

/** A large count in few characters: "1.5 万", "15k". */
export function formatCount(count: number): string {
  const unit = countUnits[current].find(({ from }) => count >= from)
  if (!unit) return current === 'zh' ? count.toLocaleString('en-US') : String(Math.round(count))
  const tenths = Math.round(count / (unit.from / 10))
  return (count < unit.wholeFrom ? tenths / 10 : Math.round(count / unit.from)) + unit.name
}

const countUnits: Record<Language, { from: number; wholeFrom: number; name: string }[]> = {
  zh: [
    { from: 1e8, wholeFrom: 1e9, name: ' 亿' },
    { from: 1e4, wholeFrom: 1e5, name: ' 万' },
  ],
  en: [
    { from: 1e9, wholeFrom: Number.POSITIVE_INFINITY, name: 'B' },
    { from: 1e6, wholeFrom: 1e7, name: 'M' },
    { from: 1e3, wholeFrom: 1e4, name: 'k' },
  ],
}

function messageFor(key: string): string {
  // An empty English text is a translation too: measure words vanish.
  if (current === 'en' && Object.hasOwn(english, key)) return english[key] ?? ''
  const context = key.indexOf('@@')
  return context < 0 ? key : key.slice(0, context)
}

/** Fills {0} with an argument and {0|file|files} with the word for its number, in one pass: arguments stay as they are. */
function fillMessageArgs(text: string, args: MessageArgument[]): string {
  if (!text.includes('{')) return text
  return text.replace(
    /\{(\d+)(?:\|([^|{}]*)\|([^|{}]*))?\}/g,
    (placeholder, index: string, one: string | undefined, many: string | undefined) => {
      const arg = args[Number(index)]
      if (one !== undefined) return (Number(arg) === 1 ? one : many) ?? ''
      return arg === undefined ? placeholder : String(arg)
    },
  )
}
