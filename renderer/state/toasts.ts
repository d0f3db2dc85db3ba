import { randomId } from '../../shared/basics/random-id'
import { cleanIpcError } from './ipc'
import type { Toast, ToastKind } from './renderer-state'
import { getStoreState, setStoreState } from './renderer-store'

/** Time for the way out. */
const exitMs = 280

/**
 * What came while the user was away is told all at once, and must not cover the message box: each may take two lines.
 * The chats still hold that news, whereas what any other notice offers may stand nowhere else.
 */
const mostAboutChats = 3

const timers = new Map<string, ReturnType<typeof setTimeout>[]>()

/** Shows a message. One that is shown already keeps its toast, for another full life. */
export function showToast(
  text: string,
  kind: ToastKind = 'info',
  { action, of, life = kind === 'error' ? 4200 : 2600 }: Pick<Toast, 'action' | 'of'> & { life?: number } = {},
): void {
  const same = getStoreState().toasts.find(
    toast =>
      !toast.leaving &&
      toast.text === text &&
      toast.kind === kind &&
      toast.of === of &&
      (of !== undefined || (!action && !toast.action)), // what one text offers to undo may differ
  )
  const id = same?.id ?? randomId(8)
  if (same) changeToast(id, { again: (same.again ?? 0) + 1 })
  else
    setStoreState(({ toasts }) => ({
      toasts: [
        ...toasts,
        { id, text, kind, ...(action && { action }), ...(of && { of }), ...(life >= 10_000 && { closable: true }) },
      ],
    }))
  endAfter(id, life)
  const aboutChats = getStoreState().toasts.filter(({ of, leaving }) => of && !leaving)
  for (const oldest of aboutChats.slice(0, -mostAboutChats)) dismissToast(oldest.id)
}

/** Tells why something went wrong, where the screen has no place for that. */
export function showFailure(error: unknown): void {
  showToast(cleanIpcError(error), 'error')
}

export function dismissToast(id: string): void {
  changeToast(id, { leaving: true })
  endAfter(id, exitMs)
}

export function dismissToastsOf(convId: string): void {
  for (const { id, of } of getStoreState().toasts) if (of === convId) dismissToast(id)
}

function endAfter(id: string, life: number): void {
  for (const timer of timers.get(id) ?? []) clearTimeout(timer)
  timers.set(id, [
    setTimeout(() => changeToast(id, { leaving: true }), life - exitMs),
    setTimeout(() => {
      timers.delete(id)
      setStoreState(({ toasts }) => ({ toasts: toasts.filter(toast => toast.id !== id) }))
    }, life),
  ])
}

function changeToast(id: string, change: Partial<Toast>): void {
  setStoreState(({ toasts }) => ({
    toasts: toasts.map(toast => (toast.id === id ? { ...toast, ...change } : toast)),
  }))
}
