import { fieldsOf, valueText } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { toolArgument } from '../../../shared/tools/tool-declaration'
import { Refusal } from '../../../shared/tools/tool-failure'

const { text, list, record } = toolArgument

/** How a model changes something that it wrote before without writing all of it again. */
export const textEdits = list(
  record({ find: text(), replace: text() }, ['find', 'replace']),
  'Exact pieces of its text, replaced wherever they occur.',
)

/** Edits that each double the text would soon fill the memory. */
const longest = 2_000_000

export function withTextEdits(written: string, edits: unknown[]): string {
  return edits.map(fieldsOf).reduce<string>((text, { find, replace }) => {
    const [old, next] = [valueText(find), valueText(replace)]
    const pieces = old ? text.split(old) : []
    if (text.length + (pieces.length - 1) * (next.length - old.length) > longest) {
      throw new Refusal(translate('内容太长了'), 'with these edits its text would be too long.')
    }
    if (pieces.length > 1) return pieces.join(next)
    throw new Refusal(translate('没找到要改的地方'), `${JSON.stringify(old)} is not in its text:\n${text}`)
  }, written)
}
