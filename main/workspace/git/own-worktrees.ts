import { join, relative, sep } from 'node:path'
import type { ToolResult } from '../../../shared/tools/tool'
import type { FileChangeMeta, Worktree } from '../../../shared/workspace'
import { isThere } from '../../shell/disk/is-there'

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

/** To be called with the result of every file tool in a worktree. */
export function noteMade(worktree: Worktree, { ok, changed, meta }: ToolResult): void {
  const { op, path, to = path } = meta as FileChangeMeta
  if (!ok || !changed || op === 'delete') return
  const place = relative(worktree.dir, to).split(sep).join('/')
  worktree.made = [...new Set(worktree.made).add(place)]
}

/** The worktree that a path lies in, when that is no longer there. What is written then would be in no repository. */
export async function goneWorktree(path: string): Promise<string | undefined> {
  const mark = `${sep}${worktreesDir}${sep}`
  const start = path.lastIndexOf(mark) + mark.length
  const [worktree] = path.includes(mark) ? [path.slice(0, start) + path.slice(start).split(sep)[0]] : []
  return worktree && !(await isThere(worktree)) ? worktree : undefined
}
