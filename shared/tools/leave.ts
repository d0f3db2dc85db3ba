/**
 * What the user's word covers. A leave is for what was asked, and for nothing wider; and work never gives other work
 * more leave than it has itself.
 */
import type { ApprovalMode, WorkspaceSettings } from '../settings/settings'

/** How freely some work goes on. A turn gets its terms with its request; agents and timers have them from their makers. */
export interface Terms {
  /** Absent: the mode of the settings, also when it changes. */
  wsMode?: ApprovalMode | undefined
  /** The scheduled task on whose behalf it works. It may do what that task may. */
  taskId?: string | undefined
}

/** An agent's own terms may have become narrower since its request. */
export function termsOf({ request, sub }: { request: Terms; sub?: { agent: { terms: Terms } } | null }): Terms {
  return sub?.agent.terms ?? request
}

type General = Pick<WorkspaceSettings, 'mode'>

/** To be asked for each call, so that a changed setting counts at once. */
export function modeOf(turn: Parameters<typeof termsOf>[0] & { settings: { workspace: General } }): ApprovalMode {
  return termsOf(turn).wsMode ?? turn.settings.workspace.mode
}

const narrowestFirst: readonly ApprovalMode[] = ['ask', 'auto', 'full']

export function isNarrower(mode: ApprovalMode, than: ApprovalMode): boolean {
  return narrowestFirst.indexOf(mode) < narrowestFirst.indexOf(than)
}

/** Terms for work that has to keep to both: its own, and those of the work that tells it what to do. */
export function narrowest(one: Terms, other: Terms, { mode }: General): Terms {
  return {
    wsMode: narrowerMode(one.wsMode, other.wsMode, mode),
    taskId: one.taskId === other.taskId ? one.taskId : undefined,
  }
}

function narrowerMode(one: Terms['wsMode'], other: Terms['wsMode'], general: ApprovalMode): Terms['wsMode'] {
  if (one === other || other === 'full') return one
  if (one === 'full') return other
  const modes = [one ?? general, other ?? general]
  return narrowestFirst.find(mode => modes.includes(mode))
}
