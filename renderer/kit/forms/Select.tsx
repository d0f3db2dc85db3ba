/*
 * Shows the chosen option on a button and lists the others in a Popover whose items are radio
 * items of a menu. The open state lives here, while the value belongs to the parent: a choice is
 * only reported, and the label changes once a new value comes in. Keys in the open list are
 * handled by walkMenu, shared with Menu.
 */
import { type CSSProperties, use, useId, useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../class-names'
import { CheckIcon, DownIcon } from '../icons'
import { walkMenu } from '../layers/Menu'
import { Popover } from '../layers/Popover'
import { GlideHighlight } from '../motion/GlideHighlight'
import { SettingLabel } from './setting-label'
import './Select.css'

export interface SelectOption<Value = string> {
  value: Value
  label: string
  /** A small second line. */
  desc?: string
}

interface SelectProps<Value> {
  value: Value
  options: SelectOption<Value>[]
  /**
   * NoInfer leaves Value to be inferred from value and options, so the handler is checked against
   * them and can't widen the type.
   */
  onChange(value: NoInfer<Value>): void
  className?: string
}

export function Select<Value extends string>({ value, options, onChange, className }: SelectProps<Value>) {
  const [open, setOpen] = useState(false)
  // State rather than a ref: setting it draws again, so Popover receives the real element as its
  // anchor instead of null.
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  const id = useId()
  const label = use(SettingLabel)
  // Undefined when no option matches; then the placeholder is shown and no item is checked.
  const chosen = options.find(option => option.value === value)
  const choose = (option: SelectOption<Value>) => {
    setOpen(false)
    onChange(option.value)
  }
  return (
    <>
      <button
        ref={setButton}
        type="button"
        id={id}
        aria-labelledby={label && `${label} ${id}`}
        aria-haspopup="menu"
        aria-expanded={open}
        className={classNames('select', open && 'open', className)}
        onClick={() => setOpen(!open)}
        onKeyDown={event => {
          if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
          // Keeps the arrow key from scrolling the page as well.
          event.preventDefault()
          setOpen(true)
        }}
      >
        <span className={classNames('select-label', !chosen && 'empty')}>{chosen?.label ?? translate('请选择')}</span>
        <DownIcon className="select-caret" weight="bold" />
      </button>
      <Popover anchor={button} open={open} onClose={() => setOpen(false)}>
        <div className="menu select-menu" role="menu" style={{ minWidth: button?.offsetWidth }} onKeyDown={walkMenu}>
          {options.map((option, index) => (
            <button
              key={option.value}
              type="button"
              role="menuitemradio"
              aria-checked={option === chosen}
              className={classNames('menu-item', option === chosen && 'selected')}
              style={{ '--i': index } as CSSProperties}
              onClick={() => choose(option)}
            >
              <span className="menu-label">
                {option.label}
                {option.desc && <small>{option.desc}</small>}
              </span>
              {option === chosen && <CheckIcon className="menu-check" weight="bold" />}
            </button>
          ))}
          <GlideHighlight item=".menu-item" />
        </div>
      </Popover>
    </>
  )
}
