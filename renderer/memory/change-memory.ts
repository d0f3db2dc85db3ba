/** What the user does to memory. A failure is told in a toast, and the views are read again in any case. */
import type { MemoryFile } from '../../shared/memory'
import { translate } from '../../shared/texts/translate'
import { ipcClient, refreshMemoryView, showFailure } from '../state'

/** Answers whether it went well. */
export async function changeMemory(change: () => Promise<unknown>): Promise<boolean> {
  try {
    await change()
    return true
  } catch (error) {
    showFailure(error)
    return false
  } finally {
    refreshMemoryView()
  }
}

export function undoMemoryChange(id: string): Promise<boolean> {
  return changeMemory(async () => {
    const result = await ipcClient.memoryUndo(id)
    if (!result.ok) throw new Error(result.message || translate('撤销失败'))
  })
}

export function forgetLine(path: string, line: string): Promise<boolean> {
  return changeMemory(async () => {
    const { body, description } = await fileAsItIs(path)
    const lines = body.split('\n')
    const at = lines.indexOf(line)
    if (at >= 0) await ipcClient.memorySave(path, lines.toSpliced(at, 1).join('\n'), description)
  })
}

/** `from` is the file as it was when the editing began. What was remembered or forgotten since then stays so. */
export function saveMemoryFile(from: MemoryFile, body: string, description: string): Promise<boolean> {
  return changeMemory(async () => {
    const before = new Set(from.body.split('\n'))
    const file = await fileAsItIs(from.path)
    const now = new Set(file.body.split('\n'))
    const typed = body.trimEnd().split('\n')
    const lines = typed.filter(line => now.has(line) || !before.has(line))
    const known = new Set([...before, ...lines])
    const since = [...now].filter(line => !known.has(line))
    const about = description === from.description ? file.description : description
    await ipcClient.memorySave(from.path, [...lines, ...since].join('\n'), about)
  })
}

/** A file is saved as a whole, and learning or an editor may have changed it since it was shown. */
async function fileAsItIs(path: string): Promise<Pick<MemoryFile, 'body' | 'description'>> {
  const { files } = await ipcClient.memoryList()
  return files.find(file => file.path === path) ?? { body: '', description: '' }
}
