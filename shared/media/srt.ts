/** Subtitle files. */
import { decodeEntities } from '../office/xml'
import type { SubtitleCue } from '../tools/tool-cards'
import { formatSrtTime } from './media-time'

export const isSubtitleFile = (name: string) => /\.(srt|vtt|ass|ssa)$/i.test(name)

export function writeSrt(cues: SubtitleCue[]): string {
  return cues
    .map(({ start, end, text }, i) => `${i + 1}\n${formatSrtTime(start)} --> ${formatSrtTime(end)}\n${text}\n`)
    .join('\n')
}

/** Of WebVTT files too. Blocks without times or without text are passed over. */
export function parseSrt(file: string): SubtitleCue[] {
  const blocks = file
    .replaceAll('\r', '')
    .replace(gapBeforeWords, '$1')
    .split(/\n\s*\n/)
  return blocks.flatMap(block => {
    const lines = block.split('\n').filter(line => line.trim())
    const timing = lines.findIndex(line => line.includes('-->'))
    const [start, end] = lines[timing]?.split('-->') ?? []
    const written = lines.slice(timing + 1).join('\n')
    const text = decodeEntities(written.replace(markup, '').replace(/&(?:nbsp|[lr]rm);/g, ' ')).trim()
    return start !== undefined && end !== undefined && text
      ? { start: secondsIn(start), end: secondsIn(end), text }
      : []
  })
}

/** Captions that a video site has recognised begin with a blank line. After a cue without words the next one follows. */
const gapBeforeWords = /(-->.*\n)(?:[^\S\n]*\n)+(?!(?:.*\n)?.*-->)(?=.*\S)/g

/** "<i>", "</font>", "<v Anna>", "{\\an8}": a picture shows words alone. */
const markup = /<\/?(?:[biuc]|font|ruby|rt|v|lang)\b[^<>]*>|<[\d:.]+>|\{\\[^{}]*\}/gi

function secondsIn(time: string): number {
  const [, hours = 0, minutes = 0, seconds = 0, fraction = ''] = /(?:(\d+):)?(\d+):(\d+)(?:[,.](\d+))?/.exec(time) ?? []
  const whole = Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)
  return (whole * 1000 + Number(fraction.padEnd(3, '0').slice(0, 3))) / 1000
}
