import type { KeyboardEvent } from 'react'

const steps: Record<string, number> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }

/** The control that an arrow key, Home or End leads to from the focused one; around at the ends. */
export function controlByKey(key: string, controls: Iterable<HTMLElement>): HTMLElement | undefined {
  const usable = [...controls].filter(control => !control.matches(':disabled'))
  if (key === 'Home') return usable[0]
  if (key === 'End') return usable.at(-1)
  const step = steps[key]
  if (step === undefined) return undefined
  const at = usable.findIndex(control => control.matches(':focus'))
  if (at === -1) return step > 0 ? usable[0] : usable.at(-1)
  return usable[(at + step + usable.length) % usable.length]
}

/** Key handler of a group of buttons of which one is chosen: the one that a key leads to is pressed at once. */
export function chooseByKey(event: KeyboardEvent<HTMLElement>): void {
  const next = controlByKey(event.key, event.currentTarget.querySelectorAll('button'))
  if (!next) return
  event.preventDefault()
  next.focus()
  next.click()
}
