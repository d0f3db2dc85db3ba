import { lookUp } from '../basics/look-up'
import type { GenParamKey, GenParams, VideoSpecParam } from '../chat/generation'
import type {
  GenerationApi,
  ModelCaps,
  ModelChoice,
  ModelEntry,
  ProviderEntry,
  VideoApiTemplate,
} from '../models/providers'

/** What a generation service lets us choose for one of its models. */
export interface VideoSpec {
  /** In the order in which they are asked for. */
  params: VideoSpecParam[]
  /** Settings that the model has only one value for: never asked, always sent. */
  fixed: GenParams
  /** The ratio may follow the picture that is sent along. */
  adaptive: boolean
}

export const allRatios = ['16:9', '9:16', '1:1', '4:3', '3:4', '21:9']

function specOf(
  resolutions: string[],
  ratios: string[],
  duration: Omit<VideoSpecParam, 'key' | 'default'>,
  adaptive = false,
): VideoSpec {
  return {
    params: [
      { key: 'resolution', options: resolutions, default: '720p' },
      { key: 'ratio', options: ratios, default: '16:9' },
      { key: 'duration', default: duration.options[0] ?? '', ...duration },
    ],
    fixed: {},
    adaptive,
  }
}

const usual = ['480p', '720p', '1080p']

/** Of a service that nothing is known about. */
export const unknownLimits = specOf(usual, allRatios, { options: ['5', '10', '15'], range: [1, 60], loose: true })

const videoSpecs: Record<Exclude<GenerationApi, 'chat' | 'custom'>, VideoSpec> = {
  ark: specOf(usual, allRatios, { options: ['5', '10'], range: [2, 15] }, true),
  dashscope: specOf(usual, allRatios.slice(0, 5), { options: ['5', '10'], range: [2, 15] }, true),
  openai: specOf(['720p', '1080p'], ['16:9', '9:16'], { options: ['4', '8', '12'] }),
  relay: unknownLimits,
  auto: unknownLimits,
}

/** The way to ask a service for videos: as the user set it, or as its address tells. */
export function videoApiOf(
  { baseURL, preset }: Pick<ProviderEntry, 'baseURL' | 'preset'>,
  model: ModelEntry,
): GenerationApi {
  if (model.api && model.api !== 'auto') return model.api
  const address = baseURL.toLowerCase()
  if (preset === 'volcengine' || /volcengine|volces\.com|bytepluses\.com|byteplusapi\.com/.test(address)) return 'ark'
  if (/dashscope|aliyuncs\.com|aliyun\.com/.test(address) && /wan/i.test(model.id)) return 'dashscope'
  // A service that lists the lengths of its videos speaks this interface too.
  const listsDurations = model.caps?.video && model.caps.durations?.length
  return /\/\/api\.openai\.com(?=[:/]|$)/.test(address) || listsDurations ? 'openai' : 'auto'
}

/** What can be chosen for a model; undefined when it is asked in words only. */
export function videoSpecFor({ provider, model }: ModelChoice, kind = 'video'): VideoSpec | undefined {
  const spec = specForApi(videoApiOf(provider, model), model.template, kind)
  return spec && narrowed(spec, capsWithDurations(model))
}

export function specForApi(api: GenerationApi, template?: VideoApiTemplate, kind = 'video'): VideoSpec | undefined {
  if (api === 'chat') return undefined
  if (api !== 'custom') return kind === 'video' ? lookUp(videoSpecs, api) : undefined
  if (!template) return undefined
  const request = `${template.body ?? ''} ${template.url}`
  const names = (name: string) => new RegExp(`\\{\\{\\s*${name}`, 'i').test(request)
  const sized = names('size') || names('width') || names('height')
  const params = unknownLimits.params.filter(({ key }) =>
    key === 'duration' ? kind === 'video' && names(key) : sized || names(key),
  )
  return { params, fixed: {}, adaptive: false }
}

/** Lengths that the user typed go before what the service lists. */
function capsWithDurations({ caps, durations }: ModelEntry): ModelCaps | undefined {
  const typed = durations ? parseDurations(durations) : undefined
  return typed ? { ...caps, durations: typed.durations, durationRange: typed.durationRange } : caps
}

/** Reads "5, 10", "4-30" and the like; undefined when there is no length in it. */
export function parseDurations(text: string): Pick<ModelCaps, 'durations' | 'durationRange'> | undefined {
  const tidy = text
    .replace(/[，、；;]/g, ',')
    .replace(/\s*[～~—–至到-]\s*/g, '-')
    .replace(/秒|sec(ond)?s?\b/gi, '')
  const found = new Set<number>()
  let range: [number, number] | undefined
  for (const piece of tidy.split(/[,\s]+/)) {
    const [, from, to] = /^(\d{1,3})(?:-(\d{1,3}))?s?$/.exec(piece) ?? []
    const ends = [Number(from), Number(to ?? from)].sort((one, other) => one - other) as [number, number]
    if (!from || ends[1] === 0) continue
    if (to === undefined) found.add(ends[1])
    else range = [Math.min(range?.[0] ?? Infinity, Math.max(1, ends[0])), Math.max(range?.[1] ?? 0, ends[1])]
  }
  const inRange = [5, 10, 15, 20, 30, 60].filter(seconds => range && seconds >= range[0] && seconds <= range[1])
  const named = [...found].sort((one, other) => one - other)
  const durations = named.length ? named : inRange.length ? inRange : [...new Set(range)]
  return durations.length ? { durations, ...(range && { durationRange: range }) } : undefined
}

/** Leaves only what this model can do. */
function narrowed(spec: VideoSpec, caps: ModelCaps = {}): VideoSpec {
  const { durations = [], durationRange, ratios = [], resolutions = [] } = caps
  const options: Record<GenParamKey, string[]> = {
    resolution: resolutions.map(size => (/^\d+$/.test(size) ? `${size}p` : size)),
    ratio: ratios.filter(ratio => ratio !== 'adaptive'),
    duration: durations.map(String),
  }
  const told: Record<GenParamKey, boolean> = {
    resolution: resolutions.length > 0,
    ratio: ratios.length > 0,
    duration: durations.length > 0,
  }
  const params = spec.params.map((param): VideoSpecParam => {
    if (!told[param.key]) return param
    const [first = ''] = options[param.key]
    const known = options[param.key].includes(param.default)
    const range = param.key === 'duration' ? durationRange : undefined
    return {
      key: param.key,
      options: options[param.key],
      default: known ? param.default : first,
      ...(range && { range }),
    }
  })
  // "4-8" has only one of the usual lengths in it, but is a choice all the same.
  const only = params.filter(({ options, range }) => options.length === 1 && range?.[0] === range?.[1])
  return {
    params: params.filter(param => param.options.length > 0 && !only.includes(param)),
    fixed: { ...spec.fixed, ...Object.fromEntries(only.map(({ key, options }) => [key, options[0]])) },
    adaptive: spec.adaptive || ratios.includes('adaptive'),
  }
}

/** The allowed value for what the user or a model wrote, such as "1080" or "7 s". */
export function coerceGenParam({ key, options, range }: VideoSpecParam, value: string): string | undefined {
  const text = value.trim()
  if (key === 'ratio') return text === 'adaptive' || options.includes(text) ? text : undefined
  const number = Number.parseFloat(text)
  if (Number.isNaN(number)) return undefined
  if (range && number >= range[0] && number <= range[1]) return String(Math.round(number))
  const distance = (option: string) => Math.abs(Number.parseFloat(option) - number)
  const nearest = options.reduce(
    (best, option) => (distance(option) < distance(best) ? option : best),
    options[0] ?? '',
  )
  return key === 'resolution' && /^\d+$/.test(nearest) ? `${nearest}p` : nearest
}

export function isValidGenParam(
  { adaptive }: VideoSpec,
  param: VideoSpecParam,
  value: string | undefined,
): value is string {
  if (value === undefined) return false
  const { key, options, range } = param
  if (options.includes(value) || (key === 'ratio' && adaptive && value === 'adaptive')) return true
  return range !== undefined && /^\d+$/.test(value) && Number(value) >= range[0] && Number(value) <= range[1]
}
