import type { ComponentProps } from 'react'
import { classNames } from './class-names'
import './Button.css'

interface ButtonProps extends ComponentProps<'button'> {
  variant?: 'primary' | 'secondary' | 'ghost' | 'danger'
  size?: 'md' | 'sm'
  /** Shows a spinner and takes no clicks. */
  loading?: boolean
}

export function Button({
  variant = 'secondary',
  size = 'md',
  loading = false,
  disabled = false,
  className,
  children,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      disabled={disabled || loading}
      className={classNames('btn', `btn-${variant}`, size === 'sm' && 'btn-sm', loading && 'loading', className)}
    >
      {loading && <span className="spin" />}
      {children}
    </button>
  )
}
