/*
 * Runs sample sentences through curledMarks with the pair that quotationMarks picks for a language
 * and compares the whole text, so the choice of marks and their positions are checked together.
 */
import { expect, test } from 'vitest'
import { curledMarks, quotationMarks } from './quotation-marks'

const set = (text: string, lang: string) => {
  const curled = curledMarks(text, quotationMarks(lang))
  // The map is keyed by offsets in the original text, which is also what replace passes as `at`; a
  // sign without an entry stays straight.
  return text.replace(/['"]/g, (sign, at) => curled.get(at) ?? sign)
}

test.each([
  [
    'L\'école d\'été, c\'est l\'"Oiseau" **"bleu"**',
    'fr-FR',
    'L’école d’été, c’est l’«\u00a0Oiseau\u00a0» **«\u00a0bleu\u00a0»**',
  ],
  ['"Halt", sagte sie: „Ja" und \'Nein\'', 'de-DE', '„Halt“, sagte sie: „Ja“ und ‚Nein‘'],
  [
    "The boys' room, rock-'n'-roll of the '90s, 'it's fine'",
    'en-US',
    'The boys’ room, rock-‘n’-roll of the ’90s, ‘it’s fine’',
  ],
  ['("Plan 2027") is "on"', 'en-US', '(“Plan 2027”) is “on”'],
  ['我们的"口号"', 'zh-CN', '我们的“口号”'],
  ['我們的"口號"', 'zh-TW', '我們的「口號」'],
  ["CHF 1'250 in 'n", 'de-CH', 'CHF 1’250 in ’n'],
])('%s in %s is set as %s', (text, lang, expected) => {
  expect(set(text, lang)).toBe(expected)
})

test.each([
  `A screen of 27" is 5' 10" from her`,
  `print("hello") and lang="de"`,
  `see https://a.example/l'ete and paul's-plan.pdf`,
  'צה"ל',
])('%s stays as it is typed', text => {
  expect(set(text, 'en-US')).toBe(text)
})
