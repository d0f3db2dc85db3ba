/*
 * Turns the state of a local model into a status dot with a line of text, once for Ollama and once
 * for Kilnor. Ollama's status comes in as a prop and is judged step by step in stateOf; Kilnor's
 * is read from the store, and its phase is looked up in tables.
 */
import type { KilnorState } from '../../../shared/models/kilnor'
import type { LocalModelStatus } from '../../../shared/models/local-models'
import { translate } from '../../../shared/texts/translate'
import { areRefusalsRemoved, keepAliveText, kilnorReadiness, loadSeconds } from '../../content/local/readiness'
import { type Readiness, StatusDot } from '../../content/local/StatusDot'
import { useStore } from '../../state'

/** How a model in Ollama stands. */
export function LocalModelDot({ status }: { status: LocalModelStatus | null | undefined }) {
  // The texts below speak of this computer's graphics card, which a remote model doesn't use.
  if (!status || status.caps?.remote) return null
  const [state, text] = stateOf(status)
  return <StatusDot state={state} text={text} />
}

/**
 * The order of the checks decides: an unreachable server goes before anything else in the status,
 * and loading goes before loaded.
 */
function stateOf({ reachable, loading, loaded, lastLoadMs, expiresAt }: LocalModelStatus): [Readiness, string] {
  // A missing time and a time of 0 both stay falsy, and the texts then leave the seconds out.
  const seconds = lastLoadMs && loadSeconds(lastLoadMs)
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

/** How the model of our own engine stands. */
export function KilnorStatusDot() {
  const state = useStore(({ kilnor }) => kilnor)
  const uncensored = useStore(({ kilnor, settings }) => kilnor !== null && areRefusalsRemoved(kilnor, settings))
  if (!state) return null
  const text = uncensored ? `${engineText(state)} · ${translate('已去掉拒答')}` : engineText(state)
  return <StatusDot state={kilnorReadiness[state.phase]} text={text} />
}

function engineText({ phase, error = '', lastLoadMs }: KilnorState): string {
  // Without an earlier loading time this is taken for the first load, and the text speaks of
  // minutes.
  const cold = lastLoadMs
    ? translate('还没加载：发送时会先加载（上次 {0} 秒）', loadSeconds(lastLoadMs))
    : translate('还没加载：发送时会先加载（第一次要 1–3 分钟）')
  // The texts are all built and one is picked by phase, so a phase without an entry here fails the
  // type check. Idle and stopped share a text, as in both the next message loads the model first.
  return {
    ready: translate('Kilnor 的模型已加载，随时可以回答'),
    loading: translate('正在加载 Kilnor 的模型…'),
    starting: translate('Kilnor 正在启动…'),
    installing: translate('Kilnor 正在安装'),
    none: translate('Kilnor 还没有安装'),
    error: translate('Kilnor 出错了：{0}', error),
    idle: cold,
    stopped: cold,
  }[phase]
}
