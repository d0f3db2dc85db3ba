/*
 * Checks the texts in both languages, then searches the program's own sources for keys that lack
 * an English text. The language is state of the module that all tests share: each starts in
 * Chinese, awaits `setLanguage('en')` where it needs the dictionary, and is set back afterwards.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, it } from 'vitest'
import english from './english.json'
import { formatCount, resolveLanguage, setLanguage, translate, translateParts } from './translate'

afterEach(() => setLanguage('zh'))

it('fills texts in both languages', async () => {
  expect(translate('对话@@count')).toBe('对话')
  expect(translate('{0} 个文件', 3)).toBe('3 个文件')
  await setLanguage('en')
  // The expected text comes first, then the arguments. 'constructor' must not find what every
  // object inherits, and an argument that looks like a placeholder or holds $& must come out
  // unchanged.
  const cases: [string, ...Parameters<typeof translate>][] = [
    ['Chats', '对话@@count'],
    ['Chat', '对话'],
    ['对话', '对话@@no such context'],
    ['constructor', 'constructor'],
    ['', '个'],
    ['1 file', '{0} 个文件', 1],
    ['1 file', '{0} 个文件', '1'],
    ['1.5 files', '{0} 个文件', 1.5],
    ['{0} files', '{0} 个文件'],
    ['{{id}} {1} $&', '{{id}} {0}', '{1} $&', 'ignored'],
  ]
  for (const [text, ...message] of cases) expect(translate(...message)).toBe(text)
})

it('puts page elements where their placeholders stand', async () => {
  const cells = [{ cell: 1 }, { cell: 2 }]
  expect(translateParts('少{0}多', cells)).toEqual(['少', cells, '多'])
  await setLanguage('en')
  expect(translateParts('少{0}多', cells)).toEqual(['Less ', cells, ' More'])
  expect(translateParts('{0} 个文件', 2).join('')).toBe('2 files')
})

it('follows the system unless the user chose a language', () => {
  expect(['zh', 'zh-TW', 'ZH-hk'].map(locale => resolveLanguage('auto', locale))).toEqual(['zh', 'zh', 'zh'])
  expect(['zha', 'ja-JP', ''].map(locale => resolveLanguage('auto', locale))).toEqual(['en', 'en', 'en'])
  expect(resolveLanguage('en', 'zh-CN')).toBe('en')
})

// The unit is chosen before rounding: 999,950 is below a million, so it becomes 1000k and not 1M.
// Negative counts reach no unit.
it.each([
  [999, '999', '999'],
  [999.5, '999.5', '1000'],
  [1250, '1,250', '1.3k'],
  [15_000, '1.5 万', '15k'],
  [99_999, '10 万', '100k'],
  [999_950, '100 万', '1000k'],
  [999_999_999, '10 亿', '1000M'],
  [2_250_000_000, '23 亿', '2.3B'],
  [-12_345, '-12,345', '-12345'],
])('writes %d as %s or %s', async (count, chinese, inEnglish) => {
  expect(formatCount(count)).toBe(chinese)
  await setLanguage('en')
  expect(formatCount(count)).toBe(inEnglish)
})

it('has an English text for everything that the program says', () => {
  const root = join(import.meta.dirname, '../..')
  const missing = ['shared', 'main', 'renderer', 'bridges'].flatMap(folder =>
    sourceFiles(join(root, folder)).flatMap(file =>
      keysIn(readFileSync(file, 'utf8'))
        .filter(key => !Object.hasOwn(english, key))
        .map(key => `${file.slice(root.length + 1)}: ${key}`),
    ),
  )
  expect(missing).toEqual([])
})

function sourceFiles(folder: string): string[] {
  // Tests are left out, as they use keys that have no English text on purpose.
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter(name => /(?<!\.test)\.tsx?$/.test(name))
    .map(name => join(folder, name))
}

/** Chinese texts in the first argument of each call, both sides of a choice included. */
function keysIn(source: string): string[] {
  return [...source.matchAll(/\btranslate\w*\(/g)].flatMap(call => {
    const keys: string[] = []
    // Finds whole strings, opening brackets, and closing brackets or commas. Brackets within a
    // string are thus not counted.
    const tokens = /(['"`])((?:\\.|(?!\1)[^\\])*)\1|[([{]|[)\]},]/gs
    // Starts right behind the call's opening bracket, so depth 0 is the first argument.
    tokens.lastIndex = call.index + call[0].length
    for (let depth = 0, token = tokens.exec(source); token; token = tokens.exec(source)) {
      const [sign, , text] = token
      // The source spells a line break as \n, while the dictionary's keys hold the real character.
      if (text !== undefined) keys.push(text.replace(/\\(.)/gs, (_, char) => (char === 'n' ? '\n' : char)))
      else if ('([{'.includes(sign)) depth++
      else if (depth === 0) break
      else if (sign !== ',') depth--
    }
    // Drops strings that are only compared with or looked up, such as 'en'.
    return keys.filter(key => /\p{Script=Han}/u.test(key))
  })
}
