import { basename } from 'node:path'
import { isRecord } from '../../shared/basics/values'
import { writeSrt } from '../../shared/media/srt'
import type { SubtitleCue } from '../../shared/tools/tool-cards'
import type { AttachmentStore } from '../shell'

/** Writes the lines as the user has corrected them over their file. False when that is none, or they are no list. */
export async function saveSubtitleCues(attachments: AttachmentStore, ref: unknown, cues: unknown): Promise<boolean> {
  const path = typeof ref === 'string' && attachments.attachmentPathOfRef(ref)
  if (!path || !/\.srt$/i.test(path) || !Array.isArray(cues)) return false
  await attachments.replaceAttachment(basename(path), writeSrt(cues.flatMap(cueOf).sort((a, b) => a.start - b.start)))
  return true
}

function cueOf(given: unknown): SubtitleCue[] {
  if (!isRecord(given) || typeof given.text !== 'string') return []
  const [start, end] = [secondsOf(given.start), secondsOf(given.end)]
  const text = given.text.trim().replace(/\n\s*\n/g, '\n') // in the file, an empty line would end the cue
  return text && end > start ? [{ start, end, text }] : []
}

function secondsOf(given: unknown): number {
  const seconds = Number(given)
  return Number.isFinite(seconds) ? Math.max(0, seconds) : 0
}
