/**
 * What the user's word covers. A leave is for what was asked, and for nothing wider; and work never gives other work
 * more leave than it has itself.
 */
import type { ScheduledTask } from '../schedule'
import type { ApprovalMode, WorkspaceSettings } from '../settings/settings'

/** How freely some work goes on. A turn gets its terms with its request; agents and timers have them from their makers. */
export interface Terms {
  /** It is never freer than this, nor than the settings at that moment. */
  wsMode?: ApprovalMode | undefined
  /** The user has chosen `wsMode` for this work: it holds whatever the settings say. */
  wsModeChosen?: boolean | undefined
  /** The scheduled task on whose behalf it works. It may do what that task may. */
  taskId?: string | undefined
}

/** An agent's own terms may have become narrower since its request. */
export function termsOf({ request, sub }: { request: Terms; sub?: { agent: { terms: Terms } } | null }): Terms {
  return sub?.agent.terms ?? request
}

export function termsOfTask({ id, mode, modeIsLimit }: ScheduledTask): Terms {
  return { taskId: id, ...(mode && { wsMode: mode, wsModeChosen: !modeIsLimit }) }
}

type General = Pick<WorkspaceSettings, 'mode'>

/** To be asked for each call, so that a changed setting counts at once. */
export function modeOf(turn: Parameters<typeof termsOf>[0] & { settings: { workspace: General } }): ApprovalMode {
  const { wsMode, wsModeChosen } = termsOf(turn)
  const { mode } = turn.settings.workspace
  return wsMode && (wsModeChosen || isNarrower(wsMode, mode)) ? wsMode : mode
}

const narrowestFirst: readonly ApprovalMode[] = ['ask', 'auto', 'full']

export function isNarrower(mode: ApprovalMode, than: ApprovalMode): boolean {
  return narrowestFirst.indexOf(mode) < narrowestFirst.indexOf(than)
}

/** Tools of a server, as a scope: "mcp:<server> <tool> <tool>". */
export const mcpScope = (serverId: string, tools: readonly string[]) =>
  [`mcp:${serverId}`, ...tools.map(encodeURIComponent)].join(' ')

/** Whether leave for one scope is leave for another. Earlier versions named no tools of a server, and meant all of them. */
export function covers(leave: string, scope: string): boolean {
  if (leave === scope || !leave.startsWith('mcp:')) return leave === scope
  const [server, ...tools] = leave.split(' ')
  const [wanted, ...others] = scope.split(' ')
  return server === wanted && (tools.length === 0 || (others.length > 0 && others.every(tool => tools.includes(tool))))
}

/** Terms for work that has to keep to both: its own, and those of the work that tells it what to do. */
export function narrowest(one: Terms, other: Terms): Terms {
  return {
    wsMode: narrowestFirst.find(mode => mode === one.wsMode || mode === other.wsMode),
    wsModeChosen: one.wsModeChosen && other.wsModeChosen,
    taskId: one.taskId === other.taskId ? one.taskId : undefined,
  }
}
