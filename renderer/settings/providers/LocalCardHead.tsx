import type { ReactNode } from 'react'
import { ChipIcon } from '../../kit/icons'
import './local-cards.css'

interface LocalCardHeadProps {
  title: string
  detail?: ReactNode
  /** Buttons at the right. */
  children?: ReactNode
}

/** The first row of a card about what runs on this computer. */
export function LocalCardHead({ title, detail, children }: LocalCardHeadProps) {
  return (
    <header className="local-head">
      <ChipIcon />
      <div>
        <h4>{title}</h4>
        {detail && <p className="s-hint">{detail}</p>}
      </div>
      {children}
    </header>
  )
}
