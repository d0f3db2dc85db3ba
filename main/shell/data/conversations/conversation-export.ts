import { createReadStream } from 'node:fs'
import { open } from 'node:fs/promises'
import { jsonIn } from '../../../../shared/basics/values'
import { translate } from '../../../../shared/texts/translate'
import { saveWhole } from '../../disk/save-whole'
import type { ConversationStore } from './conversation-store'

/**
 * Writes all conversations into one file, without their attachments. One after the other: together they may be longer
 * than any text that fits into memory. Answers their number. Throws when the file is written, but some were damaged.
 */
export async function exportConversations(store: ConversationStore, path: string): Promise<number> {
  let count = 0
  let damaged = 0
  await saveWhole(path, async unfinished => {
    const file = await open(unfinished, 'w', 0o600)
    try {
      await file.write('{\n  "app": "orva",\n  "version": 1,\n  "conversations": [')
      for (const { id } of store.listConversations()) {
        const conversation = store.getConversation(id)
        if (!conversation) {
          if (store.damagedFile(id)) damaged++
          continue
        }
        const text = JSON.stringify(conversation, null, 2).replaceAll('\n', '\n    ')
        await file.write(`${count++ > 0 ? ',' : ''}\n    ${text}`)
      }
      await file.write(count > 0 ? '\n  ]\n}\n' : ']\n}\n')
    } finally {
      await file.close()
    }
  })
  if (damaged > 0) throw new Error(translate('有 {0} 个对话已损坏，其余的都导出了', damaged))
  return count
}

/** The conversations in an export or in a bare list, one after the other as well. Throws at the end when some were damaged. */
export async function* exportedConversations(path: string): AsyncGenerator<unknown> {
  const places = await listedRecords(path)
  let damaged = 0
  const file = await open(path)
  try {
    for (const { start, end } of places) {
      const { buffer } = await file.read(Buffer.alloc(end - start), 0, end - start, start)
      const conversation = jsonIn(buffer.toString())
      if (conversation) yield conversation
      else damaged++
    }
  } finally {
    await file.close()
  }
  if (damaged > 0) throw new Error(translate('有 {0} 个对话已损坏，其余的都导入了', damaged))
}

const [quote, backslash, openRecord, closeRecord, openList, closeList] = Buffer.from('"\\{}[]')

/** Where the records of a JSON file's outermost lists stand. Throws when the file isn't whole. */
async function listedRecords(path: string): Promise<{ start: number; end: number }[]> {
  const places: { start: number; end: number }[] = []
  const around: number[] = []
  let record: { start: number; depth: number } | undefined
  let inText = false
  let escaped = false
  let position = 0
  for await (const piece of createReadStream(path, { highWaterMark: 1 << 20 })) {
    for (const byte of piece as Buffer) {
      position++
      if (inText) {
        inText = escaped || byte !== quote
        escaped = !escaped && byte === backslash
      } else if (byte === quote) inText = true
      else if (byte === openRecord || byte === openList) {
        if (!record && byte === openRecord && around.at(-1) === openList) {
          record = { start: position - 1, depth: around.length }
        }
        around.push(byte)
      } else if (byte === closeRecord || byte === closeList) {
        around.pop()
        if (record?.depth === around.length) {
          places.push({ start: record.start, end: position })
          record = undefined
        }
      }
    }
  }
  if (inText || around.length > 0 || position === 0) throw new Error(translate('文件已损坏'))
  return places
}
