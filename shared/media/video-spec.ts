/*
 * Works out which settings a video model offers and fits values to them. The limits come from the
 * model's interface family or from the placeholders of a custom template, and are then narrowed by
 * what the user typed or the service listed. The resulting spec is what values are held against:
 * one function bends loose input to the nearest allowed value, another only accepts or refuses. No
 * state is kept, and the shared specs are copied, not changed.
 */
import { lookUp } from '../basics/look-up'
import type { GenParamKey, VideoSpecParam } from '../chat/generation'
import type { ModelCaps, ModelChoice, ModelEntry, VideoApiTemplate } from '../models/providers'
import { unknownLimits, type VideoSpec, videoApiOf, videoFamilyOf } from './video-interfaces'

/** What can be chosen for a model; undefined when it is asked in words only. */
export function videoSpecFor({ provider, model }: ModelChoice, kind = 'video'): VideoSpec | undefined {
  // For "chat" there is no family and so no spec. Any kind but "video" gets one only through a
  // custom template.
  const api = videoApiOf(provider, model)
  const family = kind === 'video' ? videoFamilyOf(api, model.id) : undefined
  const spec = api === 'custom' ? specOfTemplate(model.template, kind) : family?.spec
  return spec && narrowed(spec, capsWithDurations(model))
}

/** A template takes what it has a place for. */
function specOfTemplate(template: VideoApiTemplate | undefined, kind: string): VideoSpec | undefined {
  if (!template) return undefined
  // Placeholders may stand in the address as well as in the body, so both are searched.
  const request = `${template.body ?? ''} ${template.url}`
  const names = (name: string) => new RegExp(`\\{\\{\\s*${name}`, 'i').test(request)
  const sized = names('size') || names('width') || names('height')
  // One place for a size, width or height opens both resolution and ratio, since a size in pixels
  // needs the two. The length is offered for videos alone.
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
  // Separators become commas and the various dashes "-", with the spaces around a dash removed.
  // Otherwise "2 ～ 15秒" would fall apart into two lengths instead of the range "2-15".
  const tidy = text
    .replace(/[，、；;]/g, ',')
    .replace(/\s*[～~—–至到-]\s*/g, '-')
    .replace(/秒|sec(ond)?s?\b/gi, '')
  const found = new Set<number>()
  let range: [number, number] | undefined
  for (const piece of tidy.split(/[,\s]+/)) {
    const [, from, to] = /^(\d{1,3})(?:-(\d{1,3}))?s?$/.exec(piece) ?? []
    // Sorted, so that "15-2" means the same as "2-15". A single number fills both ends.
    const ends = [Number(from), Number(to ?? from)].sort((one, other) => one - other) as [number, number]
    if (!from || ends[1] === 0) continue
    // Several ranges merge into one that spans them: "4-6, 10-12" gives 4 to 12. A lower end of 0
    // is raised to 1.
    if (to === undefined) found.add(ends[1])
    else range = [Math.min(range?.[0] ?? Infinity, Math.max(1, ends[0])), Math.max(range?.[1] ?? 0, ends[1])]
  }
  const inRange = [5, 10, 15, 20, 30, 60].filter(seconds => range && seconds >= range[0] && seconds <= range[1])
  const named = [...found].sort((one, other) => one - other)
  // Lengths named singly win over the usual ones within the range: "5, 2-15" offers 5 but keeps
  // the range 2 to 15. If neither exists, the ends of the range are offered, so "1-3" gives 1 and
  // 3.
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
  // Asked of the raw lists, not of the options: ratios of just "adaptive" leave no options, yet
  // the model has spoken, and the ratios of its family must not come back.
  const told: Record<GenParamKey, boolean> = {
    resolution: resolutions.length > 0,
    ratio: ratios.length > 0,
    duration: durations.length > 0,
  }
  const params = spec.params.map((param): VideoSpecParam => {
    if (!told[param.key]) return param
    const [first = ''] = options[param.key]
    const known = options[param.key].includes(param.default)
    // The range of the family is dropped once lengths are told. Otherwise a model with 4, 6 and 8
    // would still accept 7.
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
  // A setting without options disappears; one with a single value moves to `fixed`, so it is still
  // sent. This holds for untouched family settings too, such as a lone "720p".
  return {
    ...spec,
    params: params.filter(param => param.options.length > 0 && !only.includes(param)),
    fixed: { ...spec.fixed, ...Object.fromEntries(only.map(({ key, options }) => [key, options[0]])) },
    adaptive: spec.adaptive || ratios.includes('adaptive'),
  }
}

/** The allowed value for what the user or a model wrote, such as "1080" or "7 s". */
export function coerceGenParam({ key, options, range }: VideoSpecParam, value: string): string | undefined {
  const text = value.trim()
  // Ratios have no nearest neighbour: one that is not offered gives undefined.
  if (key === 'ratio') return text === 'adaptive' || options.includes(text) ? text : undefined
  const number = linesIn(text)
  if (Number.isNaN(number)) return undefined
  // Within the range any length will do, rounded to whole seconds: "3.5" becomes "4". Outside it
  // the nearest option counts, the earlier one on a tie.
  if (range && number >= range[0] && number <= range[1]) return String(Math.round(number))
  const distance = (option: string) => Math.abs(linesIn(option) - number)
  const nearest = options.reduce(
    (best, option) => (distance(option) < distance(best) ? option : best),
    options[0] ?? '',
  )
  return key === 'resolution' && /^\d+$/.test(nearest) ? `${nearest}p` : nearest
}

/** The number in a setting's value. "4k" means 2160 lines. */
export function linesIn(value: string): number {
  // The table goes first because parsing alone would read "4k" as 4, below every usual resolution.
  return lookUp({ '2k': 1440, '4k': 2160 }, value.trim().toLowerCase()) ?? Number.parseFloat(value)
}

/** The first of the wishes that the model can fulfil, else its own default. */
export function usualValue(spec: VideoSpec, param: VideoSpecParam, ...wishes: (string | undefined)[]): string {
  return wishes.find(wish => isValidGenParam(spec, param, wish)) ?? param.default
}

/**
 * Stricter than `coerceGenParam`: nothing is rounded or completed. With a range of 2 to 15, "7"
 * passes, but "7 s" and "7.5" do not.
 */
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
