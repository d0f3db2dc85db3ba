import { existsSync } from 'node:fs'
import { messageOf } from '../../../shared/basics/values'
import { modeOf, termsOf } from '../../../shared/tools/leave'
import type { Worktree } from '../../../shared/workspace'
import type { AgentSteps, SubRun, Turn } from '../../chat'
import { existingFolders, log } from '../../shell'
import { type Approver, createWorktree, settleWorktree, worktreeNote, worktreePath } from '../../workspace'
import { asData } from '../words/as-data'

/** Where an agent works: in its caller's folders or in a worktree of its own, and perhaps in a memory folder. */
export class Workplace {
  /** Writable without asking. */
  memory: string | null = null
  worktree: Worktree | undefined

  constructor(
    private readonly caller: Turn,
    /** The name that its worktree gets. */
    private readonly name: string,
  ) {}

  /** Folders in the worktree come first, since the first folder is every tool's default. */
  get folders(): string[] {
    const { worktree } = this
    const open = this.callersFolders
    if (!worktree) return open
    const moved = open.filter(folder => worktreePath(worktree, folder) !== folder)
    return [...moved.map(folder => worktreePath(worktree, folder)), ...open.filter(folder => !moved.includes(folder))]
  }

  /** Always named: an agent of an agent in a worktree must not fall back on the user's own files. */
  get access(): Pick<SubRun, 'roots' | 'free'> {
    const free = this.memory ? [this.memory] : []
    return { roots: [...this.folders, ...free], free }
  }

  /** For the agent's system message. */
  describeWorktree(advice = ''): string {
    if (!this.worktree) return ''
    const { dir, branch } = this.worktree
    return `You work in an isolated git worktree of the repository — ${dir}, on the branch ${branch} — not in the user's own files: make your changes there${advice || '.'}`
  }

  /**
   * Makes a worktree of the first folder that is in a repository. Answers why it could not, or null. The approver is
   * asked where that runs programs of the project.
   */
  async isolate(approver: Approver, folders = this.callersFolders): Promise<string | null> {
    const errors: string[] = []
    for (const folder of folders) {
      const made = await createWorktree(folder, this.name, approver)
      if ('error' in made) errors.push(made.error)
      else {
        this.worktree = made
        return null
      }
    }
    return errors.at(-1) ?? 'no folder that is a git repository is open'
  }

  /** Before a further round: a worktree that stayed unchanged is gone by now. Answers why there is no new one, or null. */
  async reopen(approver: Approver): Promise<string | null> {
    const { worktree } = this
    return worktree && !existsSync(worktree.dir) ? this.isolate(approver, [worktree.top]) : null
  }

  /** Asks among the steps of the agent, which works on these terms and has not begun yet. */
  approverAmong(steps: AgentSteps, terms = termsOf(this.caller)): Approver {
    return {
      mode: modeOf({ request: terms, settings: this.caller.settings }),
      approve: async question => {
        const card = this.caller.openCard('worktree', {}, steps)
        const allowed = await card.approve(question)
        card.end(allowed, { kind: 'other' }, !allowed)
        return allowed
      },
    }
  }

  /** Removes the worktree unless there is work in it. Answers what the caller has to know of one that stays. */
  async settle(): Promise<string> {
    const { worktree } = this
    if (!worktree) return ''
    try {
      const settlement = await settleWorktree(worktree)
      return settlement.kept ? asData(worktreeNote(worktree, settlement)) : ''
    } catch (error) {
      log('worktree: settling failed', messageOf(error))
      return ''
    }
  }

  /** Asked for every round: a teammate may outlive the user's permission for a folder. */
  private get callersFolders(): string[] {
    const { roots, sub, settings } = this.caller
    return sub ? roots.filter(root => !sub.free?.includes(root)) : existingFolders(roots, settings.workspace.folders)
  }
}
