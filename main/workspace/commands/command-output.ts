import { translate } from '../../../shared/texts/translate'
import { firstCharacters, lastCharacters } from '../../../shared/values'

/** Beginning and end of a long text, with a line between them that tells how much is missing. */
export function elideOutput(text: string, head = 4000, tail = 12_000): string {
  const left = text.length - head - tail
  if (left <= 0) return text
  return `${firstCharacters(text, head)}\n…（${translate('省略 {0} 字', left)}）…\n${lastCharacters(text, tail)}`
}

/** Empty when no line says anything. */
export function lastOutputLine(text: string): string {
  return text.trimEnd().split('\n').at(-1)?.trim() ?? ''
}

export function roundSeconds(ms: number): number {
  return Math.max(1, Math.round(ms / 1000))
}
