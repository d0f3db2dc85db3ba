import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { FetchMeta, PageDigest } from '../../../shared/workspace'

/** How much of a page the model was given; nothing when that isn't known. */
export function readAmountLabel(meta: FetchMeta): string {
  const { chars = 0, pdf, pages, from = 0, to = 0 } = meta
  if (!chars) return ''
  const partial = isPartialRead(meta)
  if (pdf) {
    if (!partial || !pages) return translate('PDF · {0} 页', pdf)
    const [first, last] = pages
    return first === last
      ? translate('PDF · 第 {0} 页 / {1}', first, pdf)
      : translate('PDF · 第 {0}–{1} 页 / {2}', first, last, pdf)
  }
  if (partial) return translate('{0}–{1}k / {2}k 字', kiloCount(from), kiloCount(to), kiloCount(chars))
  return characterCount(chars)
}

function isPartialRead({ chars = 0, from, to }: FetchMeta): boolean {
  return from !== undefined && to !== undefined && chars > 0 && (from > 0 || to < chars)
}

/** Characters that the model was given of a page. */
export function charactersRead(meta: FetchMeta): number {
  return isPartialRead(meta) ? (meta.to ?? 0) - (meta.from ?? 0) : (meta.chars ?? 0)
}

function kiloCount(count: number): number {
  return count < 10_000 ? Math.round(count / 100) / 10 : Math.round(count / 1000)
}

export function fetchDigest(part: ToolPart): PageDigest | undefined {
  return toolMeta<FetchMeta>(part, 'fetch')?.digest
}

/** A count of characters in a sentence: "850 字", "12.3k 字". */
export function characterCount(count: number): string {
  return count < 1000 ? translate('{0} 字', count) : translate('{0}k 字', Math.round(count / 100) / 10)
}
