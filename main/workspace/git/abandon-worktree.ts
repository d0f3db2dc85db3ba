import type { Worktree } from '../../../shared/workspace'

/** Of a run that nobody goes on with: removes its worktree, unless there is work in it. */
export async function abandonWorktree(worktree: Worktree): Promise<void> {
  await (await import('./worktrees')).abandonWorktree(worktree)
}
