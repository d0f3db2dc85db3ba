/*
 * Parses the text and, if that fails, turns the parser's message into one line with path, line
 * number, kind of mistake and reason. It depends on the wording of `JSON.parse` errors; an unknown
 * wording still gives a general message.
 */
import { basename, sep } from 'node:path'
import { withoutComments } from '../../../shared/formats/loose-json'
import { translate } from '../../../shared/texts/translate'

/** What keeps a JSON file from being read, in one line; null when nothing does. */
export function checkJsonText([path, content]: [path: string, content: string]): string | null {
  // `JSON.parse` rejects a leading byte order mark.
  const text = content.replace(/^\ufeff/, '')
  const json = allowsComments(path) ? withoutComments(text) : text
  if (!json.trim()) return null
  try {
    JSON.parse(json)
    return null
  } catch (error) {
    const { message } = error as SyntaxError
    // "Unexpected token } in JSON at position 8" splits into the reason "Unexpected token }" and
    // the position "8".
    const [reason = '', position] = message.split(/(?: in JSON)? at position (\d+).*$/s)
    // The line is the number of breaks before the position, plus one.
    const line = position ? `:${json.slice(0, Number(position)).split('\n').length}` : ''
    // Without a position this compares NaN, which is false, and the patterns decide.
    const isCutOff = Number(position) >= json.trimEnd().length
    const kind = isCutOff ? cutOff : (kinds.find(({ says }) => says.test(message))?.kind ?? '格式不对')
    return translate('{0}{1}: JSON {2}（{3}）', path, line, translate(kind), reason.replace(/\s+/g, ' ').slice(0, 120))
  }
}

const cutOff = '内容不完整（少了括号或引号）'

/** By what the parser says. */
const kinds = [
  { says: /property name|Unexpected token '?[}\]]/, kind: '多了逗号，或者属性名没有加双引号' },
  { says: /end of JSON|Unterminated/, kind: cutOff },
  { says: /Expected '[,[\]{}]'/, kind: '少了逗号或括号' },
  { says: /control character|escape/, kind: '字符串里有没转义的特殊字符' },
]

/** Settings of editors and compilers are written for people. */
function allowsComments(path: string): boolean {
  return /\.jsonc$|^(?:ts|js)config.*\.json$/i.test(basename(path)) || path.split(sep).includes('.vscode')
}
