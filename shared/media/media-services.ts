/** Services whose pictures, videos or speech are asked for in ways of their own. */
export type MediaService = 'ark' | 'dashscope' | 'openrouter' | 'siliconflow' | 'zhipu' | 'openai' | 'groq'

/** A gateway may name the service in its path. */
const addresses: [MediaService, RegExp][] = [
  ['ark', /volcengine|volces\.com|byteplus(es|api)\.com/],
  ['dashscope', /dashscope|aliyun(cs)?\.com/],
  ['openrouter', /[/.]openrouter\.ai([:/]|$)/],
  ['siliconflow', /[/.]siliconflow\.(cn|com)([:/]|$)/],
  ['zhipu', /[/.](bigmodel\.cn|z\.ai)([:/]|$)/],
  ['openai', /[/.]openai\.com([:/]|$)/],
  ['groq', /[/.]groq\.com([:/]|$)/],
]

export function mediaServiceAt(baseURL: string): MediaService | undefined {
  return addresses.find(([, address]) => address.test(baseURL.toLowerCase()))?.[0]
}
