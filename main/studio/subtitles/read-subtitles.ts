import { readFileSync } from 'node:fs'
import { parseSrt } from '../../../shared/media/srt'
import type { SubtitleCue } from '../../../shared/tools/tool-cards'
import { decodeTextBytes } from '../../shell/disk/text-encoding'

/** As the user has corrected them, or as another program wrote them. */
export function readSubtitles(path: string): SubtitleCue[] {
  return parseSrt(decodeTextBytes(readFileSync(path)))
}
