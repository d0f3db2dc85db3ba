import type { ComponentProps } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from './class-names'
import './IconButton.css'

interface IconButtonProps extends ComponentProps<'button'> {
  /** What the icon stands for: tooltip and name for assistive technology. */
  tip: string
  /** What it is for, where others in a list have the same button. Assistive technology names it, too. */
  of?: string
  size?: 'md' | 'sm'
  active?: boolean
}

export function IconButton({ tip, of, size = 'md', active = false, className, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={of ? translate('{0}：{1}', tip, of) : tip}
      data-tip={tip}
      {...rest}
      className={classNames('icon-btn', size === 'sm' && 'sm', active && 'active', className)}
    />
  )
}
