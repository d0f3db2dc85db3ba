import type { ApprovalMode } from '../../shared/settings/settings'
import { translate } from '../../shared/texts/translate'
import type { ApprovalRequest, WriteApproval } from '../../shared/tools/tool'
import { isRunByOthers } from './safety/run-by-others'

export interface Approver {
  /** Read at this call, so a changed setting counts at once. */
  mode: ApprovalMode
  /** Asks the user. */
  approve(request: ApprovalRequest): Promise<boolean>
}

/** Whether a change or command may go ahead. In "auto" the user is asked for deletions and for what is not safe. */
export async function approveAction(
  { mode, approve }: Approver,
  request: ApprovalRequest & { risk: 'write' | 'delete' | 'command' },
  safe: boolean | (() => boolean | Promise<boolean>) = true,
): Promise<boolean> {
  if (mode === 'full') return true
  if (mode === 'auto' && request.risk !== 'delete' && (typeof safe === 'boolean' ? safe : await safe())) return true
  return approve(request)
}

export interface Writer extends Approver {
  roots: readonly string[]
  /** Whether commands are allowed at this call. */
  commands: boolean
}

/**
 * Whether something may be written to these places. Leave to write files is no leave to run commands: what others run by
 * themselves is asked for every time, unless all commands may run.
 */
export async function approveWrite(
  writer: Writer,
  question: Omit<WriteApproval, 'risk'>,
  paths: readonly string[],
): Promise<boolean> {
  const request = { ...question, risk: 'write' } as const
  if (!paths.some(path => isRunByOthers(path, writer.roots))) return approveAction(writer, request)
  if (writer.mode === 'full' && writer.commands) return true
  const why = translate('别的程序会自己运行这里写的内容，所以每次都会问你')
  return writer.approve({ ...request, once: true, detail: question.detail ? `${question.detail}\n${why}` : why })
}

/** What the model reads when the user said no. */
export function deniedText(): string {
  return translate('用户拒绝了这个操作。不要再重复尝试同一个操作；请告诉用户你原本打算做什么，并询问接下来怎么办。')
}
