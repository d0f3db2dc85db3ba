/*
 * Draws a dialog's head with its title and a close button, holding no state and leaving the
 * closing to onClose.
 */
import { translate } from '../../../shared/texts/translate'
import { IconButton } from '../../kit/IconButton'
import { CloseIcon } from '../../kit/icons'

export function DialogHead({ title, onClose }: { title: string; onClose(): void }) {
  return (
    <div className="modal-head">
      <h2 className="ell">{title}</h2>
      <IconButton tip={translate('关闭')} onClick={onClose}>
        <CloseIcon />
      </IconButton>
    </div>
  )
}
