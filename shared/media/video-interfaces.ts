import type { GenParams, VideoSpecParam } from '../chat/generation'
import type { GenerationApi, ModelEntry, ProviderEntry } from '../models/providers'
import * as templates from './builtin-templates'
import { mediaServiceAt } from './media-services'

/** How services are asked for videos, and what their models take. What a service itself lists goes before these limits. */

/** What a generation service lets us choose for one of its models. */
export interface VideoSpec {
  /** In the order in which they are asked for. */
  params: VideoSpecParam[]
  /** Settings that the model has only one value for: never asked, always sent. */
  fixed: GenParams
  /** The ratio may follow the picture that is sent along. */
  adaptive: boolean
  /** The only sizes that the service knows, by resolution and ratio. */
  sizes?: Record<string, Record<string, string>>
}

/** The models of an interface that are alike. */
export interface VideoFamily {
  /** In their names. Absent: all others. */
  models?: RegExp
  /** Absent: they are asked at "/videos", or wherever their service answers. */
  template?: templates.BuiltinTemplate
  spec: VideoSpec
}

export const allRatios = ['16:9', '9:16', '1:1', '4:3', '3:4', '21:9']

type Lengths = Pick<VideoSpecParam, 'options' | 'range' | 'loose'>

function specOf(resolutions: string[], ratios: string[], lengths: Lengths, more: Partial<VideoSpec> = {}): VideoSpec {
  return {
    params: [
      { key: 'resolution', options: resolutions, default: '720p' },
      { key: 'ratio', options: ratios, default: '16:9' },
      { key: 'duration', default: lengths.options[0] ?? '', ...lengths },
    ],
    fixed: {},
    adaptive: false,
    ...more,
  }
}

const seconds = (shortest: number, longest: number): Lengths => ({ options: ['5', '10'], range: [shortest, longest] })
const usual = ['480p', '720p', '1080p']
const fine = ['720p', '1080p']
const fiveRatios = allRatios.slice(0, 5)
const adaptive = { adaptive: true }

/** Of a service that nothing is known about. */
export const unknownLimits = specOf(usual, allRatios, { options: ['5', '10', '15'], range: [1, 60], loose: true })

type Family = Omit<VideoFamily, 'models'>

const seedance = (resolutions: string[], lengths: Lengths, template = templates.ark): Family => ({
  template,
  spec: specOf(resolutions, allRatios, lengths, adaptive),
})

const oldWanSizes = {
  '480p': { '16:9': '832*480', '9:16': '480*832', '1:1': '624*624' },
  '720p': { '16:9': '1280*720', '9:16': '720*1280', '1:1': '960*960', '4:3': '1088*832', '3:4': '832*1088' },
  '1080p': { '16:9': '1920*1080', '9:16': '1080*1920', '1:1': '1440*1440', '4:3': '1632*1248', '3:4': '1248*1632' },
}
const oldWan = (resolutions: string[], lengths: Lengths): Family => ({
  template: templates.oldWan,
  spec: specOf(resolutions, fiveRatios, lengths, { ...adaptive, sizes: oldWanSizes }),
})

const siliconFlowSizes = { '720p': { '16:9': '1280x720', '9:16': '720x1280', '1:1': '960x960' } }

/** Of each interface, the first family that fits counts. */
const interfaces: Record<Exclude<GenerationApi, 'chat' | 'custom'>, VideoFamily[]> = {
  ark: [
    { models: /seedance-2.5/, ...seedance(usual, seconds(4, 30), templates.arkAdaptive) },
    { models: /seedance-2.0-(fast|mini)/, ...seedance(['480p', '720p'], seconds(4, 15)) },
    { models: /seedance-2/, ...seedance([...usual, '4k'], seconds(4, 15)) },
    { models: /seedance-1.5/, ...seedance(usual, seconds(4, 12)) },
    { models: /seedance-1/, ...seedance(usual, seconds(2, 12)) },
    seedance(usual, seconds(2, 15)),
  ],
  dashscope: [
    { models: /wan(x|2\.[1-4])/, ...oldWan(usual, { options: ['5'] }) },
    { models: /wan2\.5/, ...oldWan(usual, { options: ['5', '10'] }) },
    { models: /wan2\.6/, ...oldWan(fine, seconds(2, 15)) },
    { models: /happyhorse.*i2v/, template: templates.wanFromFrame, spec: specOf(usual, [], seconds(3, 15)) },
    { models: /i2v/, template: templates.wanFromFrame, spec: specOf(fine, [], seconds(2, 15)) },
    { models: /r2v/, template: templates.wanFromReferences, spec: specOf(fine, fiveRatios, seconds(3, 15)) },
    { models: /wan2\.7/, template: templates.wan, spec: specOf(fine, fiveRatios, seconds(2, 15)) },
    { models: /happyhorse/, template: templates.wan, spec: specOf(usual, allRatios, seconds(3, 15)) },
    { template: templates.wan, spec: specOf(usual, fiveRatios, seconds(2, 30), adaptive) },
  ],
  openrouter: [{ template: templates.openRouter, spec: unknownLimits }],
  siliconflow: [
    {
      template: templates.siliconFlow,
      spec: specOf(['720p'], ['16:9', '9:16', '1:1'], { options: [] }, { sizes: siliconFlowSizes }),
    },
  ],
  zhipu: [
    {
      template: templates.zhipu,
      spec: specOf(fine, ['16:9', '9:16'], { options: ['5', '10'], range: [1, 60], loose: true }),
    },
  ],
  openai: [{ spec: specOf(fine, ['16:9', '9:16'], { options: ['4', '8', '12'] }) }],
  relay: [{ template: templates.relay, spec: unknownLimits }],
  auto: [{ spec: unknownLimits }],
}

/** Undefined for what is asked in words, or by a template of the user's own. */
export function videoFamilyOf(api: GenerationApi, model: string): VideoFamily | undefined {
  if (api === 'chat' || api === 'custom') return undefined
  return interfaces[api]?.find(({ models }) => models?.test(model.toLowerCase()) ?? true)
}

/** The way to ask a service for videos: as the user set it, or as its address tells. */
export function videoApiOf(
  { baseURL, preset }: Pick<ProviderEntry, 'baseURL' | 'preset'>,
  model: ModelEntry,
): GenerationApi {
  if (model.api && model.api !== 'auto') return model.api
  const service = mediaServiceAt(baseURL) ?? (preset === 'volcengine' ? 'ark' : undefined)
  if (service && service !== 'groq') return service
  // A service that lists the lengths of its videos speaks this interface.
  return model.caps?.video && model.caps.durations?.length ? 'openai' : 'auto'
}
