/*
 * Turns the status of a local model into a coloured dot, whose class and text are chosen together,
 * and shows nothing without a status.
 */
import type { LocalModelStatus } from '../../shared/models/local-models'
import { translate } from '../../shared/texts/translate'
import './LocalModelDot.css'

/** Whether a model on this computer can answer at once. */
export function LocalModelDot({ status }: { status: LocalModelStatus | null | undefined }) {
  if (!status) return null
  const [state, text] = stateOf(status)
  return <i className={`local-dot ${state}`} role="img" aria-label={text} data-tip={text} />
}

function stateOf({ reachable, loading, loaded, lastLoadMs, expiresAt }: LocalModelStatus): [string, string] {
  // At least one second, so 400 ms reads as 1 and not 0. Without an earlier load the texts leave
  // the time out.
  const seconds = lastLoadMs && Math.max(1, Math.round(lastLoadMs / 1000))
  // The order decides: unreachable outranks loading, and loading outranks loaded.
  if (!reachable) return ['down', translate('连不上 Ollama：它好像没有在运行')]
  if (loading) {
    return [
      'loading',
      seconds ? translate('正在加载到显卡…（上次用了 {0} 秒）', seconds) : translate('正在加载到显卡…'),
    ]
  }
  if (loaded) return ['ready', `${translate('已在显卡中，随时可以回答')} · ${keepAliveText(expiresAt)}`]
  return [
    'cold',
    seconds ? translate('还没加载：发送时会先加载（约 {0} 秒）', seconds) : translate('还没加载：发送时会先加载'),
  ]
}

function keepAliveText(expiresAt: number | undefined): string {
  if (!expiresAt) return translate('一直保留')
  // 90 seconds round to 2 minutes; under 30, or already past, counts as about to be released.
  const minutes = Math.round((expiresAt - Date.now()) / 60_000)
  return minutes < 1 ? translate('马上就会释放') : translate('还会保留 {0} 分钟', minutes)
}
