import { within } from '../../../shared/pacing/within'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { failedCall } from '../../../shared/tools/tool-failure'
import { answeringFolders } from '../../shell/disk/answering-folders'
import type { Approver } from '../approve-action'

interface Open {
  roots: readonly string[]
  signal?: AbortSignal
}

const lookAgainMs = 10_000

/**
 * A network drive may also go while work on it is under way, which then never ends. A question to the user is waited for all
 * the same: what they allow after a failure was told would be done behind the model's back. A stopped turn, too, hears of a
 * change that takes its time.
 */
export async function unlessSilent<Context extends Pick<Open, 'roots'> & Approver>(
  context: Context,
  run: (context: Context) => Promise<ToolResult>,
): Promise<ToolResult> {
  let isAsked = false
  const approve: Approver['approve'] = request => {
    isAsked = true
    return context.approve(request).finally(() => (isAsked = false))
  }
  const work = run({ ...context, approve })
  for (;;) {
    const result =
      (await within(lookAgainMs, work, () => null)) ?? (isAsked ? null : await silentFolders({ roots: context.roots }))
    if (result) return result
  }
}

/** What the model reads where an open folder doesn't answer. */
export async function silentFolders({ roots, signal }: Open): Promise<ToolResult | null> {
  const answering = await answeringFolders(roots, signal)
  const folders = roots.filter(folder => !answering.includes(folder))
  if (folders.length === 0) return null
  const text = translate(
    'Error: 打开的文件夹没有反应：{0}。它所在的网络驱动器可能断开了，请告诉用户',
    folders.join(', '),
  )
  return failedCall(text, translate('文件夹没有反应'))
}
