/**
 * What the user's word covers. A leave is for what was asked, and never for more: each question names its scope, and
 * work that other work starts is never freer than that.
 */
import type { ApprovalMode, WorkspaceSettings } from './settings'
import type { ApprovalRequest } from './tool'

const narrowestFirst: readonly ApprovalMode[] = ['ask', 'auto', 'full']

/** How freely a turn may work now: as its own terms say, else as the settings do. */
export function modeOf(
  { wsMode }: { wsMode?: ApprovalMode | undefined },
  { workspace }: { workspace: Pick<WorkspaceSettings, 'mode'> },
): ApprovalMode {
  return wsMode ?? workspace.mode
}

export function narrowerMode(one: ApprovalMode, other: ApprovalMode): ApprovalMode {
  return narrowestFirst.find(mode => mode === one || mode === other) ?? 'ask'
}

/**
 * What a lasting leave for this question is kept as. The first is what "allow for this conversation" gives; any of them
 * answers the question: leave for all commands also covers a single one. None: it is asked every time.
 */
export function leavesFor({ risk, scope = risk, once }: Pick<ApprovalRequest, 'risk' | 'scope' | 'once'>): string[] {
  return once ? [] : [...new Set([scope, risk])]
}

/** Leave for one command line in one folder. */
export function commandScope(command: string, cwd: string): string {
  return `command:${command}\n${cwd}`
}
