/*
 * Draws a list of commands as a menu, alone or inside a Popover, and moves the focus through it by
 * key. walkMenu finds its items by their class in the DOM, not from the entries, which is why
 * Select can use it for a list that it draws itself.
 */
import type { CSSProperties, KeyboardEvent, ReactNode } from 'react'
import { controlByKey } from '../arrow-keys'
import { classNames } from '../class-names'
import { CheckIcon } from '../icons'
import { GlideHighlight } from '../motion/GlideHighlight'
import { Popover } from './Popover'
import type { Placement } from './popover-place'
import './Menu.css'

export type MenuEntry =
  | { divider: true }
  | {
      /**
       * Lets a test of divider tell the two shapes apart; without it, reading the field on an
       * entry would be a type error.
       */
      divider?: false
      label: ReactNode
      icon?: ReactNode
      /** Short text at the right, such as a key. */
      hint?: string
      /**
       * Undefined makes a plain command. False still makes a checkbox item, only without the check
       * icon.
       */
      checked?: boolean
      danger?: boolean
      disabled?: boolean
      /** The menu stays, and shows what the click changed. */
      staysOpen?: boolean
      onClick?(): void
    }

interface MenuProps {
  items: MenuEntry[]
  onClose(): void
}

export function Menu({ items, onClose }: MenuProps) {
  return (
    <div className="menu" role="menu" onKeyDown={walkMenu}>
      {items.map((item, index) =>
        item.divider ? (
          <hr key={index} className="menu-divider" />
        ) : (
          <button
            key={index}
            type="button"
            {...(item.checked === undefined
              ? { role: 'menuitem' }
              : { role: 'menuitemcheckbox', 'aria-checked': item.checked })}
            disabled={item.disabled}
            className={classNames('menu-item', item.danger && 'danger')}
            style={{ '--i': index } as CSSProperties}
            onClick={() => {
              if (!item.staysOpen) onClose() // first: the command may open a layer of its own
              item.onClick?.()
            }}
          >
            {item.icon && <span className="menu-icon">{item.icon}</span>}
            <span className="menu-label">{item.label}</span>
            {item.hint && <span className="menu-hint">{item.hint}</span>}
            {item.checked && <CheckIcon className="menu-check" weight="bold" />}
          </button>
        ),
      )}
      <GlideHighlight item=".menu-item" />
    </div>
  )
}

/** Key handler of a list of `menu-item` buttons. */
export function walkMenu(event: KeyboardEvent<HTMLElement>): void {
  // Read anew at each key, so items that have come or gone since the last one are taken into
  // account.
  const next = controlByKey(event.key, event.currentTarget.querySelectorAll<HTMLElement>('.menu-item'))
  // A key that leads nowhere keeps its default action, so Enter and Space still click the focused
  // button.
  if (!next) return
  event.preventDefault()
  next.focus()
}

interface MenuPopoverProps extends MenuProps {
  anchor: Element | null
  open: boolean
  placement?: Placement
}

/**
 * One onClose serves both ways out: the popover's own reasons to close and a click on an item
 * without staysOpen.
 */
export function MenuPopover({ anchor, open, onClose, items, placement }: MenuPopoverProps) {
  return (
    <Popover anchor={anchor} open={open} onClose={onClose} placement={placement}>
      <Menu items={items} onClose={onClose} />
    </Popover>
  )
}
