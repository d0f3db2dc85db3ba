import { oneLine, valueText } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { failedCall } from '../../../shared/tools/tool-failure'
import type { FileChangeMeta } from '../../../shared/workspace'
import type { ToolFamily } from '../../chat'
import type { Program } from '../../shell'
import { chatLines, findLines, readLines } from '../search/own-chat'

const { text, integer } = toolArgument

const lookBackTool = (files: readonly string[]) =>
  functionTool(
    'look_back',
    [
      'Search or read the earlier part of this very chat, word for word, with the text of its files. You no longer have it, at most a summary.',
      'Do so before you say what stands there, what the user wanted or that you do not know; never guess it, and do not ask the user to send it again.',
      files.length > 0 && `Files there: ${files.map(oneLine).join(', ')}`,
    ]
      .filter(Boolean)
      .join(' '),
    {
      query: text('A few words as they may stand there, in the language of the text.'),
      line: integer('Instead: reads on from this line.'),
    },
  )

/** Gives the model back what a long chat's summary leaves out. */
export function lookBackTools({ conversations }: Program): ToolFamily {
  return {
    owns: name => name === 'look_back',
    offer(turn) {
      const { earlier } = turn.request
      if (!earlier || turn.sub) return null
      return {
        tools: [lookBackTool(earlier.files)],
        async run({ args }) {
          const { messages = [] } = conversations.getConversation(turn.convId) ?? {}
          const last = messages.findIndex(({ id }) => id === earlier.upTo)
          return lookBack(chatLines(messages.slice(0, last + 1)), args ?? {})
        },
      }
    },
    refuse: () => failedCall('Error: all of this chat is before you.', translate('没有更早的内容')),
  }
}

function lookBack(lines: readonly string[], args: Record<string, unknown>): ToolResult {
  const meta: FileChangeMeta = { kind: 'fs', op: 'read', path: '' }
  const query = valueText(args.query).trim()
  const line = Number(args.line)
  if (!query || line > 0) return { ok: true, text: readLines(lines, line || 1), meta }
  const found = findLines(lines, query)
  const told = found
    ? `${found}\n\nline reads on from any of these.`
    : `None of these words stands in this chat's ${lines.length} lines. Try others, or read with line.`
  return { ok: true, text: told, meta }
}
