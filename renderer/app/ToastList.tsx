/*
 * Draws the toasts of the state in their order, through a portal into the body, so that no element
 * of the app can clip or cover them by its own stacking. How long a toast stays is not decided
 * here: buttons only call `dismissToast`.
 */
import { createPortal } from 'react-dom'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { IconButton } from '../kit/IconButton'
import { CloseIcon, DoneIcon, ErrorIcon, InfoIcon } from '../kit/icons'
import { dismissToast, type Toast, useStore } from '../state'
import './ToastList.css'

/**
 * Needs an entry for each kind of toast, as the kind is looked up without a fallback.
 */
const icons = { info: InfoIcon, success: DoneIcon, error: ErrorIcon }

/** Short messages at the top of the window, above everything else. */
export function ToastList() {
  const toasts = useStore(state => state.toasts)
  return createPortal(
    <div className="toasts" role="status">
      {toasts.map(toast => (
        <ToastPill key={toast.id} toast={toast} />
      ))}
    </div>,
    document.body,
  )
}

/**
 * A toast with `leaving` set is still in the list and only gets a class for its exit. `again`
 * serves as the key of the icon: going from 0 to 1 mounts a new icon, while the pill itself stays.
 */
function ToastPill({ toast: { id, text, kind, action, closable, again = 0, leaving } }: { toast: Toast }) {
  const KindIcon = icons[kind]
  return (
    <div className={classNames('toast', kind, leaving && 'leaving', action && 'has-act')}>
      {/* Said again, the icon pops up anew. */}
      <KindIcon key={again} className="toast-icon" weight="fill" />
      <span className="toast-text">{text}</span>
      {action && (
        <button
          type="button"
          className="toast-act"
          onClick={() => {
            // The action goes first; should it throw, the toast is not dismissed.
            action.run()
            dismissToast(id)
          }}
        >
          {action.label}
        </button>
      )}
      {closable && (
        <IconButton size="sm" tip={translate('关闭')} onClick={() => dismissToast(id)}>
          <CloseIcon />
        </IconButton>
      )}
    </div>
  )
}
