import type { MediaKind } from '../models/model-kinds'
import { translate } from '../texts/translate'

/** Shows a medium inside an answer, in a paragraph of its own. */
export function mediaMarkdown(address: string, alt: string): string {
  return `\n\n![${alt}](${address})\n\n`
}

export function mediaKindLabel(kind: MediaKind): string {
  if (kind === 'video') return translate('视频')
  return kind === 'audio' ? translate('音频') : translate('图片')
}

export const mediaLinkPattern = /!\[[^\]]*\]\(([^)\s]+)[^)]*\)/g

/** The addresses of the media that a text shows. */
export function markdownMediaSources(text: string): string[] {
  return [...text.matchAll(mediaLinkPattern)].map(([, address = '']) => address)
}
