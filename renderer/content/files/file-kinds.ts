/*
 * Puts into words and colours what an attachment is: a label for its kind, a tint for its icon and
 * a readable size. Label and tint go first by the attachment's own kind, then by a table keyed on
 * the kind that `fileKind` finds for its name, and last by a fallback. The size depends on the
 * byte count alone.
 */
import { fileExt } from '../../../shared/basics/file-types'
import type { Attachment } from '../../../shared/chat/conversation'
import { type FileKind, fileKind } from '../../../shared/formats/file-kinds'
import { translate } from '../../../shared/texts/translate'

/** In a word what a file is. */
export function fileKindLabel({ kind, name }: Pick<Attachment, 'kind' | 'name'>): string {
  const capitals = fileExt(name).toUpperCase()
  if (kind === 'image') return translate('图片')
  if (kind === 'video') return translate('视频 · {0}', capitals)
  if (kind === 'audio') return translate('音频 · {0}', capitals)
  const label = lookOf(name)?.label
  if (label) return translate(label)
  // A name without a dot that `fileKind` doesn't know gets the general word, whatever `fileExt`
  // returned for it.
  const isEnding = name.includes('.') || fileKind(name) // or a name such as "Makefile"
  return (isEnding && capitals) || translate('文件')
}

/** The colour of a file's icon. */
export function fileTint({ kind, name, file, text }: Attachment): string {
  if (kind === 'video') return '#C2410C'
  if (kind === 'audio') return '#0E7490'
  // Comes before the look of the name, so even a PDF gets this colour if it has `file` but no
  // `text`. An empty text still counts as text.
  if (file && text === undefined) return '#57534E'
  return lookOf(name)?.tint ?? '#6D5BD0'
}

const word = { label: 'Word', tint: '#2B6CD8' }
const sheet = { label: '表格', tint: '#1E8E5A' }
/**
 * Without a tint here, code falls back to the default of `fileTint`, just as text without a label
 * shows its ending.
 */
const code = { label: '代码' }
const show = { label: 'PPT', tint: '#D2691E' }

const looks: Partial<Record<FileKind, { label?: string; tint?: string }>> = {
  pdf: { label: 'PDF', tint: '#D9534F' },
  ...{ docx: word, doc: word },
  ...{ xlsx: sheet, xls: sheet, table: sheet },
  ...{ pptx: show, ppt: show },
  text: { tint: '#7A7468' },
  ...{ style: code, code },
}

/**
 * "binary" has no entry in the table, so an unknown name yields undefined and the callers use
 * their fallbacks.
 */
const lookOf = (name: string) => looks[fileKind(name) ?? 'binary']

/** "820 B", "1.5 KB", "12 KB", "3.4 MB", "1.2 GB" */
export function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  // One decimal below 10 KB, none from there on: 1,536 bytes give "1.5 KB", 12,288 give "12 KB".
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(bytes < 10_240 ? 1 : 0)} KB`
  return bytes < 1024 ** 3 ? `${(bytes / 1024 ** 2).toFixed(1)} MB` : `${(bytes / 1024 ** 3).toFixed(1)} GB`
}
