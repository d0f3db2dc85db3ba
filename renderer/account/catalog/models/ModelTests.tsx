/*
 * Sends trial requests for a model through the IPC client and shows what came back: a plain test,
 * and for Claude models a comparison of low and maximum effort. Both name the upstream by its id
 * alone, so without a saved upstream their buttons are disabled. The two trials keep separate
 * results, errors and busy states, and the verdicts are derived from the results at render.
 */
import { useState } from 'react'
import type { EffortRun, RelayUpstream } from '../../../../shared/account/relay-catalog'
import { formatInteger } from '../../../../shared/basics/format'
import { isClaude } from '../../../../shared/models/effort-profiles'
import type { ApiFormat } from '../../../../shared/models/providers'
import { translate } from '../../../../shared/texts/translate'
import { useTrial } from '../../../content/use-action'
import { Button } from '../../../kit/Button'
import { Field } from '../../../kit/forms/Field'
import { SegmentedControl } from '../../../kit/forms/SegmentedControl'
import { ipcClient } from '../../../state'
import { Table } from '../../parts/Table'
import { failureText, VerdictLine } from '../Verdict'
import { effortVerdict, modelTestVerdict, secondsText } from './test-verdicts'

interface ModelTestsProps {
  /** The upstream as it is saved. */
  upstream?: RelayUpstream
  /** The model's name there, as it is typed. */
  name: string
}

/** Trying a chat model before it is sold. The service asks it. */
export function ModelTests({ upstream, name }: ModelTestsProps) {
  const claude = isClaude(name)
  // The native format is asked for only when the name is a Claude model's and the upstream is
  // marked as offering it. Otherwise `api` stays undefined and the request names no format.
  const api = claude && upstream?.anthropic ? 'anthropic' : undefined
  const { result, busy, error, start } = useTrial(() => ipcClient.upstreamTest({ id: upstream?.id }, name, api))
  return (
    <>
      <div className="catalog-line">
        <Button size="sm" disabled={!upstream || !name} loading={busy} onClick={start}>
          {translate('测试')}
        </Button>
        <VerdictLine verdict={result && modelTestVerdict(result)} error={error} />
      </div>
      {claude && <EffortTest upstream={upstream} name={name} />}
    </>
  )
}

function EffortTest({ upstream, name }: ModelTestsProps) {
  const [chosen, choose] = useState<ApiFormat>('anthropic')
  // The choice counts only where the upstream offers the native format. Elsewhere the control is
  // hidden, and `chosen`, which starts as 'anthropic', must not get through.
  const api = upstream?.anthropic ? chosen : 'openai'
  const { result, busy, error, start } = useTrial(() => ipcClient.upstreamEffort({ id: upstream?.id }, name, api))
  // Found by effort rather than by position, so the order of the runs doesn't matter. A run that
  // isn't there stays undefined: its row is left out, and the verdict has to cope with the gap.
  const [low, max] = ['low', 'max'].map(effort => result?.runs.find(run => run.effort === effort))
  // Before a result, the hint warns of the double charge and the wait. Afterwards it shows only if
  // at least one run was `lean`, to say that the effort setting was dropped from the request.
  const hint = result
    ? result.runs.some(({ lean }) => lean) &&
      translate('上游不认 reasoning_effort，已去掉它重发（Tavrin 对话里也是这样做的）。')
    : translate(
        '同一道数学题按「低」和「极致」各问一次，看上游有没有把思考深度传给模型。会按上游价格扣两次费用，「极致」可能要想几分钟。',
      )
  return (
    <Field label={translate('思考深度')} hint={hint}>
      <div className="catalog-line">
        <Button size="sm" disabled={!upstream} loading={busy} onClick={start}>
          {translate('测试思考深度')}
        </Button>
        {upstream?.anthropic && (
          <SegmentedControl
            value={chosen}
            options={[
              { value: 'anthropic', label: translate('Anthropic 原生') },
              { value: 'openai', label: translate('OpenAI 格式') },
            ]}
            onChange={choose}
          />
        )}
      </div>
      {result && (
        <Table>
          {low && <RunRow run={low} />}
          {max && <RunRow run={max} />}
        </Table>
      )}
      <VerdictLine verdict={result && effortVerdict(low, max)} error={error} />
    </Field>
  )
}

/**
 * A failed run keeps its row, with the reason across the three figure columns, so the figures of
 * the other run stay in view.
 */
function RunRow({ run }: { run: EffortRun }) {
  // Compared with undefined, so a count of 0 is shown as a number and the dash is kept for a count
  // that is absent.
  const count = (value?: number) => (value === undefined ? '—' : formatInteger(value))
  return (
    <tr>
      <td>{translate(run.effort === 'low' ? '低' : '极致')}</td>
      {run.ok ? (
        <>
          <td className="figure">{translate('{0} 秒', secondsText(run.ms))}</td>
          <td className="figure">{translate('输出 {0} tokens', count(run.output))}</td>
          <td className="figure">{translate('思考 {0} 字', count(run.thought))}</td>
        </>
      ) : (
        <td colSpan={3} className="grows catalog-warn">
          {failureText(run, translate('等了 5 分钟没有回应'))}
        </td>
      )}
    </tr>
  )
}
