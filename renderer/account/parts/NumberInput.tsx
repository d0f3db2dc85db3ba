import type { ComponentProps } from 'react'
import { classNames } from '../../kit/class-names'
import { TextInput } from '../../kit/forms/TextInput'
import './NumberInput.css'

interface NumberInputProps extends ComponentProps<typeof TextInput> {
  /** The field's name, where the label around it doesn't say it. */
  label?: string
  /** Units that stand in the field: "¥", "%". */
  before?: string
  after?: string
  /** Other characters are dropped as they are typed. */
  only?: keyof typeof dropped
}

const dropped = { digits: /\D/g, decimals: /[^\d.]/g }

/** A small field for a number, which stays a text until someone reads it. */
export function NumberInput({ label, before, after, only, className, onChange, ...rest }: NumberInputProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: TextInput is one
    <label className={classNames('number-input', className)}>
      {before && <span aria-hidden>{before}</span>}
      <TextInput
        inputMode={only === 'digits' ? 'numeric' : 'decimal'}
        autoComplete="off"
        {...(label && { 'aria-label': label, 'aria-labelledby': undefined })}
        {...rest}
        onChange={text => onChange(only ? text.replace(dropped[only], '') : text)}
      />
      {after && <span aria-hidden>{after}</span>}
    </label>
  )
}
