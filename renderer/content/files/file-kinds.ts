import { fileExt, officeKind, textExtensions } from '../../../shared/basics/file-types'
import type { Attachment } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'

/** In a word what a file is. */
export function fileKindLabel({ kind, name }: Pick<Attachment, 'kind' | 'name'>): string {
  const extension = fileExt(name)
  const capitals = extension.toUpperCase()
  if (kind === 'image') return translate('图片')
  if (kind === 'video') return translate('视频 · {0}', capitals)
  if (kind === 'audio') return translate('音频 · {0}', capitals)
  const label = kindOf(extension)?.label
  if (label) return translate(label)
  const isEnding = name.includes('.') || textExtensions.has(extension) // or a name such as "Makefile"
  return (isEnding && capitals) || translate('文件')
}

/** The colour of a file's icon. */
export function fileTint({ kind, name, file, text }: Attachment): string {
  if (kind === 'video') return '#C2410C'
  if (kind === 'audio') return '#0E7490'
  if (file && text === undefined) return '#57534E'
  return kindOf(fileExt(name))?.tint ?? '#6D5BD0'
}

const kindOf = (extension: string) =>
  kinds.find(({ extensions }) => extensions.includes(officeKind(extension) ?? extension))

const kinds: { extensions: string[]; label?: string; tint?: string }[] = [
  { extensions: ['pdf'], label: 'PDF', tint: '#D9534F' },
  { extensions: ['docx', 'doc'], label: 'Word', tint: '#2B6CD8' },
  { extensions: ['pptx', 'potx', 'ppt', 'pps'], label: 'PPT', tint: '#D2691E' },
  { extensions: ['xlsx', 'xls', 'csv'], label: '表格', tint: '#1E8E5A' },
  { extensions: ['md', 'txt', 'tex'], tint: '#7A7468' },
  { extensions: 'py js ts tsx jsx c cpp java go rs m v sv'.split(' '), label: '代码' },
]

/** "820 B", "1.5 KB", "12 KB", "3.4 MB", "1.2 GB" */
export function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(bytes < 10_240 ? 1 : 0)} KB`
  return bytes < 1024 ** 3 ? `${(bytes / 1024 ** 2).toFixed(1)} MB` : `${(bytes / 1024 ** 3).toFixed(1)} GB`
}
