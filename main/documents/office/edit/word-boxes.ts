import type { TextPiece } from '../../../../shared/office/text-lines'
import type { Revisions } from './revisions'
import type { Change } from './text-pieces'
import { runLook } from './word-runs'

const drawings = /<mc:AlternateContent\b(?:(?!<mc:AlternateContent\b)[\s\S])*?<\/mc:AlternateContent>/g

/** A box whose whole text goes must go with it: it would stay as an empty one. `now` is what the pieces become; `changes` may bring others. */
export function emptiedBoxes(
  xml: string,
  pieces: readonly TextPiece[],
  now: readonly string[],
  changes: readonly Change[],
  revisions?: Revisions,
): Change[] {
  return Array.from(xml.matchAll(drawings)).flatMap(({ index: start, 0: markup }) => {
    const end = start + markup.length
    const isIn = ({ start: at }: { start: number }) => at > start && at < end
    const hadText = pieces.some(one => isIn(one) && one.text.trim())
    const hasText =
      pieces.some((one, i) => isIn(one) && now[i]?.trim()) ||
      changes.some(one => isIn(one) && /<w:t[\s>]/.test(one.markup))
    // Others may stand beside it in a group.
    if (!hadText || hasText || markup.split('<wps:wsp>').length !== 2 || /<(?:wpg:|pic:|a:blip)/.test(markup)) return []
    const look = runLook(xml, start)
    const gone = revisions && `</w:r>${revisions.mark('del', `<w:r>${look}${markup}</w:r>`)}<w:r>${look}`
    return { start, end, markup: gone ?? '' }
  })
}
