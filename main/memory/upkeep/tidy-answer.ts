import { asText, isRecord, jsonIn } from '../../../shared/values'
import { countFactLines } from '../files/fact-lines'
import type { MemoryText } from '../files/memory-file'
import { jsonBetween, withoutFences } from './memory-models'

/** Small models answer with the lines alone. */
export function parseTidyAnswer(answer: string): MemoryText | null {
  const text = withoutFences(answer)
  const json = jsonIn(text) ?? jsonBetween(text, '{}')
  if (isRecord(json) && typeof json.body === 'string') return { body: json.body, description: asText(json.description) }
  return /^ *[-*] /m.test(text) && !text.includes('{') ? { body: text, description: '' } : null
}

/** A rewrite that grew has made things up, and one that shrank too much has lost some. */
export function isAcceptableTidy(chunk: string, rewrite: string): boolean {
  const [before, after] = [countFactLines(chunk), countFactLines(rewrite)]
  const fewest = before >= 6 ? Math.ceil(before / 4) : 1
  const echoesQuestion = /<\/?(file|other_memory_files)\b/i.test(rewrite)
  return after >= fewest && after <= before && rewrite.trim().length <= chunk.length * 1.05 + 80 && !echoesQuestion
}
