import { oneLine } from '../../../shared/basics/values'
import type { SubtitleCue } from '../../../shared/tools/tool-cards'

/** After a mark and before a word, but not inside "3.14", "1,000" or "example.com". */
const breaks = /(?<=[，。！？；、!?;])(?! )|(?<=[,.])(?! )(?<!\d,(?=\d)|\w\.(?=\w))|(?= )/

/** The text of each stretch of speech in lines that fit a picture. They share its time by their lengths. */
export function splitSubtitleLines(chunks: { start: number; end: number }[], texts: string[]): SubtitleCue[] {
  return chunks.flatMap(({ start, end }, i) => {
    const lines = linesOf(oneLine(texts[i] ?? ''))
    const letters = lines.join('').length
    const timeAt = (letter: number) => Math.round((start + ((end - start) * letter) / letters) * 1000) / 1000
    let before = 0
    return lines.map(line => {
      before += line.length
      return { start: timeAt(before - line.length), end: timeAt(before), text: line.trim() }
    })
  })
}

function linesOf(text: string): string[] {
  const chinese = /[\u4e00-\u9fff]/.test(text)
  const limit = chinese ? 28 : 84
  if (text.length <= limit) return text ? [text] : []
  const lines: string[] = []
  for (const piece of text.split(breaks)) {
    const line = lines.at(-1)
    // Chinese needs no blanks, except between the foreign words in it.
    const keepsBlank = !chinese || (/[!-~]$/.test(line ?? '') && /^ [!-~]/.test(piece))
    const longer = line + (keepsBlank ? piece : piece.trimStart())
    if (line !== undefined && longer.length <= limit) lines[lines.length - 1] = longer
    else lines.push(piece.trimStart())
  }
  return lines.flatMap(line => line.match(new RegExp(`.{1,${limit}}`, 'gu')) ?? [])
}
