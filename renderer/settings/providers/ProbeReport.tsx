/*
 * Shows the stored result of a model check: a mark for each tested ability, the note on a failed
 * chat, and a line of facts such as model, format and time. The result isn't altered here. It is
 * only compared with the provider's present format, to tell whether it still applies.
 */
import { apiFormatOf } from '../../../shared/models/api-format'
import type { ProbeResult, ProbeState, ProbeStep, ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { joinFacts } from '../../content/texts/join-facts'
import { relativeTime } from '../../content/texts/time-labels'
import { classNames } from '../../kit/class-names'
import { CheckIcon, CloseIcon, type Icon, UnsureIcon } from '../../kit/icons'
import { formatTexts } from './ApiFormatField'

/** In the order in which they are shown. Texts to translate. */
const stepLabels: Record<ProbeStep, string> = {
  chat: '对话',
  stream: '流式输出',
  tools: '工具调用',
  thinking: '思考',
  vision: '识图',
  cache: '提示词缓存',
}

/**
 * Gives each state its mark and label, so that it isn't told by colour alone.
 */
const states: Record<ProbeState, { label: string; icon: Icon }> = {
  ok: { label: '支持', icon: CheckIcon },
  no: { label: '不支持', icon: CloseIcon },
  unknown: { label: '没能确定', icon: UnsureIcon },
}

/** What the last check of a model found. It fades when the service is called in another style by now. */
export function ProbeReport({ provider, result }: { provider: ProviderEntry; result: ProbeResult }) {
  // Compares the format the check ran with and the one in use now. Switching back makes the same
  // result current again.
  const outdated = result.format !== apiFormatOf(provider)
  // Times are rounded to seconds but never down to zero: 400 ms reads as 1 and 2600 ms as 3. A
  // time of 0 is left out.
  const facts = [
    result.model,
    translate(formatTexts[result.format].label),
    relativeTime(result.at),
    result.ms > 0 && translate('用时 {0} 秒', Math.max(1, Math.round(result.ms / 1000))),
    outdated && translate('接口格式已改，可以重新检测'),
  ]
  return (
    <div className={classNames('probe-report', outdated && 'outdated')}>
      <ul>
        {stepsOf(result).map(([step, state], i) => {
          const { label, icon: StateIcon } = states[state]
          const tip = joinFacts(translate(label), result.notes[step])
          return (
            <li key={step} className={state} data-tip={tip} style={{ '--i': i }}>
              <StateIcon weight="bold" aria-label={translate(label)} />
              {translate(stepLabels[step])}
            </li>
          )
        })}
      </ul>
      {result.chat !== 'ok' && <p>{result.notes.chat}</p>}
      <p>{joinFacts(...facts)}</p>
    </div>
  )
}

function stepsOf(result: ProbeResult): [ProbeStep, ProbeState][] {
  // Object.keys returns these names in the order written above, so moving a line in stepLabels
  // moves it in the report.
  const steps = Object.keys(stepLabels) as ProbeStep[]
  return steps.flatMap(step => {
    // A step without a result is left out, unlike 'unknown', which is shown as unsure. The pair is
    // wrapped twice because flatMap removes one level of arrays.
    const state = result[step]
    return state ? [[step, state]] : []
  })
}
