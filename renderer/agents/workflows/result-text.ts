/** A script returns what it likes: data, Markdown, or drawings made of characters. */

import { jsonIn } from '../../../shared/basics/values'

export function looksLikeJson(text: string): boolean {
  const trimmed = text.trim()
  if (!/^[[{]/.test(trimmed)) return false
  if (/^.\s*\n {2}["[{\d-]/.test(trimmed)) return true // also when its end was cut off
  return jsonIn(trimmed) !== undefined
}

function isArtLine(line: string): boolean {
  if (/[─│┌┐└┘├┤┬┴┼═║╔╗╚╝╠╣╦╩╬]/.test(line)) return true
  if (/^\s*\||\|[^|]+\|/.test(line)) return false
  const words = line.trim().split(/\s+/)
  return words.length >= 6 && words.filter(word => [...word].length <= 2).length >= 0.8 * words.length
}

/** Puts drawings into code blocks, where their columns stay. */
export function fenceArtLines(text: string): string {
  const lines: string[] = []
  let drawing: string[] = []
  let inFence = false
  const endDrawing = () => {
    lines.push(drawing.length >= 3 ? ['```text', ...drawing, '```'].join('\n') : drawing.join('\n'))
    drawing = []
  }
  for (const line of text.split('\n')) {
    const isFence = /^\s*(```|~~~)/.test(line)
    if (isFence) inFence = !inFence
    if (!isFence && !inFence && isArtLine(line)) {
      drawing.push(line)
      continue
    }
    if (drawing.length > 0) endDrawing()
    lines.push(line)
  }
  if (drawing.length > 0) endDrawing()
  return lines.join('\n')
}
