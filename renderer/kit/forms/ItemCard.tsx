/** The pieces of a settings page that lists things and edits them in place. They stand in a `SettingsSection`. */
import type { KeyboardEvent, ReactNode } from 'react'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../Button'
import { classNames } from '../class-names'
import { IconButton } from '../IconButton'
import { CloseIcon, DeleteIcon, RightIcon } from '../icons'
import { Collapse } from '../motion/Collapse'
import { useLinger } from '../motion/use-linger'
import { useScrollIntoView } from '../use-scroll-into-view'
import './ItemCard.css'

interface ItemCardProps {
  icon: ReactNode
  name: ReactNode
  /** Beside the name: tags, and a `<small>` with facts. */
  marks?: ReactNode
  description?: ReactNode
  /** Why it can't be used. */
  problem?: ReactNode
  /** At the right, outside of what opens the card: a switch, icon buttons. */
  controls?: ReactNode
  className?: string
  open?: boolean
  /** An open card is scrolled into view, but not one that has been open since the page came. */
  still?: boolean
  /** Opens and closes the card. Without this the card does neither. */
  onToggle?(): void
  /** Drawn only while the card is open, so a form in it starts afresh each time. */
  children?: ReactNode
}

/** So long what folds away stays drawn. */
const foldMs = 480

export function ItemCard(props: ItemCardProps) {
  const {
    icon,
    name,
    marks,
    description,
    problem,
    controls,
    className,
    open = false,
    still,
    onToggle,
    children,
  } = props
  const drawn = useLinger(open, foldMs)
  const head = (
    <>
      {icon}
      <span className="item-text">
        <span className="item-name">
          <b className="ell">{name}</b>
          {marks}
        </span>
        {description && <span className="item-about">{description}</span>}
        {problem && <span className="item-problem">{problem}</span>}
      </span>
    </>
  )
  return (
    <div
      ref={useScrollIntoView(open && !still)}
      className={classNames('item-card', open && 'open', Boolean(problem) && 'broken', className)}
    >
      <div className="item-line">
        {onToggle ? (
          <button type="button" className="item-head" aria-expanded={open} onClick={onToggle}>
            {head}
            <RightIcon className="item-caret" weight="bold" />
          </button>
        ) : (
          <div className="item-head">{head}</div>
        )}
        {controls}
      </div>
      {onToggle && (
        <Collapse open={open}>
          {drawn && (
            <div className="item-body" onKeyDown={onEscape(onToggle)}>
              {children}
            </div>
          )}
        </Collapse>
      )}
    </div>
  )
}

interface NewItemProps {
  open: boolean
  title: string
  /** What the form is about. With another, it starts afresh and comes into view again. */
  subject?: string
  onClose(): void
  children: ReactNode
}

/** The form for one more of them. It unfolds below the list and comes into view. */
export function NewItem({ open, subject, ...form }: NewItemProps) {
  const drawn = useLinger(open, foldMs)
  return <Collapse open={open}>{drawn && <NewItemBlock key={subject} {...form} />}</Collapse>
}

function NewItemBlock({ title, onClose, children }: Omit<NewItemProps, 'open'>) {
  return (
    <div ref={useScrollIntoView()} className="item-new" onKeyDown={onEscape(onClose)}>
      <header>
        <b>{title}</b>
        <IconButton size="sm" tip={translate('收起')} onClick={onClose}>
          <CloseIcon />
        </IconButton>
      </header>
      {children}
    </div>
  )
}

/** Escape in a form closes the form, and not the dialog around it. */
function onEscape(close: () => void) {
  return (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || event.nativeEvent.isComposing) return
    event.preventDefault()
    close()
  }
}

/** Stands in for the list: a spinner while it loads, or the words given. */
export function ItemNote({ children }: { children?: ReactNode }) {
  return <p className="item-note">{children ?? <span className="spin" />}</p>
}

/** The buttons under the list. */
export function ItemBar({ children }: { children: ReactNode }) {
  return <div className="item-bar">{children}</div>
}

interface ItemFormProps {
  /** At the left of the last row: what is done to the thing, such as deleting it. */
  aside?: ReactNode
  /** At the right of the last row: what ends the form. */
  actions: ReactNode
  children: ReactNode
}

/** Fields under each other, then their buttons. Fields inside a `.item-fields` share a row. */
export function ItemForm({ aside, actions, children }: ItemFormProps) {
  return (
    <div className="item-form">
      {children}
      <footer>
        {aside}
        <span>{actions}</span>
      </footer>
    </div>
  )
}

export function ItemDeleteButton({ onClick }: { onClick(): void }) {
  return (
    <Button size="sm" variant="ghost" className="danger" onClick={onClick}>
      <DeleteIcon />
      {translate('删除')}
    </Button>
  )
}
