import { join, sep } from 'node:path'

/** Below the top of the repository, or of the worktree of the agent that starts another. */
export const worktreesDir = join('.claude', 'worktrees')

/**
 * Whether the way from a folder to a place leads into worktrees of our agents. Whoever looks through a project doesn't
 * mean these copies of it, unless they begin in one.
 */
export function entersWorktrees(from: string, place: string): boolean {
  return worktreesAbove(place) > worktreesAbove(from)
}

function worktreesAbove(path: string): number {
  return `${path}${sep}`.split(`${sep}${worktreesDir}${sep}`).length - 1
}
