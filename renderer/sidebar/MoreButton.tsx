import type { MouseEvent, Ref } from 'react'
import { translate } from '../../shared/texts/translate'
import { MoreIcon } from '../kit/icons'

interface MoreButtonProps {
  /** The menu is placed beside it. */
  ref: Ref<HTMLButtonElement>
  open: boolean
  onToggle(open: boolean): void
}

/** Opens the menu of a row. */
export function MoreButton({ ref, open, onToggle }: MoreButtonProps) {
  return (
    <button
      ref={ref}
      type="button"
      className="row-act"
      aria-label={translate('更多')}
      aria-haspopup="menu"
      aria-expanded={open}
      onClick={() => onToggle(!open)}
    >
      <MoreIcon weight="bold" />
    </button>
  )
}

/** For a right click on the row. Without it, what is selected in the chat would bring up a menu of its own. */
export const byRightClick = (open: MoreButtonProps['onToggle']) => (event: MouseEvent) => {
  event.preventDefault()
  open(true)
}
