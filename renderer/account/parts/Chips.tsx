import { type ComponentProps, type ReactNode, use } from 'react'
import { classNames } from '../../kit/class-names'
import { SettingLabel } from '../../kit/forms/setting-label'
import './Chips.css'

/** Choices side by side. Without a label of their own they go by that of their row or field. */
export function Chips({ label, children }: { label?: string; children: ReactNode }) {
  const fieldLabel = use(SettingLabel)
  return (
    <fieldset className="chips" aria-label={label} aria-labelledby={label ? undefined : fieldLabel}>
      {children}
    </fieldset>
  )
}

export function Chip({ on, ...rest }: { on: boolean } & ComponentProps<'button'>) {
  return <button type="button" aria-pressed={on} className={classNames('chips-item', on && 'on')} {...rest} />
}
