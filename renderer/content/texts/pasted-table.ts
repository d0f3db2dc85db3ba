import type { ClipboardEvent } from 'react'

/** Whether words typed behind a text would stand in the last cell of a table, as spreadsheets put it on the clipboard. */
export function endsInTable(text: string): boolean {
  const [above, last] = text.split('\n').slice(-2)
  const cells = last?.trim() ? last.split('\t').length : 0
  return cells > 1 && above?.split('\t').length === cells
}

/** What is typed behind a pasted table gets a line of its own. */
export function endPastedTable(event: ClipboardEvent<HTMLTextAreaElement>): void {
  if (event.defaultPrevented || !endsInTable(event.clipboardData.getData('text/plain'))) return
  event.currentTarget.addEventListener('input', () => document.execCommand('insertText', false, '\n'), { once: true })
}
