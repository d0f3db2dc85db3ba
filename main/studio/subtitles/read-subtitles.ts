import { readFileSync } from 'node:fs'
import { parseSrt } from '../../../shared/media/srt'
import type { SubtitleCue } from '../../../shared/tools/tool-cards'
import { decodeTextBytes } from '../../shell/disk/text-encoding'

/** As the user has corrected them, or as another program wrote them. */
export function readSubtitles(path: string): SubtitleCue[] {
  const text = decodeTextBytes(readFileSync(path))
  return parseSrt(/^\[Events\]/im.test(text) ? srtOfStyled(text) : text).sort((a, b) => a.start - b.start)
}

/** Of an ASS or SSA file, without its styles and drawings. */
function srtOfStyled(file: string): string {
  const lines = file.matchAll(/^Dialogue:[^,]*,([^,]*),([^,]*),(?:[^,]*,){6}(?!.*\{[^}]*\\p[1-9])(.*)$/gim)
  return Array.from(lines, ([, start, end, text = '']) => {
    const words = text.replace(/\{[^}]*\}/g, '').replace(/\\h/g, ' ')
    return `${start} --> ${end}\n${words.replace(/(?:\\n)+/gi, '\n')}`
  }).join('\n\n')
}
