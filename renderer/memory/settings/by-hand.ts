/** Learning, tidying and forgetting because the user asks for it, and what the user is told of the outcome. */
import type { TidyResult } from '../../../shared/memory'
import { translate } from '../../../shared/texts/translate'
import { askConfirm, ipcClient, learnFromRecent, showToast, type ToastKind, tidyMemory } from '../../state'
import { changeMemory } from '../change-memory'

export async function learnByHand(progress: (done: number, of: number) => void): Promise<void> {
  const yes = await askConfirm({
    title: translate('从最近的对话中学习？'),
    message: translate(
      '会让模型依次读一遍你最近的 10 个对话（只看你说的话），把值得长期记住的信息整理进记忆。每个对话大约花几百到两千 token。',
    ),
    okText: translate('开始'),
  })
  // Leaves before `changeMemory`, so a refusal causes no refresh.
  if (!yes) return
  await changeMemory(async () => {
    const { changes, error } = await learnFromRecent(10, progress)
    // Changes outrank an error: if 3 places were updated before something failed, the user hears
    // of the 3 and not of the failure.
    if (changes > 0) showToast(translate('从最近的对话里更新了 {0} 处记忆', changes), 'success')
    else if (error) showToast(error, 'error')
    else showToast(translate('没有发现新的需要记住的内容'))
  })
}

export async function tidyByHand(): Promise<void> {
  // The outcome is a pair of text and toast kind, spread into the two arguments of `showToast`.
  await changeMemory(async () => showToast(...tidyOutcome(await tidyMemory(true))))
}

function tidyOutcome(result: TidyResult | null): [string, ToastKind] {
  if (!result) return [translate('现在没法整理：没有可用的模型，或者正在整理'), 'error']
  const { changes, error, rejected, checked } = result
  // Side 0 is the count before, side 1 the count after. Counts of [12, 8] and [5, 4] give 17 → 12,
  // and a change without counts adds 0.
  const total = (side: 0 | 1) => changes.reduce((sum, { counts }) => sum + (counts?.[side] ?? 0), 0)
  if (changes.length > 0) {
    return [translate('整理好了：{0} 条 → {1} 条（可以在「最近的变化」里撤销）', total(0), total(1)), 'success']
  }
  if (error) return [error, 'error']
  // Reached only without changes and without an error, so a partly rejected tidying is still told
  // as a success.
  if (rejected > 0) return [translate('这次整理的结果会丢掉太多内容，没有采用，记忆保持原样'), 'info']
  return [checked > 0 ? translate('记忆已经很精简了，没有需要合并的') : translate('还没有需要整理的内容'), 'info']
}

export async function clearMemory(): Promise<void> {
  const yes = await askConfirm({
    title: translate('清空全部记忆？'),
    message: translate('Tavrin 会忘掉记住的所有内容。最近的修改记录还在，可以从那里撤销。'),
    okText: translate('全部清空'),
    danger: true,
  })
  // The success toast needs both the consent and a true answer, as `changeMemory` has already told
  // any failure.
  if (yes && (await changeMemory(ipcClient.memoryClear))) showToast(translate('记忆已清空'), 'success')
}

export async function revealMemory(): Promise<void> {
  await changeMemory(async () => {
    const failure = await ipcClient.memoryReveal()
    // The failure comes back as a text and not as a rejection. It is thrown here so that
    // `changeMemory` shows it like any other.
    if (failure) throw new Error(failure)
  })
}
