import type { ReactNode } from 'react'
import { translate } from '../../shared/texts/translate'
import { IconButton } from '../kit/IconButton'
import { LeftIcon, RightIcon } from '../kit/icons'

interface VersionSwitchProps {
  /** The one that is shown, from 0. */
  place: number
  count: number
  disabled: boolean
  onSwitch(place: number): void
}

/** Goes through what has stood in the same place of a conversation: "‹ 2/3 ›". */
export function VersionSwitch({ place, count, disabled, onSwitch }: VersionSwitchProps) {
  const buttonTo = (next: number, tip: string, icon: ReactNode) => {
    const isThere = next >= 0 && next < count
    return (
      <IconButton
        tip={tip}
        size="sm"
        disabled={disabled}
        aria-disabled={!isThere} // truly disabled, it would lose the focus when the last version is reached
        onClick={() => isThere && onSwitch(next)}
      >
        {icon}
      </IconButton>
    )
  }
  return (
    <span className="variant-switch num">
      {buttonTo(place - 1, translate('上一个版本'), <LeftIcon weight="bold" />)}
      {place + 1}/{count}
      {buttonTo(place + 1, translate('下一个版本'), <RightIcon weight="bold" />)}
    </span>
  )
}
