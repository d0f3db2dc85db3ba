import type { MessageVariant } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'

/** A failed answer as its card shows it. */
export interface ErrorView {
  kind: ErrorKind
  message: string
  /** What the service said; empty when there is no more to say. */
  detail: string
}

export type ErrorKind = NonNullable<MessageVariant['errorKind']>

export function errorView(variant: MessageVariant): ErrorView {
  return variant.errorKind ? errorFromKind(variant) : classifyErrorText(variant.error || translate('未知错误'))
}

/** Services report a spent balance in many ways, some of them as a wrong key. */
export function errorFromKind({ errorKind = 'other', error = '', errorDetail = '' }: MessageVariant): ErrorView {
  const spent =
    (errorKind === 'auth' && balanceErrorPattern.test(errorDetail)) || (errorKind === 'quota' && error.includes('余额'))
  return spent
    ? {
        kind: 'balance',
        message: translate('账户余额或额度不足，充值或换一个服务后再试。'),
        detail: errorDetail,
      }
    : { kind: errorKind, message: error, detail: errorDetail }
}

const balanceErrorPattern =
  /余额不足|额度不足|(?:余额|额度)已用尽|预扣费?额度失败|insufficient.{0,10}(?:quota|balance|funds|credit)|exceeded.{0,30}quota|quota.{0,20}(?:exhausted|not enough|insufficient)|credit balance is too low|pre.?consume.{0,20}quota/i

/** For failures that were stored without a kind: their text tells it. */
export function classifyErrorText(text: string): ErrorView {
  const colon = text.search(/(?!^)[:：]\s*[{[]/)
  const head = colon < 0 ? text : text.slice(0, colon)
  const body = colon < 0 ? '' : text.slice(colon + 1).trim()
  const { kind, message, whole } = rules.find(rule => rule.pattern.test(text)) ?? { kind: 'other' as const }
  return { kind, message: message ? translate(message) : head, detail: body || (whole ? text : '') }
}

interface ErrorRule {
  kind: ErrorKind
  pattern: RegExp
  /** In place of what stands before the service's own words. */
  message?: string
  /** The whole text is the detail when the service said nothing apart. */
  whole?: boolean
}

/** The first one that matches counts. */
const rules: ErrorRule[] = [
  {
    kind: 'vision',
    pattern:
      /image input is not supported|not support(?:ed)?[^.]{0,30}(?:image|vision|multimodal)|mmproj|不支持(?:图片|图像|视觉)/i,
    message: '当前模型看不了图片。换一个支持识图的模型，或者去掉图片后再问。',
    whole: true,
  },
  {
    kind: 'context',
    pattern: /context.{0,20}(?:length|window)|maximum context|too many tokens/i,
    message: '对话太长，超出了模型能处理的长度。',
    whole: true,
  },
  {
    kind: 'filter',
    pattern: /451|审核|content.?(?:filter|policy)/i,
    message: '这次请求被服务商的内容安全审核拦下了，换个说法再试试。',
  },
  { kind: 'balance', pattern: /余额不足|insufficient.{0,10}(?:quota|balance)/i },
  { kind: 'auth', pattern: /API Key|401|403/ },
  { kind: 'quota', pattern: /429|余额|额度/ },
  { kind: 'model', pattern: /404|模型不存在/ },
  {
    kind: 'server',
    pattern: /（5\d\d）/,
    message: '模型服务暂时出了问题，稍后再试一次。',
    whole: true,
  },
]
