import { anyOf } from '../../../shared/basics/any-of'
import { asText, jsonIn, valueAt } from '../../../shared/basics/values'
import { type HttpError, serverErrorText } from './http-error'

export type RefusalKind =
  /** Too many requests or jobs for now. */
  | 'busy'
  /** The account is empty, or has reached its limit. */
  | 'money'
  /** Somebody could take offence at the content. */
  | 'filter'
  /** The service has looked at a task's steps, and stopped it. */
  | 'review'
  /** The key is wrong, or may not use this. */
  | 'access'
  /** The service has no such model, or has it no longer. */
  | 'gone'
  /** The model is there, but nobody serves it for now: a relay has no channel for it. */
  | 'unserved'
  /** There is no such interface, or not for this model. */
  | 'missing'
  /** Something in the request is not as the service takes it. */
  | 'value'
  /** More words than the model reads at once. */
  | 'long'
  /** The request has too many bytes, or a file in it. */
  | 'large'
  /** The model needs more memory than its computer has. */
  | 'memory'
  /** Something broke at the service. */
  | 'trouble'

type Refusal = Pick<HttpError, 'status' | 'body'>

/** What a service means by refusing. All who have to know ask here. Null: neither status nor words say anything. */
export function refusalKind({ status, body }: Refusal): RefusalKind | null {
  const words = wordsIn(body)
  // Relays call it "model_not_found", too.
  if (noChannel.test(words)) return 'unserved'
  const names = refusalNames(body).join('\n')
  if (status === 429 || names.includes('insufficientquota')) return kindOfTooMany(words)
  const sign =
    signs.find(({ names: own }) => own?.test(names)) ??
    signs.find(({ statuses, words: own }) => statuses?.includes(status) || own?.test(words))
  if (sign) return sign.kind
  if (status >= 500) return 'trouble'
  return status >= 400 ? 'value' : null
}

/** So many in a time, however few run at once. */
export function isRateLimit({ body }: Refusal): boolean {
  const words = wordsIn(body)
  return passingLimit.test(words) && !/concurren|\b(tasks|jobs)\b|并发/i.test(words)
}

/** The account has money, but may spend no more of it this month. */
export function isSpendLimit({ body }: Pick<Refusal, 'body'>): boolean {
  return spendLimit.test(wordsIn(body))
}

const namePaths = [
  ...['', 'error.', 'output.', 'data.'].flatMap(path => [`${path}code`, `${path}type`]),
  'error.metadata.error_type',
  'error.metadata.limit_source',
  'error.availability.code',
  'error.details.error_code',
]

/** What the service calls its refusal, in small letters and digits: each writes "RateLimit" in its own way. */
export function refusalNames(body: string): string[] {
  return codesIn(body).map(code => code.toLowerCase().replace(/[^a-z\d]/g, ''))
}

function codesIn(body: string): string[] {
  const [answer] = [jsonIn(body)].flat()
  return namePaths.map(path => asText(valueAt(answer, path))).filter(Boolean)
}

/** What the service says, with the words of the one behind it. Nothing else of the body, which may repeat the user's. */
export function refusalText(body: string): string {
  const [answer] = [jsonIn(body)].flat()
  return [serverErrorText(body), asText(valueAt(answer, 'error.metadata.raw'))].join('\n')
}

/** The text and the codes, without addresses: a rate limit, too, links to a page on billing. */
function wordsIn(body: string): string {
  return [refusalText(body), ...codesIn(body)].join('\n').replace(/https?:\/\/\S+/g, '')
}

const noChannel = /无可用渠道|no available channel|^no_endpoints$/im

const noMoney = anyOf(
  /(余额|额度)不足|(余额|额度)已用尽|预扣费?额度失败|欠费|arrear|overdue/,
  /insufficient.{0,10}(quota|balance|funds|credit)|exceeded.{0,30}quota|not enough (quota|balance|credit)/,
  /(quota|balance|credits?)\b.{0,20}(exhausted|not enough|insufficient|too low|depleted)|exhausted balance/,
  /quota exceeded|billing|spending limit|used all.{0,20}credits/,
)

/** One service calls that a rate limit, too. */
const spendLimit = /spend_limit_reached|reached your specified .{0,20}usage limits/i

/** Such limits are called quotas, too. */
const passingLimit = anyOf(
  /throttl|rate.?limit|per.?(second|minute|min|day)\b|\b[rt]pm\b|\bqps\b|allocated quota/,
  /(retry|again) (in|after) \d/,
)

function kindOfTooMany(words: string): RefusalKind {
  if (/request too large/i.test(words)) return 'large'
  if (spendLimit.test(words)) return 'money'
  return noMoney.test(words) && !passingLimit.test(words) ? 'money' : 'busy'
}

interface Sign {
  kind: RefusalKind
  /** What services call it, as `refusalNames` has it. A name that fits goes before all words. */
  names?: RegExp
  /** These need no words. */
  statuses?: number[]
  words?: RegExp
}

/** The first that fits counts: services use the same status for very different things. */
const signs: Sign[] = [
  { kind: 'review', names: /misalignmentpolicyviolation/ },
  {
    kind: 'long',
    names: /contextlength|contextsize|contextwindow|prompttokens|^1261$/m,
    words: anyOf(
      /context.{0,20}(length|window)|maximum (context|prompt)|too many tokens|token limit|超出.{0,6}(长度|上下文)|超长/,
      /reduce the length|prompt is too long|input.{0,30}too long|input length should be|exceeds? max length/,
      /exceeds?.{0,30}(maximum|max|limit).{0,30}token/,
      /exceeds? context limit|exceeds the available context size|total length of all messages is too long/,
    ),
  },
  {
    kind: 'filter',
    names: /content(filter|policy)|sensitivecontent|textrisk|datainspection|moderation|biopolicy/,
    statuses: [451],
    words: anyOf(
      /content.?(filter|policy|safety|moderation|management)|responsible ai|\bnsfw\b/,
      /sensitive.?(content|information|word|material)|(inappropriate|prohibited|unsafe).?content/,
      /\bsafety.(system|filter|polic|check|reason|input|output)|(input|prompt|content) was flagged/,
      /(blocked|rejected|flagged|refused).{0,20}(moderation|polic)|moderat(ed\b|ion.?(blocked|failed))/,
      /violat.{0,60}(polic|guideline|terms)|risk.?control|审核|违规|敏感|风控/,
    ),
  },
  {
    kind: 'memory',
    words: /(more|insufficient|not enough) (system |gpu |video )?(memory|vram)|out of memory|(内存|显存)不足/i,
  },
  {
    kind: 'large',
    statuses: [413],
    words: /(file|image|video|audio|payload|request|body)\b.{0,40}(too (large|big)|exceeds? \d+ ?[mk]i?b\b)/i,
  },
  {
    kind: 'money',
    names: /overdue|insufficientuserquota|freetieronly|openrouter(credits|keylimit)|^(1113|30001)$/m,
    statuses: [402],
    words: anyOf(noMoney, spendLimit),
  },
  {
    kind: 'busy',
    names: /ratelimit|throttling|overloaded|inflightbudget|^50505$/m,
    words: anyOf(
      /concurren|too many (tasks|jobs|requests|running)|rate.?limit|limit.?exceeded|server busy|overload|throttl/,
      /并发|任务数.{0,6}(上限|超)|队列已满|繁忙|负载|请求过于频繁/,
    ),
  },
  {
    kind: 'gone',
    names: /model(notfound|deprecated|decommissioned)|invalidmodel|invalidendpointormodel|^(1211|20012)$/m,
    words: anyOf(
      /\bmodels?\b.{0,80}(not (found|exist)|doesn't exist|decommissioned|retired|discontinued|no longer (available|supported))/,
      /not found the model|(invalid|unknown) model\b|is not a valid model id|supported api model names are|模型.{0,9}不存在/,
      /^model: \S+(\n|$)/,
    ),
  },
  {
    kind: 'access',
    names: /modelnotopen|apikey|(privacy|region)restricted/,
    statuses: [401, 403],
    words: anyOf(
      /invalid.{0,10}(api.?key|\btoken\b)|incorrect api key|api key not valid|unauthorized|authentication/,
      /not (been )?activated|permission.?denied|未开通/,
    ),
  },
  {
    kind: 'missing',
    statuses: [404, 405, 410, 501],
    words: anyOf(
      /\bnot ?found|no such|(does not|doesn't|not) exist|未找到|不存在/,
      /(invalid|unsupported|unknown) (url|path|endpoint|route|model)\b|no route|不支持[该此]?(接口|模型)/,
      /not support(ed)? (by |in |on |for )?(this |the )?(api|endpoint|interface|operation|chat)\b/,
      /(api|endpoint|interface|model) (\S+ )?is not (supported|available)/,
    ),
  },
  // In the middle of an answer it comes without a status.
  { kind: 'trouble', words: /(internal|server)_error|internal server error|provider_unavailable|^(server|timeout)$/im },
]
