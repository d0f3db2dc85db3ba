import { randomId } from '../basics/random-id'
import { translate } from '../texts/translate'
import { seesByName } from './model-kinds'
import type { ModelEntry, ProviderEntry } from './providers'

/** A model service that we know how to set up. */
export interface ProviderPreset {
  preset: string
  /** In Chinese; shown through `translate`. */
  name: string
  /** Empty: the user or the account service fills it in. */
  baseURL: string
  /** Models that a new service starts with. Without any, its list comes once the key is entered. */
  models: string[]
  /** Where the user makes a key. */
  site?: string
  /** Of its round sign. */
  color: string
  noKey?: true
  /** Set up by the program itself, never offered. */
  auto?: true
}

/** In the order in which they are offered. */
export const providerPresets: readonly ProviderPreset[] = [
  { preset: 'tavrin', name: 'Tavrin', baseURL: '', models: [], color: '#C4633F', noKey: true, auto: true },
  {
    preset: 'deepseek',
    name: 'DeepSeek',
    baseURL: 'https://api.deepseek.com/v1',
    models: [],
    site: 'https://platform.deepseek.com/api_keys',
    color: '#4D6BFE',
  },
  {
    preset: 'qwen',
    name: '通义千问',
    baseURL: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
    models: ['qwen4-max', 'qwen3.8-flash'],
    site: 'https://bailian.console.aliyun.com/?apiKey=1',
    color: '#615CED',
  },
  {
    preset: 'moonshot',
    name: 'Kimi',
    baseURL: 'https://api.moonshot.cn/v1',
    models: [],
    site: 'https://platform.moonshot.cn/console/api-keys',
    color: '#16191E',
  },
  {
    preset: 'zhipu',
    name: '智谱 GLM',
    baseURL: 'https://open.bigmodel.cn/api/paas/v4',
    models: ['glm-5.3-flash', 'glm-5.3', 'glm-4.7-flash'],
    site: 'https://open.bigmodel.cn/usercenter/apikeys',
    color: '#3859FF',
  },
  {
    preset: 'siliconflow',
    name: '硅基流动',
    baseURL: 'https://api.siliconflow.cn/v1',
    models: [],
    site: 'https://cloud.siliconflow.cn/account/ak',
    color: '#7C3AED',
  },
  {
    preset: 'volcengine',
    name: '火山方舟',
    baseURL: 'https://ark.cn-beijing.volces.com/api/v3',
    models: [],
    site: 'https://console.volcengine.com/ark',
    color: '#1664FF',
  },
  {
    preset: 'openai',
    name: 'OpenAI',
    baseURL: 'https://api.openai.com/v1',
    models: ['gpt-6.2-sol', 'gpt-6.3-astra', 'gpt-6-luna'],
    site: 'https://platform.openai.com/api-keys',
    color: '#10A37F',
  },
  {
    preset: 'anthropic',
    name: 'Anthropic',
    baseURL: 'https://api.anthropic.com',
    models: ['claude-opus-5-6', 'claude-sonnet-5-6', 'claude-haiku-5-5'],
    site: 'https://console.anthropic.com/settings/keys',
    color: '#D97757',
  },
  {
    preset: 'openrouter',
    name: 'OpenRouter',
    baseURL: 'https://openrouter.ai/api/v1',
    models: [],
    site: 'https://openrouter.ai/keys',
    color: '#6467F2',
  },
  {
    preset: 'kilnor',
    name: 'Kilnor（本机 125B）',
    baseURL: 'http://127.0.0.1:8080/v1',
    models: [],
    color: '#0F766E',
    noKey: true,
  },
  {
    preset: 'ollama',
    name: 'Ollama',
    baseURL: 'http://localhost:11434/v1',
    models: [],
    color: '#3B3A36',
    noKey: true,
  },
  { preset: 'custom', name: '自定义服务', baseURL: '', models: [], color: '#8A867C' },
]

export function findPreset(preset: string | ProviderEntry): ProviderPreset | undefined {
  const id = typeof preset === 'string' ? preset : preset.preset
  return providerPresets.find(row => row.preset === id)
}

export function newProviderFromPreset({ preset, name, baseURL, models }: ProviderPreset): ProviderEntry {
  return {
    id: randomId(12),
    name: translate(name),
    preset,
    baseURL,
    apiKey: '',
    enabled: true,
    models: models.map(id => newModelEntry(id)),
  }
}

export function newModelEntry(id: string, enabled = true): ModelEntry {
  return { id, enabled, vision: seesByName(id) }
}

/** The service can't be asked before the user has entered a key. */
export function needsApiKey(provider: ProviderEntry): boolean {
  return !provider.apiKey.trim() && provider.preset !== 'custom' && !findPreset(provider)?.noKey
}
