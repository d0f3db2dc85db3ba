import { findPreset, type ProviderPreset } from '../../shared/models/provider-presets'

/** The services that the guide offers, in this order. */
const offered = [
  'deepseek',
  'qwen',
  'moonshot',
  'zhipu',
  'siliconflow',
  'volcengine',
  'openai',
  'anthropic',
  'openrouter',
  'ollama',
  'custom',
]

/** What makes a service different from one with an address and a key. */
const hints: Record<string, string> = {
  ollama: '本机运行，无需 Key',
  custom: 'OpenAI 或 Anthropic 格式',
}

export interface GuideService extends ProviderPreset {
  hint?: string
}

export const guideServices: readonly GuideService[] = offered.flatMap(id => {
  const preset = findPreset(id)
  if (!preset) return []
  return { ...preset, name: id === 'custom' ? '中转站 / 其他接口' : preset.name, hint: hints[id] }
})
