import { anyOf } from '../../../shared/basics/any-of'
import { jsonIn, valueAt } from '../../../shared/basics/values'
import { type HttpError, serverErrorText } from './http-error'

export type RefusalKind =
  /** Too many requests or jobs for now. */
  | 'busy'
  /** The account is empty, or has reached its limit. */
  | 'money'
  /** Somebody could take offence at the content. */
  | 'filter'
  /** The key is wrong, or may not use this. */
  | 'access'
  /** There is no such interface or model. */
  | 'missing'
  /** Something in the request is not as the service takes it. */
  | 'value'
  /** The request is too long, or a file in it too big. */
  | 'large'
  /** The model needs more memory than its computer has. */
  | 'memory'
  /** Something broke at the service. */
  | 'trouble'

type Refusal = Pick<HttpError, 'status' | 'body'>

/** What a service means by refusing. All who have to know ask here. Null: neither status nor words say anything. */
export function refusalKind({ status, body }: Refusal): RefusalKind | null {
  const words = wordsIn(body)
  if (status === 429) return kindOfTooMany(words)
  const sign = signs.find(({ statuses, pattern }) => statuses?.includes(status) || pattern.test(words))
  if (sign) return sign.kind
  if (status >= 500) return 'trouble'
  return status >= 400 ? 'value' : null
}

/** So many in a time, however few run at once. */
export function isRateLimit({ body }: Refusal): boolean {
  const words = wordsIn(body)
  return passingLimit.test(words) && !/concurren|\b(tasks|jobs)\b|并发/i.test(words)
}

const codePaths = ['', 'error.', 'output.', 'data.'].flatMap(path => [`${path}code`, `${path}type`])

/**
 * The message and the codes, in lines of their own. Without what a body repeats of the user's words, and without
 * addresses: a rate limit, too, links to a page on billing.
 */
function wordsIn(body: string): string {
  const [answer] = [jsonIn(body)].flat()
  const more = [...codePaths, 'error.metadata.raw'].map(path => valueAt(answer, path))
  return [serverErrorText(body), ...more].join('\n').replace(/https?:\/\/\S+/g, '')
}

/** The request was longer than what the model can read. */
export const contextOverflowPattern = anyOf(
  /context.{0,20}(length|window)|maximum context|too many tokens|token limit|超出.{0,6}(长度|上下文)/,
  /reduce the length|prompt is too long|input.{0,30}too long|input length should be/,
  /exceeds?.{0,30}(maximum|max|limit).{0,30}token/,
  /exceeds? context limit|exceeds the available context size|total length of all messages is too long/,
)

const noMoney = anyOf(
  /(余额|额度)不足|(余额|额度)已用尽|预扣费?额度失败|欠费|arrear|account.{0,20}overdue|overdue balance/,
  /insufficient.{0,10}(quota|balance|funds|credit)|exceeded.{0,30}quota|not enough (quota|balance|credit)/,
  /(quota|balance|credits?)\b.{0,20}(exhausted|not enough|insufficient|too low|depleted)|exhausted balance/,
  /pre.?consume.{0,20}quota|quota exceeded|billing|spending limit|used all.{0,20}credits/,
)

/** Such limits are called quotas, too. */
const passingLimit = anyOf(
  /throttl|rate.?limit|per.?(second|minute|min|day)\b|\b[rt]pm\b|\bqps\b/,
  /(retry|again) (in|after) \d/,
)

function kindOfTooMany(words: string): RefusalKind {
  if (/request too large/i.test(words)) return 'large'
  return noMoney.test(words) && !passingLimit.test(words) ? 'money' : 'busy'
}

interface Sign {
  kind: RefusalKind
  /** These need no words. */
  statuses?: number[]
  pattern: RegExp
}

/** The first that fits counts: services use the same status for very different things. */
const signs: Sign[] = [
  {
    kind: 'filter',
    statuses: [451],
    pattern: anyOf(
      /content.?(filter|policy|safety|moderation|management)|responsible ai|\bnsfw\b/,
      /sensitive.?(content|information|word|material)|put.{0,5}sensitive|(inappropriate|prohibited|unsafe).?content/,
      /\bsafety.(system|filter|polic|check|reason|input|output)|(input|prompt|content) was flagged/,
      /(blocked|rejected|flagged|refused).{0,20}(moderation|polic)|moderat(ed\b|ion.?(blocked|failed))/,
      /violat.{0,60}(polic|guideline|terms)|datainspection|risk.?control|审核|违规|敏感|风控/,
    ),
  },
  {
    kind: 'memory',
    pattern: /(more|insufficient|not enough) (system |gpu |video )?(memory|vram)|out of memory|(内存|显存)不足/i,
  },
  {
    kind: 'large',
    statuses: [413],
    pattern: anyOf(
      contextOverflowPattern,
      /(file|image|video|audio|payload|request|body)\b.{0,40}(too (large|big)|exceeds? \d+ ?[mk]i?b\b)/,
    ),
  },
  { kind: 'money', statuses: [402], pattern: noMoney },
  {
    kind: 'busy',
    pattern: anyOf(
      /concurren|too many (tasks|jobs|requests|running)|rate.?limit|limit.?exceeded|server busy|overload|throttl/,
      /并发|任务数.{0,6}(上限|超)|队列已满|繁忙|负载|请求过于频繁/,
    ),
  },
  {
    kind: 'access',
    statuses: [401, 403],
    pattern: anyOf(
      /invalid.{0,10}(api.?key|\btoken\b)|incorrect api key|api key not valid|unauthorized|authentication/,
      /not (been )?activated|permission.?denied|未开通/,
    ),
  },
  {
    kind: 'missing',
    statuses: [404, 405, 410, 501],
    pattern: anyOf(
      /\bnot ?found|model.?not.?found|no such|(does not|doesn't|not) exist|未找到|不存在|无可用渠道|no available channel/,
      /(invalid|unsupported|unknown) (url|path|endpoint|route|model)\b|no route|不支持[该此]?(接口|模型)/,
      /not support(ed)? (by |in |on |for )?(this |the )?(api|endpoint|interface|operation|chat)\b/,
      /(api|endpoint|interface|model) (\S+ )?is not (supported|available)/,
      /is not a valid model id|supported api model names are/,
      /\bmodel\b.{0,60} (decommissioned|retired|discontinued|no longer (available|supported))/,
    ),
  },
  // In the middle of an answer it comes without a status.
  { kind: 'trouble', pattern: /(internal|server)_error|internal server error/i },
]
