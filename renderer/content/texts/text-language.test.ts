/*
 * Checks the language tag of whole sentences, and that a short greeting, Cyrillic text or a bare
 * number gets an empty one.
 */
import { expect, test } from 'vitest'
import { textLanguage } from './text-language'

test.each([
  ['You can find the file in the folder that is open.', 'en-US'],
  ['Die Datei ist in dem Ordner, der gerade offen ist.', 'de-DE'],
  ['文件在打开的文件夹里。', 'zh-CN'],
  ['ファイルは開いているフォルダーにあります。', 'ja-JP'],
  ['Guten Tag!', ''],
  ['Файл лежит в открытой папке.', ''],
  ['42', ''],
])('%s is in %j', (text, language) => {
  expect(textLanguage(text)).toBe(language)
})
