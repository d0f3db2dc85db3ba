import type { RefObject } from 'react'
import { scrollBehavior } from '../../kit/motion/motion'
import { useWindowKeys } from '../../kit/use-window-keys'
import { workflowAction } from '../../state'
import {
  agentOrder,
  back,
  enter,
  type Move,
  type Order,
  pauseOrder,
  runAtHand,
  type Scene,
  stopOrder,
  workflowFilters,
} from './place'

/** What a key does. Nothing: it is left to others. */
type KeyAnswer = { move?: Move; order?: Order; scroll?: number } | false | undefined

const keys: Record<string, (scene: Scene) => KeyAnswer> = {
  // With nothing to go back to, the dialog takes it and closes.
  Escape: scene => back(scene) && { move: back(scene) },
  ArrowLeft: scene => ({ move: back(scene) }),
  ArrowRight: scene => ({ move: enter(scene) }),
  Enter: scene => ({ move: enter(scene) }),
  ArrowDown: ({ cursor, count }) => count > 0 && { move: { cursor: Math.min(cursor + 1, count - 1) } },
  ArrowUp: ({ cursor, count }) => count > 0 && { move: { cursor: Math.max(cursor - 1, 0) } },
  j: () => ({ scroll: 80 }),
  k: () => ({ scroll: -80 }),
  f: ({ level, filter }) => {
    const next = workflowFilters[workflowFilters.indexOf(filter) + 1] ?? 'all'
    return level === 'phase' && { move: { filter: next, cursor: 0 } }
  },
  p: scene => pauseOrder(scene) && { order: pauseOrder(scene) },
  x: scene => ({ order: stopOrder(scene) }),
  r: scene => ({ order: agentOrder(scene, 'restart-agent') }),
  s: scene => {
    const run = runAtHand(scene)
    return run && { move: { runId: run.id, saveOpen: run.id !== scene.runId || !scene.saveOpen } }
  },
}

/** The dialog is worked by keys wherever its focus is. `main` is the part of it that scrolls. */
export function useProgressKeys(scene: Scene, go: (move: Move) => void, main: RefObject<HTMLElement | null>): void {
  const onKeyDown = (event: KeyboardEvent) => {
    const answer = isForDialog(event, main.current) && keys[event.key]?.(scene)
    if (!answer) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (answer.move) go(answer.move)
    // Held down, the key would stop one agent and then the whole run.
    if (answer.order && !event.repeat) void workflowAction(...answer.order)
    if (answer.scroll) main.current?.scrollBy({ top: answer.scroll, behavior: scrollBehavior() })
  }
  useWindowKeys(onKeyDown, { capture: true })
}

function isForDialog({ key, target, ctrlKey, metaKey, altKey }: KeyboardEvent, main: HTMLElement | null): boolean {
  const topmost = [...document.querySelectorAll('.modal-root.in')].at(-1)
  if (ctrlKey || metaKey || altKey || !topmost?.contains(main)) return false
  if (!(target instanceof Element)) return true
  // A control that the user went to keeps the keys that work it.
  if (key === 'Enter' && target.matches('button, a')) return false
  if (key.startsWith('Arrow') && target.closest('[role="radiogroup"]')) return false
  return !target.matches('input, textarea')
}
