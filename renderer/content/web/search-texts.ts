import { lookUp } from '../../../shared/basics/look-up'
import { localeTag, translate } from '../../../shared/texts/translate'
import type { SearchFilters } from '../../../shared/workspace'

const recencyLabels: Record<string, string> = {
  day: '近一天',
  week: '近一周',
  month: '近一个月',
  year: '近一年',
}

const searchProviders: Record<string, string> = {
  bing: '必应',
  baidu: '百度',
  bocha: '博查',
  zhipu: '智谱',
  ddg: 'DuckDuckGo',
  tavily: 'Tavily',
  brave: 'Brave',
  searxng: 'SearXNG',
}

export function searchProviderLabel(id: string): string {
  return translate(searchProviders[id] ?? '')
}

/** What a search was limited to, in words. While it runs only the arguments know. */
export function searchFilterTexts(filters: SearchFilters | undefined, args: Record<string, unknown>): string[] {
  const recency = lookUp(recencyLabels, String(filters?.recency ?? args.recency))
  const sites = filters?.sites ?? (Array.isArray(args.sites) ? args.sites.filter(site => typeof site === 'string') : [])
  const asked = typeof args.region === 'string' && args.region.length === 2 ? args.region.toUpperCase() : ''
  const region = filters?.region ?? asked
  return [recency ? translate(recency) : '', namesOf(sites), region && regionLabel(region)].filter(Boolean)
}

/** All names, or the first two when there are more. */
export function namesOf(names: string[]): string {
  const first = names.slice(0, 2).join(translate('、'))
  return names.length > 2 ? translate('{0} 等', first) : first
}

/** "CN" → "中国" */
function regionLabel(code: string): string {
  try {
    return new Intl.DisplayNames(localeTag(), { type: 'region' }).of(code) ?? code
  } catch {
    return code // no region has such a code
  }
}
