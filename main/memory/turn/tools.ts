/*
 * Connects memory to a chat turn: it claims calls by tool name, decides what the turn may use, and
 * hands calls to the memory that `open` gives. The options worked out in `offer` govern both the
 * tool list and the background block.
 */
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { failedCall } from '../../../shared/tools/tool-failure'
import type { ToolFamily } from '../../chat'
import type { OpenMemory } from '../setup'
import { blockOptionsFor } from './block-options'
import { chatSearchDeclaration, memoryToolDeclarations, memoryToolNames } from './tool-defs'

/** What is remembered of the user, and the tools to view and edit it and to search earlier chats. */
export function memoryTools(open: OpenMemory): ToolFamily {
  return {
    owns: name => memoryToolNames.has(name),
    refuse,
    offer(turn) {
      const { request, settings, isLocal, question } = turn
      if (!request.memory || !settings.memory.enabled) return null
      const options = blockOptionsFor(settings.memory, isLocal, question)
      const tools = [
        ...(options.tools ? memoryToolDeclarations : []),
        ...(options.search ? [chatSearchDeclaration] : []),
      ]
      return {
        tools,
        // A model that gets no tools has its block built with both flags off, whatever the
        // settings allow.
        background: async withTools =>
          (await open()).block(withTools ? options : { ...options, tools: false, search: false }),
        async run(call) {
          // `owns` knows names, not turns: with search off, a call to `search_chats` still arrives
          // here and is refused before memory is opened.
          const isOffered = tools.some(tool => tool.function.name === call.name)
          return (isOffered && (await (await open()).runTool(call, turn))) || refuse()
        },
      }
    },
  }
}

function refuse(): ToolResult {
  return failedCall('Error: memory is not available in this conversation.', translate('这个对话没有开启记忆'))
}
