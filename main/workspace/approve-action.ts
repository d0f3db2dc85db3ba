import type { ApprovalMode } from '../../shared/settings'
import { translate } from '../../shared/texts/translate'
import type { ApprovalRequest } from '../../shared/tool'
import { realPathOf } from '../shell'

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

/**
 * Whether writing there changes nothing but files. Git's own files can name commands, which run as soon as anybody asks
 * git how the folder stands, as editors do all the time.
 */
export function isSafeToWrite(path: string): boolean {
  return !/[\\/]\.git(?:[\\/]|$)/i.test(realPathOf(path))
}

/** What the model reads when the user said no. */
export function deniedText(): string {
  return translate('用户拒绝了这个操作。不要再重复尝试同一个操作；请告诉用户你原本打算做什么，并询问接下来怎么办。')
}
