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
  className,
  onClick,
  children,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      aria-disabled={loading || undefined} // truly disabled, it would lose the focus, and Tab start over
      onClick={loading ? undefined : onClick}
      className={classNames('btn', `btn-${variant}`, size === 'sm' && 'btn-sm', loading && 'loading', className)}
    >
      {loading && <span className="spin" />}
      {children}
    </button>
  )
}
