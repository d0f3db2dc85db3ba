import { type ComponentProps, use } from 'react'
import { classNames } from './class-names'
import { SettingLabel } from './setting-label'

interface TextInputProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  value: string
  onChange(text: string): void
}

/** A text field; in a setting row, the row's label names it. */
export function TextInput({ onChange, className, ...rest }: TextInputProps) {
  return (
    <input
      type="text"
      aria-labelledby={use(SettingLabel)}
      {...rest}
      className={classNames('input', className)}
      onChange={event => onChange(event.target.value)}
    />
  )
}
