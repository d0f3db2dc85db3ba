import { lookUp } from '../../shared/basics/look-up'
import { shape } from '../../shared/basics/shape'
import { translate } from '../../shared/texts/translate'

/** What the user was doing, where the same code of the service means something else. */
export type ErrorContext = 'redeem' | 'pay'

interface AccountErrorBody {
  error?: string
  /** Seconds. */
  retryAfter?: number
  /** Tries. */
  left?: number
  /** The rule that a catalogue breaks, and the upstream or model that does. */
  why?: string
  at?: string
}

const { text, number, record } = shape
const errorBody = record<AccountErrorBody>({}, { error: text, retryAfter: number, left: number, why: text, at: text })

/** What a failed request to the account service means to the user. */
export function describeAccountError(status: number, body: unknown, context?: ErrorContext): string {
  const { error = '', retryAfter = 60, left = 0, why = '', at = '' } = errorBody(body) ?? {}
  if (error === 'bad_catalog') return describeCatalogError(why, at)
  const known = (context && lookUp(textsInContext[context], error)) ?? lookUp(errorTexts, error)
  return known ? translate(known, error === 'too_soon' ? retryAfter : left) : translate('账号服务出错了（{0}）', status)
}

function describeCatalogError(why: string, at: string): string {
  const known = lookUp(catalogTexts, why)
  return known ? translate(known, at) : translate('没保存：有一项不对（{0}）', why)
}

const errorTexts: Record<string, string> = {
  bad_email: '邮箱格式不对',
  too_soon: '发得太快了，{0} 秒后再试',
  too_many: '验证码发得太多了，过一会儿再试',
  mail_failed: '验证码没发出去：检查一下邮箱地址，或者过一会儿再试',
  no_code: '验证码已过期，请重新发送',
  wrong_code: '验证码不对，还能再试 {0} 次',
  too_many_tries: '试错太多次了，请重新发送验证码',
  disabled: '这个账号已被停用',
  unauthorized: '登录已失效，请重新登录',

  bad_card: '充值码不对，检查一下有没有输错',
  card_used: '这个充值码已经被用过了',
  card_yours: '这个充值码你已经兑换过了',
  card_void: '这个充值码已经作废',
  pay_unavailable: '还没开通在线充值',
  pay_failed: '支付宝下单没成功，过一会儿再试',
  no_order: '找不到这笔订单',

  forbidden: '只有管理员能看',
  bad_amount: '金额不对',
  bad_count: '数量不对：一次 1 到 500 张',
  bad_url: '链接要以 http:// 或 https:// 开头',
  no_user: '找不到这个账号',
  bad_base: '地址不对：要以 http:// 或 https:// 开头',
  no_key: '还没有 Key：选一个 GitHub 机密，或者在这里填一个',
  bad_model: '模型名不对',
}

const textsInContext: Record<ErrorContext, Record<string, string>> = {
  redeem: { too_many: '试错太多次了，一小时后再试' },
  pay: { too_many: '下单太频繁了，过一会儿再试', bad_amount: '充值金额要在 ¥1 到 ¥2000 之间' },
}

const catalogTexts: Record<string, string> = {
  multiplier: '倍率要在 1 到 10 之间',
  upstream_id: '上游的标识不对或重复了',
  upstream_dup: '上游的标识不对或重复了',
  base: '「{0}」的地址不对：要以 http:// 或 https:// 开头',
  rate: '「{0}」的美元价格换算不对：1 美元合多少元，要大于 0',
  key_env: '「{0}」选的 GitHub 机密名不对',
  key: '「{0}」的 Key 不对：至少 8 个字符，不能有空格',
  model_id: '模型名「{0}」不对：只能有字母、数字和 . _ - : / @ +',
  model_dup: '模型「{0}」已经有了',
  model_upstream: '模型「{0}」的上游不存在',
  context: '模型「{0}」的上下文长度不对',
  cached: '模型「{0}」的缓存价比例要在 0 到 100% 之间',
  cache_write: '模型「{0}」的写入缓存价比例要在 0 到 1000% 之间',
  price: '模型「{0}」的价格不对：输入、输出价格都要填，不能是负数',
}
