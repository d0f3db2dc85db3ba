import { messageOf } from '../../../shared/basics/values'
import type { ChatRequest } from '../../../shared/chat/chat'
import { modeOf, termsOf } from '../../../shared/tools/leave'
import type { Worktree } from '../../../shared/workspace'
import type { AgentSteps, SubRun, Turn } from '../../chat'
import { existingFolders, log } from '../../shell'
import {
  type Approver,
  createWorktree,
  enterWorktree,
  settleWorktree,
  worktreeNote,
  worktreePath,
} from '../../workspace'
import { asData } from '../words/as-data'

/** Where an agent works: where its caller does or in a worktree of its own, and perhaps in a memory folder. */
export class Workplace {
  /** Writable without asking. */
  memory: string | null = null
  worktree: Worktree | undefined
  /** It has to settle its worktree. */
  private isInside = false
  /** The turn that has last had the agent go on: what has come to the chat by then is there for the agent, too. */
  waker: Turn

  constructor(
    private readonly caller: Turn,
    /** The name that its worktree gets. */
    private readonly name: string,
  ) {
    this.worktree = this.callers
    this.waker = caller
  }

  /** Folders in the worktree come first, since the first folder is every tool's default. */
  get folders(): string[] {
    const { worktree } = this
    const open = this.callersFolders
    if (!worktree) return open
    const { dir, top } = worktree
    const placeOf = (folder: string) => worktreePath({ top: this.callers?.dir ?? top, dir }, folder)
    const moved = open.filter(folder => placeOf(folder) !== folder)
    return [...moved.map(placeOf), ...open.filter(folder => !moved.includes(folder))]
  }

  /** Always named: an agent of an agent in a worktree must not fall back on the user's own files. */
  get access(): Pick<SubRun, 'roots' | 'free' | 'worktree' | 'index'> {
    const free = this.memory ? [this.memory] : []
    return { roots: [...this.folders, ...free], free, worktree: this.worktree, index: this.waker.media }
  }

  /** What its request says of the chat's folders and files. */
  get supplies(): Pick<ChatRequest, 'folders' | 'decks' | 'files' | 'pdfs' | 'sent'> {
    const { decks, files, pdfs, sent } = this.waker.request
    return { folders: [...this.caller.request.folders, ...this.newFolders], decks, files, pdfs, sent }
  }

  /** For the agent's system message. */
  describeWorktree(advice = ''): string {
    if (!this.worktree) return ''
    const { dir, branch } = this.worktree
    return `You work in an isolated git worktree of the repository — ${dir}, on the branch ${branch}, as last committed and without the user's uncommitted changes — not in the user's own files: make your changes there${advice || '.'}`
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
        this.isInside = true
        return null
      }
    }
    return errors.at(-1) ?? 'no folder that is a git repository is open'
  }

  /** Before each round: a worktree that stayed unchanged may be gone by now. Answers why there is no new one, or null. */
  async enter(approver: Approver): Promise<string | null> {
    const { worktree } = this
    if (!worktree || this.isInside) return null
    this.isInside = await enterWorktree(worktree)
    return this.isInside ? null : this.isolate(approver, [worktree.top])
  }

  /** A command may go on there when its agent is done. */
  async keepUntil(end: Promise<void>): Promise<void> {
    const { worktree } = this
    if (worktree && (await enterWorktree(worktree))) void end.then(() => settleWorktree(worktree))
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
  async settle(report = ''): Promise<string> {
    const { worktree, callers } = this
    if (!worktree || !this.isInside) return ''
    this.isInside = false
    try {
      const settlement = await settleWorktree(worktree, report)
      const isKnown = settlement.inUse && worktree.dir === callers?.dir
      return settlement.kept && !isKnown ? asData(worktreeNote(worktree, settlement)) : ''
    } catch (error) {
      log('worktree: settling failed', messageOf(error))
      return ''
    }
  }

  /** The worktree in which its caller works. */
  private get callers(): Worktree | undefined {
    return this.caller.sub?.worktree
  }

  /** Asked for every round: a teammate may outlive the user's permission for a folder. */
  private get callersFolders(): string[] {
    const { newFolders, callers } = this
    const { roots, sub, settings } = this.caller
    const own = sub
      ? roots.filter(root => !sub.free?.includes(root))
      : existingFolders(roots, settings.workspace.folders)
    return [...own, ...(callers ? newFolders.map(folder => worktreePath(callers, folder)) : newFolders)]
  }

  /** Those that the user has opened since its caller's turn began. */
  private get newFolders(): string[] {
    const { roots, request, settings } = this.waker
    const opened = roots.filter(root => request.folders.includes(root) && !this.caller.request.folders.includes(root))
    return existingFolders(opened, settings.workspace.folders)
  }
}
