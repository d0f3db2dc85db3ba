/*
 * Turns up to two requests to the service into one verdict. The listing comes first because the
 * second request needs a model name out of it, and a failure at any step ends the check with a bad
 * verdict.
 */
import type { UpstreamTarget } from '../../../../shared/relay-catalog'
import { translate } from '../../../../shared/texts/translate'
import { ipcClient } from '../../../state'
import { isClaudeFamilyName } from '../names'
import { failureText, type Verdict } from '../Verdict'

const good = (text: string): Verdict => ({ tone: 'good', text })
const bad = (text: string): Verdict => ({ tone: 'bad', text })

/** Whether an upstream lists its models and, where it is to take the Messages format, answers in that too. */
export async function checkConnection(target: UpstreamTarget, anthropic: boolean): Promise<Verdict> {
  const listing = await ipcClient.upstreamModels(target)
  if (!listing.ok) return bad(translate('连不上：{0}', failureText(listing, translate('等了 15 秒没有回应'))))
  // Also opens the later verdicts, so a failed format test still tells that the listing worked.
  const found = translate('能连上，它有 {0} 个模型', listing.models.length)
  if (!anthropic) return good(found)

  // One model stands for the rest: the first match in the listing's order is tried and named in
  // the verdict.
  const model = listing.models.find(isClaudeFamilyName)
  if (!model) return bad(translate('{0}，但列表里没有 Claude 模型，Anthropic 原生接口用不上', found))
  const test = await ipcClient.upstreamTest(target, model, 'anthropic')
  if (test.ok) return good(translate('{0}；Anthropic 原生接口也能用（试的是 {1}）', found, model))
  const why = failureText(test, translate('等了 45 秒没有回应'))
  return bad(translate('{0}，但 Anthropic 原生接口不通（试的是 {1}）：{2}', found, model, why))
}
