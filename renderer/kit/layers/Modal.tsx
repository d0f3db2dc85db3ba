import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { classNames } from '../class-names'
import { Guard } from '../Guard'
import { useLinger } from '../motion/use-linger'
import { useLayer } from './layers'
import './Modal.css'

interface ModalProps {
  open: boolean
  /** Asked by Escape and by a press on the backdrop. */
  onClose(): void
  className?: string
  /** The name of one that has no heading. */
  label?: string
  /** Near the top of the window instead of in the middle. */
  top?: boolean
  children: ReactNode
}

/** A dialog over the dimmed window, named by its heading. It gets the focus unless a field in it takes it. */
export function Modal(props: ModalProps) {
  const drawn = useLinger(props.open, 220)
  return drawn && createPortal(<Dialog {...props} />, document.body)
}

function Dialog({ open, onClose, className, label, top = false, children }: ModalProps) {
  const box = useRef<HTMLDivElement>(null)
  useLayer({ open, kind: 'modal', panel: box, close: onClose })

  useLayoutEffect(() => {
    const name = label ?? box.current?.querySelector('h1, h2, h3')?.textContent
    if (name) box.current?.setAttribute('aria-label', name)
  })

  return (
    <div className={classNames('modal-root', open ? 'in' : 'out', top && 'top')}>
      <div ref={box} data-layer role="dialog" aria-modal tabIndex={-1} className={classNames('modal', className)}>
        <Guard>{children}</Guard>
      </div>
    </div>
  )
}
