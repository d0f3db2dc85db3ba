import { fieldsOf, jsonIn, listOf, valueText } from '../../../../shared/basics/values'
import { activeVariant, type MessagePart } from '../../../../shared/chat/conversation'
import type { MediaIndex } from '../../../../shared/media/media-item'
import type { ToolResult } from '../../../../shared/tools/tool'
import type { FileChangeMeta } from '../../../../shared/workspace'
import type { ToolRun, Turn } from '../../../chat'
import type { Program } from '../../../shell'
import { silentFolders } from '../../disk/silent-folders'
import { statOf } from '../../disk/stat-of'
import { onOneLine } from '../../on-one-line'

/** A call that went well. */
type Done = Pick<ToolRun, 'args'> & Pick<ToolResult, 'meta'>

/**
 * Who has a deck or letter of the chat changed gets a new version there. A copy that was saved into a folder stays as it
 * was, and would be sent off with what had to go. Empty where there is none.
 */
export async function noteOnOldCopies(
  program: Program,
  turn: Turn,
  { args }: ToolRun,
  { meta, changed }: ToolResult,
): Promise<string> {
  const id = newVersionIn({ args, meta })
  if (!id && !changed) return ''
  const copies = copiesOf(program, turn).follow({ args, meta })
  if (copies.length === 0 || (await silentFolders(turn))) return ''
  const old = (await Promise.all(copies.map(async path => ((await statOf(path)) ? onOneLine(path) : [])))).flat()
  return old.length > 0
    ? `Saved in the user's folder before this change, and still the old version: ${old.join(', ')}. Once ${id} is right, save it there, too (write_file with file: "${id}"), unless the user wants to keep the old one.`
    : ''
}

/** A turn and its sub-agents have one media list, and work on the same files. */
const lists = new WeakMap<MediaIndex, SavedCopies>()

function copiesOf({ conversations }: Program, { convId, media }: Turn): SavedCopies {
  const known = lists.get(media)
  if (known) return known
  const copies = new SavedCopies()
  lists.set(media, copies)
  for (const message of conversations.getConversation(convId)?.messages ?? []) {
    const { parts = [] } = (message.role === 'assistant' && activeVariant(message)) || {}
    for (const done of callsIn(parts)) copies.follow(done)
  }
  return copies
}

class SavedCopies {
  /** By path, the file of the chat that it holds, and the versions made of that since. */
  private readonly versions = new Map<string, string[]>()

  /** Answers the copies of which the call has made a newer version. */
  follow(done: Done): string[] {
    const { args, meta } = done
    if (meta.kind === 'fs') {
      const { op, path, to } = meta as FileChangeMeta
      if (op === 'write') this.versions.set(path, [valueText(args.file)])
      if (op === 'move' && to) this.versions.set(to, this.versions.get(path) ?? [])
      return []
    }
    const id = newVersionIn(done)
    const old = id ? [...this.versions].filter(([, versions]) => versions.includes(changedBy(done))) : []
    for (const [, versions] of old) versions.push(id)
    return old.map(([path]) => path)
  }
}

/** What the call was to change, as the model names it. Without edits, `file` is only given out again. */
const changedBy = ({ args }: Done) =>
  valueText(args.from) || (listOf(args.edits).length > 0 ? valueText(args.file) : '')

const newVersionIn = (done: Done) => (changedBy(done) ? valueText(fieldsOf(done.meta).id) : '')

function callsIn(parts: MessagePart[]): Done[] {
  return parts.flatMap(part => {
    if (part.type !== 'tool') return []
    const { args, meta, status, sub } = part
    const isDone = status === 'done' && meta && !meta.error && !fieldsOf(meta).undone
    return [...(isDone ? [{ args: fieldsOf(jsonIn(args)), meta }] : []), ...callsIn(sub?.parts ?? [])]
  })
}
