import { readFileSync } from 'node:fs'
import { parseSrt } from '../../../shared/media/srt'
import type { SubtitleCue } from '../../../shared/tools/tool-cards'
import { decodeTextBytes } from '../../shell/disk/text-encoding'

/** As the user has corrected them, or as another program wrote them. */
export function readSubtitles(path: string): SubtitleCue[] {
  const text = decodeTextBytes(readFileSync(path))
  const cues = parseSrt(/^\s*\[Events\]/im.test(text) ? srtOfStyled(text) : text)
  return oneAtATime(cues.sort((a, b) => a.start - b.start))
}

/**
 * A picture shows one text at a time. Files in two languages have two lines for the same time, and those of films have
 * signs and songs while somebody speaks.
 */
function oneAtATime(cues: SubtitleCue[]): SubtitleCue[] {
  for (const [i, { start, end }] of cues.entries()) {
    const last = cues[i - 1]
    if (last && last.end > start && last.end - start < shortest && last.end < end) last.end = start
  }
  const times = [...new Set(cues.flatMap(({ start, end }) => [start, end]))].sort((a, b) => a - b)
  const shown: SubtitleCue[] = []
  let [next, showing] = [0, [] as SubtitleCue[]]
  for (const [i, start] of times.entries()) {
    const first = next
    while ((cues[next]?.start ?? Number.POSITIVE_INFINITY) <= start) next++
    showing = [...showing, ...cues.slice(first, next)].filter(({ end }) => end > start)
    // Some programs draw a sign in layers, each with the same words.
    const rows = new Set(showing.flatMap(({ text }) => text.split('\n')))
    if (rows.size > 0) shown.push({ start, end: times[i + 1] ?? start, text: [...rows].join('\n') })
  }
  return shown
}

/** Seconds. Lines that overlap by less are meant to follow each other. */
const shortest = 0.2

/** Of an ASS or SSA file, without its styles and drawings. */
function srtOfStyled(file: string): string {
  const lines = file.matchAll(/^[ \t]*Dialogue:[^,]*,([^,]*),([^,]*),(?:[^,]*,){6}(?!.*\{[^}]*\\p[1-9])(.*)$/gim)
  return Array.from(lines, ([, start, end, text = '']) => {
    const words = text.replace(/\{[^}]*\}/g, '').replace(/\\h/g, ' ')
    return `${start} --> ${end}\n${words.replace(/(?:\\n)+/gi, '\n')}`
  }).join('\n\n')
}
