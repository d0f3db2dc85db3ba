/*
 * Runs `searchWeb` against a fake network and checks both what was asked and what came back.
 * `roads` builds the two roads that a search can take, `fetch` for services and a hidden window
 * for result pages, and both write into one list, so a test can read the requests in the order
 * they were made. The first tests pin addresses, bodies and the cleaning of hits; the later ones
 * pin who steps in for an engine that fails, and what is told of it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { settingsDefaults, type WebSearchSettings } from '../../../shared/settings/settings'
import type { SearchFilters, SearchHit } from '../../../shared/workspace'
import { searchWeb } from './search-web'

const hit = (title: string, url = 'https://a.test/'): SearchHit => ({ title, url, snippet: '' })

afterEach(() => vi.unstubAllEnvs())

/** Search services that answer by their host's name, and result pages by theirs. What is missing finds nothing. */
function roads(answers: Record<string, unknown> = {}, pages: Record<string, SearchHit[]> = {}) {
  const asked: { url: URL; headers?: Record<string, string>; body?: unknown }[] = []
  return {
    asked,
    fetch: async (address: string, { headers, body }: { headers?: Record<string, string>; body?: unknown } = {}) => {
      const url = new URL(address)
      // Headers and body are left out when not given, so a GET is recorded without a `body` and
      // compares equal to `undefined`.
      asked.push({ url, ...(headers && { headers }), ...(body !== undefined && { body: JSON.parse(String(body)) }) })
      const answer = answers[url.hostname]
      return answer instanceof Response ? answer : Response.json(answer ?? {})
    },
    reader: {
      loadInHiddenWindow: async (address: string) => {
        const url = new URL(address)
        asked.push({ url })
        return pages[url.hostname.split('.').at(-2) ?? ''] ?? []
      },
    },
  }
}

const settings = (change: Partial<WebSearchSettings>): WebSearchSettings => ({
  ...settingsDefaults.webSearch,
  ...change,
})
const keys = { tavilyKey: 't', bochaKey: 'b', zhipuKey: 'z', braveKey: 'v', searxngUrl: 'http://own.test/x/' }
/**
 * Title and address stand under two names each, since services differ in how they name them; one
 * entry then fits every row below. The tags and the double space must be gone in the hit: `A
 * lamp`.
 */
const entry = { title: '<b>A</b>  lamp', name: '<b>A</b>  lamp', url: 'https://a.test/', link: 'https://a.test/' }
const found = [{ ...entry, content: 'On\nthe cape', summary: 'On the cape', description: 'On the <i>cape</i>' }]
/**
 * Two sites, because the engines take them differently: as a list, as a text joined by `|`, as an
 * `OR` in the query, or the first site alone.
 */
const filters: SearchFilters = { recency: 'week', sites: ['a.test', 'b.test'], region: 'GB', count: 12 }

test.each([
  [
    'tavily',
    { results: found },
    'https://api.tavily.com/search',
    {
      query: 'lamps',
      max_results: 12,
      search_depth: 'basic',
      time_range: 'week',
      include_domains: ['a.test', 'b.test'],
      country: 'united kingdom',
    },
  ],
  [
    'bocha',
    { data: { webPages: { value: found } } },
    'https://api.bochaai.com/v1/web-search',
    { query: 'lamps', count: 12, summary: true, freshness: 'oneWeek', include: 'a.test|b.test' },
  ],
  [
    'zhipu',
    { search_result: found },
    'https://open.bigmodel.cn/api/paas/v4/web_search',
    {
      search_query: 'lamps',
      search_engine: 'search_std',
      search_intent: false,
      count: 12,
      search_recency_filter: 'oneWeek',
      search_domain_filter: 'a.test',
    },
  ],
  [
    'brave',
    { web: { results: found } },
    'https://api.search.brave.com/res/v1/web/search?q=lamps (site:a.test OR site:b.test)&count=12&freshness=pw&country=GB',
    undefined,
  ],
  [
    'searxng',
    { results: found },
    'http://own.test/x/search?q=lamps (site:a.test OR site:b.test)&format=json&time_range=week&language=en-GB',
    undefined,
  ],
] as const)('%s is asked in its own words', async (provider, answer, address, body) => {
  const { asked, ...net } = roads({ [new URL(address).hostname]: answer })
  const outcome = await searchWeb({ query: 'lamps', settings: settings({ provider, ...keys }), filters }, net)
  expect(outcome).toEqual({
    engine: provider,
    hits: [{ title: 'A lamp', url: 'https://a.test/', snippet: 'On the cape' }],
  })
  expect(decodeURIComponent(asked[0]?.url.href ?? '').replaceAll('+', ' ')).toBe(address)
  expect(asked[0]?.body).toEqual(body)
})

test('result pages are asked for what the model wants, each in its own way', async () => {
  // The clock is fixed because two engines turn a period into dates. 1 January 2024 is day 19723
  // since 1970, and 365 days before it is 19358, as in Bing's filter; in Baidu's, 1704067200 minus
  // seven days of 86400 seconds is 1703462400.
  vi.useFakeTimers({ now: Date.UTC(2024, 0, 1) })
  const redirect = `https://www.bing.com/ck/a?u=a1${Buffer.from('https://b.test/灯').toString('base64url')}`
  const { asked, ...net } = roads({}, { bing: [hit('Far', redirect), hit('Odd', 'https://www.bing.com/ck/a?u=a1eHg')] })
  const year: SearchFilters = { ...filters, recency: 'year', sites: ['a.test'], region: 'CN' }
  const { hits } = await searchWeb({ query: 'lamps', settings: settings({}), filters: year }, net)
  expect(hits.map(({ url }) => url)).toEqual(['https://b.test/灯', 'https://www.bing.com/ck/a?u=a1eHg'])

  vi.stubEnv('TAVRIN_SEARCH_PAGES', 'http://here.test/pages//')
  // No page is set for this host, so Bing, then DuckDuckGo and Baidu find nothing and the search
  // is rejected. The rejection is swallowed, as only the three requests matter here.
  await searchWeb({ query: 'lamps', settings: settings({}), filters }, net).catch(() => {})
  vi.useRealTimers()
  expect(asked.map(({ url }) => decodeURIComponent(url.href).replaceAll('+', ' '))).toEqual([
    'https://www.bing.com/search?q=lamps site:a.test&form=QBLH&count=12&filters=ex1:"ez5_19358_19723"&cc=CN',
    'http://here.test/pages/bing?q=lamps (site:a.test OR site:b.test)&form=QBLH&count=12&filters=ex1:"ez2"&cc=GB&ensearch=1',
    'http://here.test/pages/ddg?q=lamps (site:a.test OR site:b.test)&kl=uk-en&df=w',
    'http://here.test/pages/baidu?wd=lamps site:a.test&rn=12&gpc=stf=1703462400,1704067200|stftype=1',
  ])
})

const noKey = '未设置 Tavily API Key（设置 → 联网搜索）'
const refused = () => new Response('{"error":{"message":"bad key"}}', { status: 401 })

// Each row gives the settings to change, the arguments of `roads` and the whole outcome. In the
// last row Bing's page is empty and no substitute has a key, so `ddg` and `baidu` are asked
// together; `ddg` finds nothing, which counts as a failure, and `baidu` wins.
test.each<[string, Partial<WebSearchSettings>, Parameters<typeof roads>, object]>([
  [
    'a chosen service that finds nothing is believed',
    { provider: 'brave', ...keys },
    [],
    { engine: 'brave', hits: [] },
  ],
  [
    'a result without words is one',
    { provider: 'searxng', ...keys },
    [{ 'own.test': { results: [{ ...entry, content: null }] } }],
    { engine: 'searxng', hits: [hit('A lamp')] },
  ],
  [
    'without its key, others step in',
    { provider: 'tavily' },
    [{}, { bing: [hit('B')] }],
    { engine: 'bing', hits: [hit('B')], via: { from: 'tavily', why: noKey } },
  ],
  [
    'a service that refuses in an answer without results has found nothing to be believed',
    { provider: 'bocha', bochaKey: 'b' },
    [{ 'api.bochaai.com': { code: '403', message: 'No money', data: null } }, { bing: [hit('B')] }],
    { engine: 'bing', hits: [hit('B')], via: { from: 'bocha', why: 'HTTP 200: No money' } },
  ],
  [
    'an empty page is not believed',
    { provider: 'bing', zhipuKey: 'z' },
    [{ 'open.bigmodel.cn': { search_result: [entry] } }],
    { engine: 'zhipu', hits: [hit('A lamp')], via: { from: 'bing', why: '没有返回结果' } },
  ],
  [
    'a refusal is told in the service’s words',
    { provider: 'tavily', tavilyKey: 't' },
    [{ 'api.tavily.com': refused() }, { duckduckgo: [hit('Ad', 'https://duckduckgo.com/y.js?a'), hit('D')] }],
    { engine: 'ddg', hits: [hit('D')], via: { from: 'tavily', why: 'HTTP 401: bad key' } },
  ],
  [
    'the last to be asked are two at once',
    {},
    [{}, { baidu: [hit('百')] }],
    { engine: 'baidu', hits: [hit('百')], via: { from: 'bing', why: '没有返回结果' } },
  ],
])('%s', async (_, change, services, outcome) => {
  expect(await searchWeb({ query: 'q', settings: settings(change) }, roads(...services))).toEqual(outcome)
})

test('a search that fails everywhere, or that was stopped, says so', async () => {
  const nowhere = roads()
  await expect(searchWeb({ query: 'q', settings: settings({}) }, nowhere)).rejects.toThrow('没有获取到搜索结果')
  // With `fallback: false` the missing key itself is the error, where the search above ends in the
  // general message.
  const alone = { query: 'q', settings: settings({ provider: 'tavily' as const }), fallback: false }
  await expect(searchWeb(alone, nowhere)).rejects.toThrow(noKey)
  const signal = AbortSignal.abort()
  // `firstToFind` turns failures into null, so `searchWeb` looks at the signal once more after it;
  // otherwise a stopped search would claim to have found nothing.
  await expect(searchWeb({ query: 'q', settings: settings({}), signal }, nowhere)).rejects.toThrow('aborted')
})
