/*
 * Turns the results of test requests into a tone and a sentence for the administrator. One
 * function judges a single answer, going from failure to missing usage to success; the other
 * compares what a low and a high effort used. Both settle the cases that can't be judged before
 * they calculate or quote anything.
 */
import type { EffortRun, UpstreamTestAnswer } from '../../../../shared/account/relay-catalog'
import { translate } from '../../../../shared/texts/translate'
import { failureText, type Verdict } from '../Verdict'

/**
 * One decimal: 1234 becomes "1.2".
 */
export const secondsText = (milliseconds: number) => (milliseconds / 1000).toFixed(1)

/** Whether a model can be sold: it answers, and says what it used. */
export function modelTestVerdict(answer: UpstreamTestAnswer): Verdict {
  const { ok, api, firstMs, ms, text = '', usage } = answer
  const format = api === 'anthropic' ? translate('（Anthropic 原生接口）') : ''
  if (!ok) {
    return {
      tone: 'bad',
      text: translate('不能用{0}：{1}', format, failureText(answer, translate('等了 45 秒没有回应'))),
    }
  }
  // The time to the first output counts if it is known, else the whole time.
  const seconds = secondsText(firstMs ?? ms ?? 0)
  if (!usage) {
    const unmetered = translate(
      '能用{0}（{1} 秒出字），但它没有返回用量：扣费只能按字数估算，可能不准。',
      format,
      seconds,
    )
    return { tone: 'caution', text: unmetered }
  }
  // Upstreams may leave out the cache figures. If either is above zero both are shown, so a 0 can
  // stand beside a 300.
  const { input, output, cached = 0, written = 0 } = usage
  const cache = cached > 0 || written > 0 ? translate('，缓存命中 {0}、写入 {1}', cached, written) : ''
  // Spreading splits the text by code points, so the cut can't fall inside a surrogate pair as it
  // could with a plain slice.
  const said = [...text].slice(0, 24).join('')
  return {
    tone: 'good',
    text: translate(
      '能用{0}：{1} 秒出字，回答「{2}」，返回了用量（输入 {3}，输出 {4} tokens{5}）',
      ...[format, seconds, said, input, output, cache],
    ),
  }
}

/** By how many times the highest effort has used more than the lowest. */
const effortVerdicts: { from: number; tone: Verdict['tone']; text: string }[] = [
  { from: 1.8, tone: 'good', text: '「极致」比「低」多用了 {0} 倍：思考深度传到了模型。' },
  { from: 1.3, tone: 'caution', text: '差别不太明显（{0} 倍），可以过会儿再测一次。' },
]

/** Whether the upstream passes the effort on: only then does the model think longer. */
export function effortVerdict(low: EffortRun | undefined, max: EffortRun | undefined): Verdict {
  // A run that is absent counts like one that failed.
  if (!low?.ok || !max?.ok) return { tone: 'bad', text: translate('有一档没问成，判断不了。') }
  // `||` rather than `??`, so an output of 0 also falls back to `thought`.
  const used = ({ output, thought }: EffortRun) => output || thought || 0
  // Has to come before the ratio: 0 / 1 would otherwise be judged as no difference.
  if (!used(low) && !used(max)) return { tone: 'caution', text: translate('两档都没有返回用量和思考内容，判断不了。') }
  // At least 1 below the line, so a low run that reported nothing doesn't divide by zero; 50
  // against 0 gives 50.
  const ratio = used(max) / Math.max(1, used(low))
  // Takes the first row that fits, so the rows must go from the highest bound down. The ratio is
  // compared unrounded; below 1.3 none fits and the verdict is "bad".
  const found = effortVerdicts.find(({ from }) => ratio >= from)
  return {
    tone: found?.tone ?? 'bad',
    text: translate(found?.text ?? '两档差不多（{0} 倍）：上游很可能没有把思考深度传给模型。', ratio.toFixed(1)),
  }
}
