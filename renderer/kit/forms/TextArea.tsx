import { type ComponentProps, use } from 'react'
import { classNames } from '../class-names'
import { SettingLabel } from './setting-label'
import './TextArea.css'

interface TextAreaProps extends Omit<ComponentProps<'textarea'>, 'onChange'> {
  value: string
  /** For code, and for what a model will read as it stands. */
  mono?: boolean
  onChange(text: string): void
}

/** A text field of several lines that grows with its text; in a `Field`, the label names it. */
export function TextArea({ onChange, mono = false, rows = 2, className, ...rest }: TextAreaProps) {
  return (
    <textarea
      aria-labelledby={use(SettingLabel)}
      spellCheck={false}
      {...rest}
      style={{ minHeight: rows * 20 + 14 }}
      className={classNames('input text-area', mono && 'mono', className)}
      onChange={event => onChange(event.target.value)}
    />
  )
}
