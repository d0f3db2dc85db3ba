/*
 * Rewrites the error event of a turn when a model server on this computer refused the connection,
 * so that its message says what to start. Other events come back unchanged.
 */
import type { ChatRequest, TurnEvent } from '../../../shared/chat'
import { isThisComputer } from '../../../shared/models/endpoints'
import { translate } from '../../../shared/texts/translate'

/** A server on this computer that refuses connections is not running: the user is told which one to start. */
export function explainRefusedConnection(
  { baseURL, preset, providerName = '' }: Pick<ChatRequest, 'baseURL' | 'preset' | 'providerName'>,
  event: TurnEvent,
): TurnEvent {
  if (event.type !== 'error' || !isThisComputer(baseURL)) return event
  if (!/CONNECTION_REFUSED|连接被拒绝|connection refused/i.test(`${event.message} ${event.detail}`)) return event
  const { port } = new URL(baseURL)
  // Only the message is replaced; the detail keeps the technical reason.
  return { ...event, message: messageFor(preset, providerName, port) }
}

function messageFor(preset: string | undefined, providerName: string, port: string): string {
  if (preset === 'kilnor') {
    return translate('Kilnor 的服务停了。点「重试」会重新启动它；停的原因在「设置 → 模型服务 → Kilnor → 运行日志」里。')
  }
  // Either sign is enough: Ollama may listen on another port, or have been given another name.
  if (port === '11434' || /ollama/i.test(providerName)) {
    return translate(
      '连不上本机的 Ollama，它现在好像没有在运行。打开 Ollama（或在终端运行 ollama serve），等右下角出现它的图标后再点「重试」。',
    )
  }
  return translate(
    '连不上本机的模型服务（端口 {0}），它现在好像没有在运行。把它启动起来后再点「重试」。',
    port || translate('默认'),
  )
}
