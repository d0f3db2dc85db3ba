import { readFileSync } from 'node:fs'
import { parseSrt } from '../../../shared/media/srt'
import type { SubtitleCue } from '../../../shared/tools/tool-cards'
import { decodeTextBytes } from '../../shell/disk/text-encoding'

/** As the user has corrected them, or as another program wrote them. */
export function readSubtitles(path: string): SubtitleCue[] {
  const text = decodeTextBytes(readFileSync(path))
  const cues = parseSrt(/^\[Events\]/im.test(text) ? srtOfStyled(text) : text)
  return oneAtATime(cues.sort((a, b) => a.start - b.start))
}

/** Files in two languages have two lines for the same time. */
function oneAtATime(cues: SubtitleCue[]): SubtitleCue[] {
  const shown: SubtitleCue[] = []
  for (const cue of cues) {
    const last = shown.at(-1)
    if (last?.start === cue.start && last.end === cue.end) last.text += `\n${cue.text}`
    else shown.push({ ...cue })
  }
  return shown
}

/** Of an ASS or SSA file, without its styles and drawings. */
function srtOfStyled(file: string): string {
  const lines = file.matchAll(/^Dialogue:[^,]*,([^,]*),([^,]*),(?:[^,]*,){6}(?!.*\{[^}]*\\p[1-9])(.*)$/gim)
  return Array.from(lines, ([, start, end, text = '']) => {
    const words = text.replace(/\{[^}]*\}/g, '').replace(/\\h/g, ' ')
    return `${start} --> ${end}\n${words.replace(/(?:\\n)+/gi, '\n')}`
  }).join('\n\n')
}
