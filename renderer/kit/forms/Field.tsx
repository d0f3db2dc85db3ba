import { type ReactNode, useId } from 'react'
import { SettingLabel } from './setting-label'
import './Field.css'

interface FieldProps {
  label: ReactNode
  /** Beside the label, such as a link that helps with the field. */
  aside?: ReactNode
  hint?: ReactNode
  children: ReactNode
}

/** A control of a form, below its label. */
export function Field({ label, aside, hint, children }: FieldProps) {
  const labelId = useId()
  return (
    <div className="field">
      <div className="field-label">
        <span id={labelId}>{label}</span>
        {aside}
      </div>
      <SettingLabel value={labelId}>{children}</SettingLabel>
      {hint && <p className="field-hint">{hint}</p>}
    </div>
  )
}
