/** What each step makes simpler. "#" stands for anything that has a value. */
const steps: [RegExp, string][] = [
  [/"(?:[^"]|"")*"/g, '#'],
  [/(?:'(?:[^']|'')+'|[\p{L}_][\p{L}\d_.]*)!/gu, ''],
  [/(?<![A-Z0-9$])\$?[A-Z]{1,3}\$?\d{1,7}(?::\$?[A-Z]{1,3}\$?\d{1,7})?(?![A-Z0-9(])/gi, '#'],
  [/(?<![A-Z0-9$])\$?[A-Z]{1,3}:\$?[A-Z]{1,3}(?![A-Z0-9(])/gi, '#'],
  [/(?<![A-Z0-9.])(?:\d+(?:\.\d+)?(?:E[-+]?\d+)?|TRUE|FALSE)(?![A-Z0-9.(])/gi, '#'],
  [/\s+/g, ''],
]
const joins: [RegExp, string][] = [
  [/#%/g, '#'],
  [/(?<![\w.])\(#\)/g, '#'],
  [/[A-Z][A-Z0-9.]*\((?:#?(?:,#?)*)\)/gi, '#'],
  [/#(?:<=|>=|<>|[-+*/^&=<>])[-+]*#/g, '#'],
  [/(^|[(,])[-+]+#/g, '$1#'],
]

/** Whether Excel can read it. The text goes without its "=". */
export function isFormula(text: string): boolean {
  let rest = steps.reduce((left, [found, next]) => left.replace(found, next), text)
  for (let before = ''; before !== rest; ) {
    before = rest
    rest = joins.reduce((left, [found, next]) => left.replace(found, next), rest)
  }
  return rest === '#'
}
