/*
 * Tells the model which memory tools exist: one to read the files kept about the user, one to edit
 * them and one to search earlier chats. The descriptions are prompt text, so their wording steers
 * when the model calls a tool and how it fills the arguments. Memory tools and chat search are
 * declared apart so that a turn can offer one without the other, while the name set spans both.
 */
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'

const { text } = toolArgument

/**
 * Feeds the `enum` of `command` below. The text beside it explains each value by hand, so the two
 * must change together.
 */
export const editCommands = ['add', 'replace', 'remove', 'write', 'delete'] as const

export const memoryToolDeclarations = [
  functionTool(
    'memory_view',
    'Read one of the memory files Tavrin keeps about the user, or list them all (omit path). Profile and preferences are already in the system prompt; use this for the other files when they matter.',
    { path: text('e.g. /topics/thesis.md — omit to list all files') },
  ),
  functionTool(
    'memory_edit',
    'Change what Tavrin remembers about the user: when they ask you to remember, update or forget something, or state a lasting fact about themselves or how they want you to work.',
    {
      command: {
        ...text(
          'add: append lines (creates the file); replace: change existing text; remove: delete the line(s) containing `old`; write: replace the whole file; delete: delete the file',
        ),
        enum: [...editCommands],
      },
      path: text(
        '/profile.md (who the user is), /preferences.md (how they want you to answer and work), or /topics/<subject>.md for anything else',
      ),
      text: text("add / write: the content, one fact per line, in the user's language"),
      old: text('replace / remove: text copied exactly from the file'),
      new: text('replace: the new text'),
      description: text('for a new file: one line saying what it covers'),
    },
    ['command', 'path'],
  ),
]

export const chatSearchDeclaration = functionTool(
  'search_chats',
  "Search the user's earlier conversations in Tavrin by keywords — use it when they refer to something discussed before. Pass `id` (from a result) instead to read more of that conversation.",
  {
    query: text('A few keywords (names, topics), no sentence. Empty: the newest.'),
    id: text('A conversation id from an earlier result, to read it.'),
  },
)

/**
 * Derived from the declarations, so a tool added to the list above is recognised by name without
 * another edit.
 */
export const memoryToolNames = new Set(
  [...memoryToolDeclarations, chatSearchDeclaration].map(tool => tool.function.name),
)
