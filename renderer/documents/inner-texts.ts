import { sizeText } from '../../shared/basics/format'
import { mediaKindOf } from '../../shared/models/model-kinds'
import type { TextBudget } from './text-budget'

/** Archives and mails within each other. */
const deepest = 5
/** In characters. A longer file can still be read by its own path. */
const longestText = 5_000_000

/** Fails for files that hold no text. */
export type TextOf = (path: string, bytes: Uint8Array) => Promise<string>

interface InnerFile {
  name: string
  /** Known without unpacking it. */
  size?: number
  bytes(): Uint8Array
}

/** The files inside an archive or a mail, each under its name, with what it says. */
export async function innerTexts(
  path: string,
  files: readonly InnerFile[],
  budget: TextBudget,
  textOf: TextOf,
): Promise<string[]> {
  const outer = path.split('/')
  const texts: string[] = []
  let left = longestText
  for (const { name, size, bytes } of files) {
    const isRead = !budget.isSpent && outer.length <= deepest && !mediaKindOf(name, '')
    let content: Uint8Array | undefined
    const read = async () => textOf(`${path}/${name}`, (content = bytes()))
    const text = isRead ? await read().catch(() => '') : ''
    const words = text.length <= left ? text : ''
    left -= words.length
    const length = sizeText(size ?? (content ?? bytes()).length)
    texts.push(`--- ${[...outer.slice(1), name].join('/')} (${length}) ---\n${words}`.trim())
  }
  return texts
}
