/*
 * Answers the requests about the relay catalogue by passing them on to the account service and
 * checking what comes back. Each handler hands AccountService a path and the shape it expects; the
 * call resolves only if that shape accepts the body, and otherwise throws an error that can be
 * shown. Reading, saving, resetting and checking all answer with the whole catalogue in one shape.
 * No state is kept here between requests.
 */
import type {
  EffortRun,
  EffortTestAnswer,
  RelayCatalog,
  RelayModel,
  RelayUpstream,
  UpstreamModelsAnswer,
  UpstreamTestAnswer,
} from '../../shared/account/relay-catalog'
import { type Shape, shape } from '../../shared/basics/shape'
import { catalogRequests } from '../../shared/channels/account'
import { answerRequests, type Program } from '../shell'
import { figure, tokenPrice, videoLimits, yesOrNo } from './answers'
import type { AccountService } from './service'

const { text, number, list, table, record, or } = shape

/** The catalogue is written back whole: an entry that was skipped here would be deleted by the next change. */
function wholeList<Item>(item: Shape<Item>): Shape<Item[]> {
  // The answer must be an array of which list kept every item. If it keeps two of three entries, 2
  // !== 3 and the result is undefined instead of a shortened list.
  return answered => {
    const items = list(item)(answered)
    return Array.isArray(answered) && items?.length === answered.length ? items : undefined
  }
}

const upstream = record<RelayUpstream>(
  { id: text, name: or(text, ''), base: or(text, ''), currency: or(text, 'cny') },
  {
    rate: number,
    keyEnv: text,
    key: record({}, { source: text, tail: text }),
    checked: record({ ok: yesOrNo, at: number }, { n: number }),
  },
)
/**
 * Defaults differ by field: a missing context becomes 0, a missing cachedRatio 1, missing tiers an
 * empty list. The flags go through Boolean, so 1 reads as true and a missing one as false.
 */
const model = record<RelayModel>(
  {
    id: text,
    name: or(text, ''),
    upstream: text,
    context: figure,
    vision: yesOrNo,
    thinking: yesOrNo,
    cachedRatio: or(number, 1),
    tiers: or(list(tokenPrice), []),
    enabled: yesOrNo,
    available: yesOrNo,
  },
  {
    upstreamModel: text,
    kind: text,
    cacheWriteRatio: number,
    image: record({ price: figure }),
    video: record({ unit: text, prices: or(table(number), {}), durations: or(list(number), []) }, videoLimits),
    gone: record({ since: figure }),
    sell: list(tokenPrice),
    media: record({}, { price: number, unit: text, prices: table(number) }),
  },
)
/**
 * Any other word counts as not told, so the entry goes without a kind.
 */
const mediaKind: Shape<string> = told => (told === 'image' || told === 'video' ? told : undefined)
/**
 * Spread into the optional fields below: an upstream's failure arrives as data beside ok: false,
 * while a failure of the account service itself is thrown by AccountService.
 */
const failure = { status: number, message: text }

const answers = {
  catalog: record<RelayCatalog>({
    multiplier: number,
    upstreams: wholeList(upstream),
    models: wholeList(model),
    custom: yesOrNo,
    envKeys: or(list(text), []),
  }),
  models: record<UpstreamModelsAnswer>(
    {
      ok: yesOrNo,
      models: or(list(text), []),
      contexts: or(table(number), {}),
      media: or(table(record({}, { kind: mediaKind, ...videoLimits })), {}),
    },
    failure,
  ),
  test: record<UpstreamTestAnswer>(
    { ok: yesOrNo },
    {
      ...failure,
      firstMs: number,
      ms: number,
      text,
      usage: record({ input: figure, output: figure, cached: figure, written: figure }),
    },
  ),
  effort: record<EffortTestAnswer>({
    runs: list(
      record<EffortRun>({ effort: text, ok: yesOrNo, ms: figure }, { ...failure, output: number, thought: number }),
    ),
  }),
}

/** Where the service asks upstreams, each time limit lies a little beyond its own. */
export function answerCatalog({ platform }: Program, service: AccountService): void {
  answerRequests(platform.channels, catalogRequests, {
    adminCatalog: () => service.get('/v1/admin/catalog', answers.catalog),
    adminSaveCatalog: (_, catalog) => service.post('/v1/admin/catalog', catalog, answers.catalog),
    adminResetCatalog: () => service.post('/v1/admin/catalog/reset', {}, answers.catalog),
    // Replaces the service's default limit of 20 s, which the three catalogue calls above keep.
    adminCheckCatalog: () => service.post('/v1/admin/catalog/check', {}, answers.catalog, { timeoutMs: 90_000 }),
    upstreamModels: (_, target) =>
      service.post('/v1/admin/upstream/models', target, answers.models, { timeoutMs: 30_000 }),
    // The model is set after the spread, so the name given here wins over a model field in target.
    upstreamTest: (_, target, name, api) =>
      service.post('/v1/admin/upstream/test', { ...target, model: name, api }, answers.test, { timeoutMs: 60_000 }),
    upstreamEffort: (_, target, name, api) =>
      service.post('/v1/admin/upstream/effort', { ...target, model: name, api }, answers.effort, {
        timeoutMs: 330_000,
      }),
  })
}
