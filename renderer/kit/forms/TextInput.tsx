import { type ComponentProps, use } from 'react'
import { classNames } from '../class-names'
import { SettingLabel } from './setting-label'

interface TextInputProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  value: string
  onChange(text: string): void
  /** The Enter key, unless it belongs to an input method. It doesn't reach a form around the field. */
  onEnter?(): void
}

/** A text field; in a setting row, the row's label names it. */
export function TextInput({ onChange, onEnter, onKeyDown, className, ...rest }: TextInputProps) {
  return (
    <input
      type="text"
      aria-labelledby={use(SettingLabel)}
      {...rest}
      className={classNames('input', className)}
      onChange={event => onChange(event.target.value)}
      onKeyDown={event => {
        onKeyDown?.(event)
        if (!onEnter || event.key !== 'Enter' || event.nativeEvent.isComposing) return
        event.preventDefault()
        onEnter()
      }}
    />
  )
}
