import type { ComponentProps } from 'react'
import { classNames } from './class-names'
import './IconButton.css'

interface IconButtonProps extends ComponentProps<'button'> {
  /** What the icon stands for: tooltip and name for assistive technology. */
  tip: string
  size?: 'md' | 'sm'
  active?: boolean
}

export function IconButton({ tip, size = 'md', active = false, className, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={tip}
      data-tip={tip}
      {...rest}
      className={classNames('icon-btn', size === 'sm' && 'sm', active && 'active', className)}
    />
  )
}
