/*
 * Works out the frame size from the output's wishes and the first clip. Open sides follow from the
 * aspect, or from the clip's ratio where the text can't be parsed; then the size is held to the
 * pixel limit and made even.
 */
import type { EditOutput } from '../../../shared/studio/edit-spec'
import { evenSize, scaleWithin } from '../../../shared/studio/jobs'
import type { Size } from '../picture/canvas'
import type { ClipVisual } from '../picture/timeline'

/** What the model left open follows from the first clip. */
export function outputSize(output: EditOutput, first?: Pick<ClipVisual, 'kind' | 'width' | 'height'>): Size {
  // With || a size of 0 counts as unknown too.
  const reference = { width: first?.width || 1920, height: first?.height || 1080 }
  const ratio = parseAspect(output.aspect) ?? reference.width / reference.height
  const cap = output.format === 'gif' ? 640 : first?.kind === 'image' ? 1920 : Number.POSITIVE_INFINITY
  const longer = Math.min(cap, Math.max(reference.width, reference.height))
  // A 1920 × 1080 clip at 4:5 has a longer side of 1920, so the width is 1920 × 0.8 = 1536 and the
  // height 1920.
  const width = output.width ?? (output.height ? output.height * ratio : longer * Math.min(1, ratio))
  const height = output.height ?? width / ratio
  const scale = scaleWithin(width, height, 3840 * 2160)
  return { width: evenSize(Math.max(64, width * scale)), height: evenSize(Math.max(64, height * scale)) }
}

/** "16:9", "2.39 / 1", "4x5" */
function parseAspect(text = ''): number | undefined {
  const [, width, height] = text.match(/^\s*(\d+(?:\.\d+)?)\s*[:/x×]\s*(\d+(?:\.\d+)?)\s*$/) ?? []
  return Number(width) > 0 && Number(height) > 0 ? Number(width) / Number(height) : undefined
}
