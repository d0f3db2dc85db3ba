import { anyOf } from '../../../shared/basics/any-of'
import { lookUp } from '../../../shared/basics/look-up'
import type { ChatErrorInfo, ChatErrorKind } from '../../../shared/chat/turn-events'
import { contextLimitFromError } from '../../../shared/models/context-window'
import type { ProviderEntry } from '../../../shared/models/providers'
import { formatCount, translate } from '../../../shared/texts/translate'
import { AddressError, HttpError, isHtmlPage, isStrayPage, serverErrorText } from './http-error'
import { describeRequestError, errorMessage, strayPageText, technicalReason } from './provider-errors'
import { isSpendLimit, type RefusalKind, refusalKind, refusalNames } from './refusal-kind'

/** What the user is told of the request that failed. */
interface FailedRequest {
  /** The model's display name. */
  model?: string
  /** The thinking fields of the request asked for a longer answer. */
  thinking?: boolean
  /** It held pictures. */
  pictures?: boolean
}

/** Sorts a failure by what the user can do about it. */
export function classifyChatError(
  error: unknown,
  { model, thinking = false, pictures = false }: FailedRequest = {},
): ChatErrorInfo {
  if (error instanceof AddressError) return { kind: 'config', message: error.message, detail: '' }
  const http = error instanceof HttpError ? error : null
  const message = errorMessage(error)
  const serverText = http ? serverErrorText(http.body) : ''
  const [status, body] = http ? [http.status, http.body] : [0, message]
  const failure: Failure = {
    refusal: refusalKind({ status, body }),
    names: refusalNames(body).join(' '),
    status,
    body,
    message,
    serverText,
    text: `${serverText} ${message}`,
    name: model ? translate('「{0}」', model) : translate('当前模型'),
    thinking,
    pictures,
    wait: http?.retryAfter ?? 0,
  }
  const detail = technicalReason(error)
  const info = firstFitting(sureRules, failure) ??
    relayError(failure) ??
    firstFitting(rules, failure) ?? { kind: 'other', message: describeRequestError(error) }
  const taskId = taskIdOf(error)
  return { ...info, detail: detail === info.message ? '' : detail, ...(taskId && { taskId }) }
}

/** The display name of a model. The account's models are known to the user by theirs only. */
export function modelLabelOf(modelId: string, providers: ProviderEntry[]): string {
  const models = providers.flatMap(provider => provider.models)
  return models.find(({ id, label }) => id === modelId && label)?.label ?? modelId
}

interface Failure {
  refusal: RefusalKind | null
  /** By `refusalNames`. */
  names: string
  /** 0: no answer came at all. */
  status: number
  body: string
  message: string
  serverText: string
  /** All words there are. */
  text: string
  name: string
  thinking: boolean
  pictures: boolean
  /** How long the service asks us to wait, in milliseconds. */
  wait: number
}

type Sorted = Pick<ChatErrorInfo, 'kind' | 'message'>

interface Rule {
  kind: ChatErrorKind
  refusal?: RefusalKind
  /** As well as the refusal, where there is one. */
  when?(failure: Failure): boolean
  message(failure: Failure): string
}

const picturesRefused = anyOf(
  /image input is not supported|mmproj|does not accept images|不支持(图片|图像|视觉|多模态)/,
  /not support(ed)?[^.]{0,30}(image|vision|multi-?modal)|(image|vision|multimodal)[^.]{0,30}not (be )?support/,
  /image_url[^.]{0,40}(invalid|unsupported|not allowed|only supported)|unknown variant \W{0,2}image_url/,
  /no (endpoints|models|providers)[^.]{0,20} support image|not a multimodal model|at most 0 image/,
)
/** The model can't see pictures, and its service says so. */
export function isPictureRefused(error: unknown): boolean {
  return error instanceof HttpError && picturesRefused.test(serverErrorText(error.body))
}

const otherInterface = /接口不存在|invalid url|no route|unsupported endpoint|not supported for chat|不支持[该此]?接口/i

const minuteMs = 60_000

/** Who tries again every few seconds is only refused again. */
function waitText(wait: number): string {
  const minutes = Math.ceil(wait / minuteMs)
  return minutes < 100
    ? translate('这个服务的请求次数用完了，要过约 {0} 分钟才能再用。不想等就先换一个模型。', minutes)
    : translate('这个服务的请求次数用完了，要过约 {0} 小时才能再用。不想等就先换一个模型。', Math.ceil(minutes / 60))
}

const serverTrouble = () => translate('模型服务暂时出了问题，稍后再试一次。')

/** The first that fits counts. */
const sureRules: Rule[] = [
  { kind: 'other', when: isStrayPage, message: strayPageText },
  {
    kind: 'vision',
    when: ({ text }) => picturesRefused.test(text),
    message: ({ name }) => translate('{0}看不了图片。换一个支持识图的模型，或者去掉图片后再问。', name),
  },
  {
    kind: 'context',
    refusal: 'long',
    message: ({ text }) => {
      const limit = contextLimitFromError(text)
      return limit
        ? translate(
            '这次要发的内容超出了模型一次能读的长度（约 {0} tokens）。Tavrin 已记住这个上限，点「重试」会先压缩再发；也可以开一个新对话。',
            formatCount(limit),
          )
        : translate('对话太长，超出了模型能处理的长度。可以点「重试」，或开一个新对话。')
    },
  },
  {
    kind: 'filter',
    refusal: 'filter',
    message: () => translate('这次请求被服务商的内容安全审核拦下了，换个说法再试试。'),
  },
  {
    kind: 'filter',
    refusal: 'review',
    message: () => translate('OpenAI 复查时停下了这个任务：有些步骤可能不是你想要的。请看看它已经改了什么。'),
  },
]

const rules: Rule[] = [
  {
    kind: 'balance',
    refusal: 'money',
    when: ({ names }) => names.includes('freetieronly'),
    message: ({ name }) =>
      translate(
        '{0}的免费额度用完了，而这个账户设成了只用免费额度。到服务商的控制台把它关掉，就能按用量付费接着用；也可以换一个模型。',
        name,
      ),
  },
  {
    kind: 'balance',
    refusal: 'money',
    when: ({ names }) => names.includes('keylimit'),
    message: () =>
      translate('这个 API Key 自己的额度用完了，账户里也许还有余额。到服务商的网站调高它的上限，或者换一个 Key。'),
  },
  {
    kind: 'balance',
    refusal: 'money',
    when: isSpendLimit,
    message: () =>
      translate('这个账户本月的用量到了上限。到服务商的网站调高上限，或者等到下个月；想接着用，先换一个服务。'),
  },
  {
    kind: 'balance',
    refusal: 'money',
    message: ({ status, thinking }) => {
      const outOfCredit = translate('账户余额或额度不足，充值或换一个服务后再试。')
      return status === 403 && thinking
        ? outOfCredit +
            translate('余额不多时，中转站会按这次最多能写多少先预扣，思考越深扣得越多——调低思考深度也许还能先用着。')
        : outOfCredit
    },
  },
  {
    kind: 'other',
    refusal: 'access',
    when: ({ body }) => isHtmlPage(body),
    message: () =>
      translate(
        '这次请求没有到模型服务那里，被一个网页挡了回来：多半是公司网络的上网过滤，或者服务前面的防火墙。换一个网络再试，或者请管理员放行。',
      ),
  },
  {
    kind: 'closed',
    refusal: 'access',
    when: ({ names }) => names.includes('modelnotopen'),
    message: ({ name }) =>
      translate('{0}还没有在你的账户里开通，API Key 没有问题。换一个模型，或者先到这里开通：', name) +
      'https://console.volcengine.com/ark/region:ark+cn-beijing/openManagement',
  },
  {
    kind: 'closed',
    refusal: 'access',
    when: ({ names, text }) => names.includes('regionrestricted') || /region\b.{0,20} not supported/i.test(text),
    message: ({ name }) => translate('{0}在你所在的地区不能用，换一个模型试试。', name),
  },
  {
    kind: 'closed',
    refusal: 'access',
    when: ({ names }) => names.includes('privacyrestricted'),
    message: ({ name }) =>
      translate('按你账户里的隐私设置，没有服务商能提供{0}。到服务的网站放宽设置，或者换一个模型。', name),
  },
  {
    kind: 'auth',
    refusal: 'access',
    when: ({ status, text }) => status === 401 || /api.?key|token|unauthorized|authentication/i.test(text),
    message: () => translate('API Key 无效或已过期，请到设置 → 模型服务里检查。'),
  },
  {
    kind: 'auth',
    refusal: 'access',
    message: () => translate('没有权限使用这个模型或接口，请检查账户权限或 API Key。'),
  },
  { kind: 'server', refusal: 'busy', when: ({ status }) => status >= 500, message: serverTrouble },
  {
    kind: 'quota',
    refusal: 'busy',
    message: ({ wait, text }) => {
      if (wait > minuteMs) return waitText(wait)
      return !wait && /per.?day|daily|每[天日]/i.test(text)
        ? translate('这个服务今天的请求次数用完了，明天才能再用。不想等就先换一个模型。')
        : translate('请求太频繁被限流了，稍等几秒再试。')
    },
  },
  {
    kind: 'closed',
    refusal: 'unserved',
    message: ({ name }) => translate('这个服务现在没有能用{0}的线路。换一个模型，或者过一会儿再试。', name),
  },
  {
    kind: 'model',
    refusal: 'gone',
    message: ({ name }) => translate('这个服务没有{0}：可能已经下线，也可能名称写错了。换一个模型再问。', name),
  },
  {
    kind: 'model',
    refusal: 'missing',
    message: failure =>
      otherInterface.test(failure.text)
        ? translate(
            '这个服务没有为{0}提供对话接口：先看看接口地址对不对。如果它是视频或图片模型：到「设置 → 模型服务」点「获取模型列表」让 Tavrin 认出它，或者点它旁边的「接口」选择调用方式。',
            failure.name,
          )
        : notFound(failure),
  },
  {
    kind: 'memory',
    refusal: 'memory',
    message: ({ name }) =>
      translate('{0}需要的内存超过了这台电脑的可用内存。换一个小一点的模型，或者把上下文长度调短。', name),
  },
  {
    kind: 'other',
    refusal: 'large',
    message: () => translate('这次要发的内容太大，服务没有收下。去掉大的图片或文件，或者开一个新对话再试。'),
  },
  { kind: 'server', refusal: 'trouble', message: serverTrouble },
  {
    // They are sent again with every question: without a way to leave them out, the chat would be stuck.
    kind: 'pictures',
    refusal: 'value',
    when: ({ status, pictures }) => pictures && [400, 415, 422].includes(status),
    message: ({ name }) =>
      translate('可能是其中一张图片有问题，也可能是{0}看不了图片。去掉图片再问一次，或者换一个模型。', name),
  },
  {
    kind: 'other',
    refusal: 'value',
    when: ({ status }) => status === 400,
    message: () => translate('服务端拒绝了这次请求，可能是参数或内容不被这个模型支持。'),
  },
  {
    kind: 'network',
    when: ({ message }) => /ERR_|ECONN|ETIMEDOUT|ENOTFOUND|timed out|TimeoutError|fetch failed/i.test(message),
    message: ({ message }) => describeRequestError(message),
  },
]

function notFound({ name }: Failure): string {
  return translate('服务端找不到{0}，请检查接口地址和模型名称是否正确。', name)
}

function firstFitting(list: Rule[], failure: Failure): Sorted | null {
  const rule = list.find(
    ({ refusal, when }) => (refusal === undefined || refusal === failure.refusal) && (when?.(failure) ?? true),
  )
  return rule ? { kind: rule.kind, message: rule.message(failure) } : null
}

/** The service behind the user's Tavrin account names its errors. */
const relayErrors: Record<string, [ChatErrorKind, (name: string) => string]> = {
  unauthorized: ['signin', () => translate('先登录 Tavrin 账号，才能用 Tavrin 内置模型。')],
  insufficient_balance: ['recharge', () => translate('Tavrin 余额不足，充值后就能接着用。')],
  not_open: ['other', () => translate('Tavrin 内置模型还没有开放。')],
  model_not_found: ['model', name => translate('Tavrin 现在没有{0}了，换一个模型试试。', name)],
  model_unavailable: ['model', name => translate('Tavrin 的{0}暂时用不了，换一个模型试试。', name)],
  too_many_requests: ['quota', () => translate('请求太频繁了，稍等几秒再试。')],
  rate_limited: ['quota', () => translate('请求太频繁了，稍等几秒再试。')],
}
/** Errors that the account's relay explains itself, in the words of its message. */
const explained = ['invalid_request', 'wrong_kind', 'expired', 'not_found', 'not_ready']

function relayError({ body, serverText, name }: Failure): Sorted | null {
  const error = /"type"\s*:\s*"tavrin_(\w+)"/.exec(body)?.[1]
  if (!error) return null
  const known = lookUp(relayErrors, error)
  if (known) return { kind: known[0], message: known[1](name) }
  if (explained.includes(error) && !serverText.startsWith('{')) return { kind: 'other', message: serverText }
  return { kind: 'server', message: translate('Tavrin 内置模型暂时不可用，稍后再试。') }
}

/** Services that make media name the task that failed, so that its refund can be looked up. */
export function taskIdOf(error: unknown): string | undefined {
  return error instanceof Error && 'taskId' in error && error.taskId ? String(error.taskId) : undefined
}
