import { useEffect, useRef, useState } from 'react'

/** Puts a text on the clipboard; false when the system refused it. `html`: the same for programs that take formatted text. */
export async function copyText(text: string, html?: string): Promise<boolean> {
  try {
    if (html) {
      const blob = (type: string, content: string) => ({ [type]: new Blob([content], { type }) })
      await navigator.clipboard.write([new ClipboardItem({ ...blob('text/plain', text), ...blob('text/html', html) })])
    } else await navigator.clipboard.writeText(text)
    return true
  } catch {
    return copyFromField(text)
  }
}

/** The old way, for when the window has lost the focus. */
function copyFromField(text: string): boolean {
  const field = document.createElement('textarea')
  field.value = text
  field.style.cssText = 'position:fixed;opacity:0'
  document.body.append(field)
  field.select()
  const copied = document.execCommand('copy')
  field.remove()
  return copied
}

/** So long a button says that it has copied. */
export const copiedMs = 1400

/** A copy action, and whether it was just carried out. */
export function useCopyFlag(ms = copiedMs): [copied: boolean, copy: (text: string, html?: string) => void] {
  const [copied, setCopied] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const copy = async (text: string, html?: string) => {
    if (!(await copyText(text, html))) return
    clearTimeout(timer.current)
    setCopied(true)
    timer.current = setTimeout(() => setCopied(false), ms)
  }
  return [copied, copy]
}
