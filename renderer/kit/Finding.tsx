/*
 * Draws one line of text behind an icon; `kind` picks both icon and CSS class, so the two can't
 * disagree.
 */
import { DoneIcon, ErrorIcon, WarningIcon } from './icons'
import './Finding.css'

const icons = { good: DoneIcon, warn: WarningIcon, bad: ErrorIcon }

/** A line of what a check has found. */
export function Finding({ kind, text, role }: { kind: keyof typeof icons; text: string; role?: 'status' }) {
  const Icon = icons[kind]
  return (
    <p className={`finding ${kind}`} role={role}>
      <Icon weight="fill" />
      {text}
    </p>
  )
}
