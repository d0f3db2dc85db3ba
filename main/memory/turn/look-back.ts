/*
 * Offers a model the look_back tool, with which it searches or reads the part of the current chat
 * that it no longer has in full. The offer is made turn by turn, since the description lists the
 * files of that earlier part. A call fetches the chat's stored content and passes it to
 * workOnChats, together with the point up to which it may look.
 */
import { oneLine, valueText } from '../../../shared/basics/values'
import { sentFolder } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { failedCall } from '../../../shared/tools/tool-failure'
import type { FileChangeMeta } from '../../../shared/workspace'
import type { ToolFamily } from '../../chat'
import type { Program } from '../../shell'
import { workOnChats } from '../search/chat-search'

const { text, integer } = toolArgument

const lookBackTool = (files: readonly string[]) =>
  functionTool(
    'look_back',
    [
      'Search or read the earlier part of this very chat, word for word, with the text of its files. You no longer have it, at most a summary.',
      'Do so before you say what stands there, what the user wanted or that you do not know; never guess it, and do not ask the user to send it again.',
      files.length > 0 &&
        `Files there, which read_file shows you again, pictures too: ${files.map(name => `${sentFolder}${oneLine(name)}`).join(', ')}`,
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
      // No offer without an earlier part, as there would be nothing to look back at, nor in a sub
      // turn.
      if (!earlier || turn.sub) return null
      return {
        tools: [lookBackTool(earlier.files)],
        async run({ args }) {
          const content = conversations.contentOf(turn.convId) ?? ''
          // A line that was left out becomes NaN here, not 0, so it can't pass for a real line
          // number.
          const [query, line] = [valueText(args.query).trim(), Number(args.line)]
          const text = await workOnChats('lookBack', { content, upTo: earlier.upTo, query, line }, turn.signal)
          return { ok: true, text, meta: { kind: 'fs', op: 'read', path: '' } satisfies FileChangeMeta }
        },
      }
    },
    refuse: () => failedCall('Error: all of this chat is before you.', translate('没有更早的内容')),
  }
}
