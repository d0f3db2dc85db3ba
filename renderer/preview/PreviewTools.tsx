import { createContext, type ReactNode, use } from 'react'
import { createPortal } from 'react-dom'

/** The place for them in the panel's head. */
export const ToolSlot = createContext<HTMLElement | null>(null)

/** How a file is looked at: its zoom, or another form. */
export function PreviewTools({ children }: { children: ReactNode }) {
  const slot = use(ToolSlot)
  return slot && createPortal(children, slot)
}
