import { createHash } from 'node:crypto'
import type { ApprovalMode } from '../../shared/settings/settings'
import { translate } from '../../shared/texts/translate'
import type { ApprovalRequest, WriteApproval } from '../../shared/tools/tool'
import { isRunByOthers, judgeCommand, ownCodeOf, steersLaterChats, type Verdict } from '../safety'
import type { OwnFiles } from './own-files'
import { overwritesNothing } from './undo/written-files'

export interface Approver {
  /** Read at this call, so a changed setting counts at once. */
  mode: ApprovalMode
  /** Asks the user. */
  approve(request: ApprovalRequest): Promise<boolean>
}

/**
 * Whether a change or command may go ahead. In "auto" the user is asked for what is not safe, and for what no leave lasts.
 * Leave for a safe command covers all of these; of the others, each needs its own.
 */
export async function approveAction(
  { mode, approve }: Approver,
  request: ApprovalRequest & { risk: 'write' | 'delete' | 'command' },
  safe = request.risk !== 'delete' && !request.once,
): Promise<boolean> {
  if (mode === 'full' || (mode === 'auto' && safe)) return true
  if (request.risk !== 'command' || safe) return approve(request)
  return approve({ scope: `command:${request.detail}\n${request.cwd}`, ...request })
}

/**
 * Whether a command line may run. `canUndo`: whether the files that it overwrites could be brought back. That is looked at
 * in any mode, as they are copied in any.
 */
export async function approveCommand(
  { roots, own, ...approver }: Approver & Pick<Writer, 'roots'> & { own?: OwnFiles },
  title: string,
  command: string,
  cwd: string,
  canUndo = ({ written }: Verdict) => overwritesNothing(written, roots),
): Promise<boolean> {
  const verdict = await judgeCommand(command, cwd, roots, own?.paths)
  const { safe, asksFor, programs, onlyLooks } = verdict
  const isSafe = (await canUndo(verdict)) && safe
  const more = {
    ...(asksFor && asksFor !== command && { asksFor }),
    ...(programs.length > 0 && { programs }),
    ...(onlyLooks && { onlyLooks }),
    ...(!isSafe && { scope: scopeOf([cwd, ...ownCodeOf(command, own?.paths)]) }),
  }
  const request = { risk: 'command', title, detail: command, cwd, ...more } as const
  const mayRun = await approveAction(approver, request, isSafe)
  if (mayRun) own?.followLine(verdict.written)
  return mayRun
}

/** Leave is for a command with the scripts that it runs as they are now: the model may write them anew. */
const scopeOf = (texts: string[]) => `command:${createHash('sha256').update(JSON.stringify(texts)).digest('hex')}`

export interface Writer extends Approver {
  roots: readonly string[]
  /** Whether commands are allowed at this call. */
  commands: boolean
}

/**
 * Whether something may be written to these places. Leave to write files is no leave to run commands, nor to tell later
 * conversations what to do: what others run by themselves, and what those go by, is asked for every time.
 */
export async function approveWrite(
  writer: Writer,
  question: Omit<WriteApproval, 'risk'>,
  paths: readonly string[],
): Promise<boolean> {
  const request = { ...question, risk: 'write' } as const
  const isRun = paths.some(path => isRunByOthers(path, writer.roots))
  if (!isRun && !paths.some(steersLaterChats)) return approveAction(writer, request)
  const why = translate(
    isRun ? '别的程序会自己运行这里写的内容，所以每次都会问你' : '以后的对话会照这里写的去做，所以每次都会问你',
  )
  const approver = isRun && !writer.commands ? { ...writer, mode: 'ask' as const } : writer
  const detail = question.detail ? `${question.detail}\n${why}` : why
  return approveAction(approver, { ...request, once: true, detail })
}

/** What the model reads when the user said no. */
export const deniedText = 'The user denied this.'
