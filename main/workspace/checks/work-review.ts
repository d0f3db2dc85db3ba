import { fileKind } from '../../../shared/formats/file-kinds'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { CommandMeta, FileChangeMeta } from '../../../shared/workspace'
import type { Turn } from '../../chat'
import { answeringFolders, isInsideFolders, log } from '../../shell'
import { approverOf } from '../call-context'
import { statOf } from '../disk/stat-of'
import type { FilesOfChats } from '../own-files'
import { type ChangeCheckPlan, planChangeCheck } from './plan-change-check'
import { runChangeCheck } from './run-change-check'
import { isProjectCheckCommand } from './test-command'

const mostChecks = 2

/** Remembers what a turn has changed, and has it checked before the model may end. */
export class WorkReview {
  private readonly changed = new Map<string, { backup?: string | undefined }>()
  private modelTest: { command: string; ok: boolean } | null = null
  private checks = 0
  /** When the last command ended. */
  private ranAt = 0
  private toldUntested = false

  constructor(
    private readonly turn: Turn,
    /** What the tests said last in this conversation, when they failed. */
    private readonly last: { failure?: string | undefined },
    private readonly written: FilesOfChats,
  ) {}

  /** To be called with the result of every call. */
  follow({ ok, denied, meta }: ToolResult): void {
    if (meta.kind === 'cmd') this.followCommand(ok, denied, meta as CommandMeta)
    if (meta.kind !== 'fs' || !ok) return
    const { op, path, backup } = meta as FileChangeMeta
    if (isInsideFolders(path, this.turn.sub?.free ?? [])) return // what an agent notes for itself
    if (op === 'delete') this.changed.delete(path)
    if (op !== 'write' && op !== 'edit') return
    if (!this.changed.has(path)) this.changed.set(path, { backup })
    this.modelTest = null
  }

  /** What the model has to be told; null when all is fine, false when a message broke it off. */
  async run(message: AbortSignal): Promise<string | null | false> {
    const { turn, changed } = this
    if (turn.settings.workspace.verify === false || changed.size === 0 || this.checks >= mostChecks) return null
    if (turn.sub && [...changed].every(isNewText)) return null // its report in a file, which no test reads
    if ((await answeringFolders(turn.roots, turn.signal)).length < turn.roots.length) return null // it would never end
    try {
      return await this.review(message)
    } catch (error) {
      log('check of changed files failed:', error)
      this.forget()
      return null
    }
  }

  private async review(message: AbortSignal): Promise<string | null | false> {
    const { turn, changed } = this
    const modelTest = (await this.isAsRun()) ? this.modelTest : null
    const { commands } = turn.settings.workspace
    const plan = await planChangeCheck({ roots: turn.roots, changed, commands, said: turn.words, modelTest })
    if (plan && message.aborted) return false
    if (plan?.untested && !this.toldUntested) {
      this.toldUntested = true
      return `[Tavrin: Untested. Run ${plan.untested} now if that is safe and the instructions and the user allow it, else answer OK.]`
    }
    const feedback = plan && (await this.check(plan, message))
    if (feedback !== false) this.forget()
    return feedback
  }

  private forget(): void {
    this.changed.clear()
    this.modelTest = null
  }

  /** The user's message doesn't wait for it. */
  private async check(plan: ChangeCheckPlan, message: AbortSignal): Promise<string | null | false> {
    const { turn, changed } = this
    const { roots, request } = turn
    const signal = AbortSignal.any([turn.signal, message])
    const card = turn.openCard(
      'verify',
      { command: plan.command?.command ?? plan.modelRan ?? '', files: plan.files },
      { requestId: request.requestId, signal, emit: event => turn.emit(event) },
    )
    const { meta, feedback } = await runChangeCheck(plan, {
      roots,
      changed,
      own: this.written.of(turn.convId),
      ...approverOf(turn, card),
      signal,
      progress: text => card.output(text),
    })
    if (meta.error && !turn.signal.aborted) {
      card.end(true, { kind: 'verify', ok: true, skipped: true, label: translate('先回答你的消息，之后再检查') })
      return false
    }
    const { command = '', output, label, ok, skipped = false } = meta
    const failure = feedback && output !== undefined ? withoutChance(`${label}\n${output}`) : undefined
    // What the model changed after it had heard of it in this turn was to mend it.
    const isKnown = failure !== undefined && failure === this.last.failure && this.checks === 0
    this.last.failure = failure
    this.checks++
    const known = isKnown && { label: translate('{0} 没通过，结果和上次检查一样', command), known: true }
    card.end(ok || skipped, { ...meta, ...known })
    return (!isKnown && feedback) || null
  }

  /** Whether the code is as it was when a command last ran. The user may have taken a change back since. */
  private async isAsRun(): Promise<boolean> {
    const code = [...this.changed.keys()].filter(path => fileKind(path) === 'code')
    const files = await Promise.all(code.map(path => statOf(path).catch(() => null)))
    return files.every(file => !file || Number(file.mtimeMs) <= this.ranAt)
  }

  private followCommand(ok: boolean, denied: boolean | undefined, meta: CommandMeta): void {
    const { command, exitCode, error, changes = [] } = meta
    if (denied) this.toldUntested = true // the user doesn't want it run
    if (denied || error) return
    this.ranAt = Date.now()
    // One that still runs in the background has told nothing yet.
    if (exitCode !== undefined && isProjectCheckCommand(command)) this.modelTest = { command, ok }
    else {
      for (const { path, backup } of changes.filter(({ path, created }) => !created && fileKind(path) === 'code')) {
        if (!this.changed.has(path)) this.changed.set(path, { ...(backup && { backup }) })
        this.modelTest = null
      }
    }
  }
}

/** The output of tests without what is another one each time: how long they took, where in a file and in memory they were. */
function withoutChance(output: string): string {
  return output.replace(/0x[\da-f]+|\bline \d+|[\d:.]*[:.]\d+|\d+ ?(?:m?s|sec\w*|min\w*)\b/gi, '')
}

function isNewText([path, { backup }]: [string, { backup?: string | undefined }]): boolean {
  return !backup && ['text', 'table'].includes(fileKind(path) ?? '')
}
