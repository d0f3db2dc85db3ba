import type { SearchEngine, WebSearchSettings } from '../../../shared/settings/settings'

/** The engines on offer. Texts to translate. */
export const searchEngines: readonly { value: SearchEngine; label: string; desc: string }[] = [
  { value: 'bing', label: 'Bing（免配置）', desc: '用内置浏览器获取 Bing 搜索结果，无需 API Key' },
  { value: 'bocha', label: '博查 AI 搜索', desc: '国内可直连，结果带摘要，需要 API Key' },
  { value: 'zhipu', label: '智谱 Web Search', desc: '使用智谱开放平台的 API Key' },
  { value: 'tavily', label: 'Tavily', desc: '专为 AI 设计的搜索 API，每月有免费额度' },
  { value: 'brave', label: 'Brave Search', desc: '独立索引的搜索 API' },
  { value: 'searxng', label: 'SearXNG', desc: '自建的开源元搜索（需开启 JSON 格式）' },
]

type KeyField = Extract<keyof WebSearchSettings, `${string}Key`>

/** For engines that need a key: where it is kept, and the page on which the user makes one. */
export const keyFields: Partial<Record<SearchEngine, { field: KeyField; page: string }>> = {
  bocha: { field: 'bochaKey', page: 'https://open.bochaai.com' },
  zhipu: { field: 'zhipuKey', page: 'https://open.bigmodel.cn/usercenter/apikeys' },
  tavily: { field: 'tavilyKey', page: 'https://app.tavily.com' },
  brave: { field: 'braveKey', page: 'https://brave.com/search/api/' },
}
