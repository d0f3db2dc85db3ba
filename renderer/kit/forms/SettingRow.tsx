import { type ReactNode, useId } from 'react'
import { classNames } from '../class-names'
import { SettingLabel } from './setting-label'
import './SettingRow.css'

interface SettingsSectionProps {
  title?: ReactNode
  desc?: ReactNode
  /** Buttons beside the title, for the card as a whole. */
  actions?: ReactNode
  children: ReactNode
}

/** A card of setting rows under its title. */
export function SettingsSection({ title, desc, actions, children }: SettingsSectionProps) {
  const heading = title && <h4>{title}</h4>
  return (
    <section className="s-section">
      {actions ? (
        <div className="s-head">
          {heading}
          {actions}
        </div>
      ) : (
        heading
      )}
      {desc && <p className="s-desc">{desc}</p>}
      <div className="s-card">{children}</div>
    </section>
  )
}

interface SettingRowProps {
  label: ReactNode
  hint?: ReactNode
  /** The control stands below the text instead of beside it. */
  stack?: boolean
  children?: ReactNode
}

export function SettingRow({ label, hint, stack = false, children }: SettingRowProps) {
  const labelId = useId()
  return (
    <div className={classNames('s-row', stack && 'stack', isLong(hint) && 'long')}>
      <div className="s-row-text">
        <span className="s-label" id={labelId}>
          {label}
        </span>
        {hint && <span className="s-hint">{hint}</span>}
      </div>
      {children && (
        <div className="s-control">
          <SettingLabel value={labelId}>{children}</SettingLabel>
        </div>
      )}
    </div>
  )
}

/** More than a line in the whole width of the card; Chinese characters take the room of two letters. */
function isLong(hint: ReactNode): boolean {
  return typeof hint === 'string' && hint.length + (hint.match(/[\u2e80-\uffef]/g)?.length ?? 0) > 160
}
