import { translate } from '../../../shared/texts/translate'

/** A web page, picture or diagram that a model wrote as code, to be seen beside the chat. */
export interface Artifact {
  /** The id of its block of Markdown. */
  id: string
  kind: ArtifactKind
  title: string
  code: string
  /** False while the code is still being written. */
  complete: boolean
}

export type ArtifactKind = 'html' | 'svg' | 'mermaid'

export const artifactKindLabels: Record<ArtifactKind, string> = {
  html: '网页',
  svg: 'SVG',
  mermaid: 'Mermaid 图表',
}

export const artifactFileExtensions: Record<ArtifactKind, string> = { html: 'html', svg: 'svg', mermaid: 'mmd' }

/**
 * What a code block can be shown as. `thresholds`: only when it is more than a short example, which reads better as code.
 */
export function detectArtifactKind(languageWord: string, code: string, thresholds = true): ArtifactKind | null {
  const language = languageWord.trim().toLowerCase()
  const lines = lineCount(code)
  if (language === 'mermaid') return 'mermaid'
  if (language === 'svg' || (/^(?:xml)?$/.test(language) && /^\s*<svg[\s>]/i.test(code))) {
    return !thresholds || lines >= 3 ? 'svg' : null
  }
  if (language === 'html' || language === 'htm') {
    return !thresholds || lines >= 14 || /<!doctype|<html[\s>]|<body[\s>]/i.test(code) ? 'html' : null
  }
  return null
}

export function lineCount(code: string): number {
  return code.split('\n').length
}

export function guessArtifactTitle(kind: ArtifactKind, code: string): string {
  if (kind === 'mermaid') return diagramTitle(code)
  const title = textOf('title', code) ?? (kind === 'html' ? textOf('h1', code) : null)
  return title ?? translate(kind === 'html' ? '网页' : 'SVG 图像')
}

function textOf(tag: string, code: string): string | null {
  const html = new RegExp(`<${tag}(?:\\s[^>]*)?>([^<]{1,80})</${tag}>`, 'i').exec(code)?.[1]
  if (!html) return null
  const text = html.includes('&') ? new DOMParser().parseFromString(html, 'text/html').body.textContent : html
  return text.trim() || null
}

function diagramTitle(code: string): string {
  const own = /^[ \t]*title(?:[:\s]+)("?)(\S.{0,59})\1$/m.exec(code)?.[2]?.trim()
  if (own) return own
  const first = code.trim().split('\n', 1)[0] ?? ''
  return translate(mermaidDiagramKinds.find(([pattern]) => pattern.test(first))?.[1] ?? '图表')
}

/** What a diagram is called, by the first word of its code. */
const mermaidDiagramKinds: [pattern: RegExp, title: string][] = [
  [/^(?:graph|flowchart)\b/, '流程图'],
  [/^sequenceDiagram/, '时序图'],
  [/^classDiagram/, '类图'],
  [/^stateDiagram/, '状态图'],
  [/^erDiagram/, 'ER 图'],
  [/^gantt/, '甘特图'],
  [/^pie/, '饼图'],
  [/^mindmap/, '思维导图'],
  [/^timeline/, '时间线'],
  [/^journey/, '用户旅程图'],
  [/^gitGraph/, 'Git 图'],
  [/^quadrantChart/, '象限图'],
  [/^xychart/, '图表'],
  [/^sankey/, '桑基图'],
]
