/*
 * A button that acts as a switch without state of its own: a click reports the opposite of
 * checked.
 */
import { type ComponentProps, use } from 'react'
import { classNames } from '../class-names'
import { SettingLabel } from './setting-label'
import './Switch.css'

interface SwitchProps extends Omit<ComponentProps<'button'>, 'onChange' | 'className'> {
  checked: boolean
  onChange(checked: boolean): void
  size?: 'md' | 'sm'
}

/**
 * Props in rest may replace type and aria-labelledby, but not the role, state, class or click
 * handler set after them.
 */
export function Switch({ checked, onChange, size = 'md', ...rest }: SwitchProps) {
  return (
    <button
      type="button"
      aria-labelledby={use(SettingLabel)}
      {...rest}
      role="switch"
      aria-checked={checked}
      className={classNames('switch', checked && 'on', size === 'sm' && 'sm')}
      onClick={() => onChange(!checked)}
    >
      <span className="switch-knob" />
    </button>
  )
}
