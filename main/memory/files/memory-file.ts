import { oneLine } from '../../../shared/basics/values'
import { shortDigest } from '../../shell'

export interface MemoryText {
  description: string
  body: string
}

/** No YAML: a description is the rest of its line, whatever signs it holds. */
export function parseMemoryFile(file: string): MemoryText {
  const text = file.replace(/^\uFEFF/, '').replaceAll('\r\n', '\n')
  const [front = ''] = /^---\n(?:.*\n)*?---[ \t]*(?:\n|$)/.exec(text) ?? []
  const [, description = ''] = /^description:(.*)$/m.exec(front) ?? []
  return {
    description: description.trim().replace(/^["']|["']$/g, ''),
    body: text
      .slice(front.length)
      .replace(/^\s*\n/, '')
      .trimEnd(),
  }
}

/** Without an empty front, a body that begins with a rule would be read as one, up to its next rule. */
export function composeMemoryFile(description: string, body: string): string {
  const line = oneLine(description)
  const about = /^["']|["']$/.test(line) ? `"${line}"` : line // reading takes a pair of quotes away
  const lines = body.replaceAll('\r\n', '\n').trim()
  const front = about ? `---\ndescription: ${about}\n---\n` : lines.startsWith('---\n') ? '---\n---\n' : ''
  return front + (lines && `${lines}\n`)
}

export function memoryVersionOf(file: string): string {
  return shortDigest(file, 12)
}
