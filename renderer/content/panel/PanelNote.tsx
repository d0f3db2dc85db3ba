import type { ReactNode } from 'react'
import type { Icon } from '../../kit/icons'
import './PanelNote.css'

interface PanelNoteProps {
  icon: Icon
  title?: string
  children: ReactNode
}

/** In the middle of a panel that has nothing to show, and why. */
export function PanelNote({ icon: NoteIcon, title, children }: PanelNoteProps) {
  return (
    <div className="panel-note">
      <NoteIcon />
      {title && <h3>{title}</h3>}
      {children}
    </div>
  )
}
