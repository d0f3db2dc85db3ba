import type { ReactNode } from 'react'
import { translate } from '../../../shared/texts/translate'
import { IconButton } from '../IconButton'
import { CloseIcon } from '../icons'

interface ModalHeadProps {
  icon?: ReactNode
  title: string
  closeTip?: string
  /** Something is being done that the dialog must stay for. */
  locked?: boolean
  onClose(): void
  /** Buttons before the one that closes. */
  children?: ReactNode
}

/** The title of a dialog, which also names it, and the button that closes it. */
export function ModalHead({ icon, title, closeTip = translate('关闭'), locked, onClose, children }: ModalHeadProps) {
  return (
    <div className="modal-head">
      {icon}
      <h2 className="ell">{title}</h2>
      {children}
      <IconButton tip={closeTip} disabled={locked} onClick={onClose}>
        <CloseIcon />
      </IconButton>
    </div>
  )
}
