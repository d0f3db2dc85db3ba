import { lookUp } from '../../shared/look-up'
import { translate } from '../../shared/texts/translate'

/** What a failed request to the account service means to the user. */
export function accountErrorText(status: number, failure: AccountFailure, redeeming: boolean): string {
  const { error = '', retryAfter = 60, left = 0 } = failure
  if (error === 'too_many' && redeeming) return translate('试错太多次了，一小时后再试')
  const text = lookUp(errorTexts, error)
  return text ? translate(text, error === 'too_soon' ? retryAfter : left) : translate('账号服务出错了（{0}）', status)
}

export interface AccountFailure {
  error?: string
  /** Seconds. */
  retryAfter?: number
  /** Tries. */
  left?: number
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
}
