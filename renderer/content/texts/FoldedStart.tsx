import { formatCompact } from '../../../shared/basics/format'
import { translate } from '../../../shared/texts/translate'
import { IconButton } from '../../kit/IconButton'
import { CloseIcon, FileIcon } from '../../kit/icons'
import './FoldedStart.css'

/** A field lays out all of its text again at every key press, which takes a second for each million characters. */
export const mostInField = 120_000
const shownEnd = 2000

/** Of a text that is too long for a field, the end stays in it. `folded` and `text` together are the whole. */
export function foldStart(whole: string): { folded: string; text: string } {
  if (whole.length <= mostInField) return { folded: '', text: whole }
  const text = whole.slice(-shownEnd).replace(/^[\udc00-\udfff]/, '')
  return { folded: whole.slice(0, -text.length), text }
}

/** Stands above a field for the beginning of its text. */
export function FoldedStart({ folded, onRemove }: { folded: string; onRemove(): void }) {
  if (!folded) return null
  return (
    <p className="folded-start">
      <FileIcon />
      <span className="ell">{folded.slice(0, 60)}…</span>
      <small role="status">{translate('前面 {0} 字已收起，会一起发送', formatCompact(folded.length))}</small>
      <IconButton size="sm" tip={translate('删掉收起的部分')} onClick={onRemove}>
        <CloseIcon />
      </IconButton>
    </p>
  )
}
