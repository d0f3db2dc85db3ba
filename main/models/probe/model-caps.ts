/*
 * Turns one entry of a service's model list into the abilities that the program knows, whatever
 * field names and shapes the service uses. Lists of dotted paths say where a fact may stand, and
 * `all` collects what is there in that order, so the position of a name decides which source wins.
 * `parseModelCaps` merges three independent readings: chat abilities, media abilities and the end
 * of the model's life. Throughout, undefined means that the service didn't say, while false or an
 * empty list is an answer.
 */
import { fieldsOf, isRecord, valueAt } from '../../../shared/basics/values'
import type { ModelCaps, ThinkingCaps } from '../../../shared/models/providers'

// Where services say it, the most telling first. Whoever uses one of these names means the same by it.
const contextNames = [
  'context_length',
  'context_window',
  'max_context_length',
  'max_model_len',
  'max_input_tokens',
  'input_token_limit',
  'inputTokenLimit',
  'contextWindow',
  'token_limits.context_window',
  'top_provider.context_length',
  'limits.context',
  'limit.context',
]
const answerNames = [
  'max_output_tokens',
  'max_completion_tokens',
  'token_limits.max_output_token_length',
  'top_provider.max_completion_tokens',
  'output_token_limit',
  'outputTokenLimit',
  'limits.output',
  'limit.output',
  'max_tokens',
]
const inputNames = [
  'input_modalities',
  'architecture.input_modalities',
  'modalities.input_modalities',
  'modalities.input',
]
const outputNames = [
  'output_modalities',
  'architecture.output_modalities',
  'modalities.output_modalities',
  'modalities.output',
]
const seesNames = ['supports_image_in', 'supports_vision', 'capabilities.image_input', 'capabilities.vision']
const watchesNames = ['supports_video_in', 'capabilities.video_input']
const toolNames = ['features.tools.function_calling', 'capabilities.function_calling', 'supports_tools']
const reasonsNames = ['supports_reasoning', 'capabilities.thinking']
/**
 * These places hold either a list of words or an object with one entry per level; `thinkingIn`
 * accepts both.
 */
const levelNames = ['reasoning.supported_efforts', 'effort.supported_levels', 'thinking.values', 'capabilities.effort']
const defaultNames = ['reasoning.default_effort', 'effort.default_level', 'thinking.default']
const endNames = ['shutdown_date', 'retires_at', 'expiration_date']
const stateNames = ['status', 'lifecycle']
const durationNames = ['durations_seconds', 'durations', 'supported_durations', 'seconds']
const ratioNames = ['ratios', 'aspect_ratios', 'supported_ratios', 'supported_aspect_ratios']
const resolutionNames = ['resolutions', 'resolution', 'supported_resolutions']
const kindNames = ['type', 'model_type', 'category', 'task']

/** What a service says of a model's abilities. Undefined: nothing that we can use. */
export function parseModelCaps(entry: Record<string, unknown>, now = new Date()): ModelCaps | undefined {
  const caps: ModelCaps = { ...chatCaps(entry), ...mediaCaps(entry), ...endOf(entry, now) }
  // `chatCaps` sets its keys even when it knows nothing. Without this filter no entry would count
  // as empty, and undefined could overwrite something when the result is merged elsewhere. False
  // stays, since it is an answer.
  const told = Object.entries(caps).filter(([, value]) => value !== undefined)
  return told.length > 0 ? Object.fromEntries(told) : undefined
}

function chatCaps(entry: Record<string, unknown>): ModelCaps {
  const [inputs, outputs] = [words(entry, inputNames), words(entry, outputNames)]
  const abilities = abilitiesIn(entry)
  const fields = words(entry, ['supported_parameters'])
  const context = tokensAt(entry, contextNames)
  // An answer longer than the context is dropped below as implausible. Without a known context it
  // is compared with itself and so passes.
  const answer = tokensAt(entry, answerNames)
  return {
    context,
    answer: answer && answer <= (context ?? answer) ? answer : undefined,
    vision: inputs?.includes('image') ?? saysYes(entry, seesNames) ?? abilities?.includes('vision'),
    watches: inputs?.includes('video') ?? saysYes(entry, watchesNames),
    tools: fields?.includes('tools') ?? saysYes(entry, toolNames) ?? abilities?.includes('tools'),
    chat: chats(entry, inputs, outputs) ?? abilities?.includes('completion'),
    thinking: thinkingIn(entry, fields?.includes('reasoning') ?? abilities?.includes('thinking')),
  }
}

/** What such a list leaves out is told too, as long as it is one that sorts models by these words. */
function abilitiesIn(entry: Record<string, unknown>): string[] | undefined {
  // Given `['streaming']`, this yields undefined, so nobody concludes that the model lacks vision
  // or tools. Anthropic's `capabilities` is an object and not a list, and yields undefined too.
  const abilities = words(entry, ['capabilities'])
  return abilities?.some(ability => ability === 'completion' || ability === 'embedding') ? abilities : undefined
}

/** It reads and writes words, and is made for that. */
function chats(entry: Record<string, unknown>, inputs?: string[], outputs?: string[]): boolean | undefined {
  const tasks = words(entry, ['task_type'])
  if (tasks) return tasks.includes('textgeneration')
  // Comes before the modalities, because an embedding model may well list text as its input.
  if (/embed|rank|moderat|speech|transcri/i.test(all(entry, kindNames).join(' '))) return false
  if (!inputs && !outputs) return undefined
  // A side that isn't told counts as text. Outputs of `['image', 'text']` alone give true,
  // `['image']` gives false.
  return [inputs, outputs].every(kinds => kinds?.includes('text') ?? true)
}

/** Words for how deep a model thinks, lowest first. */
const scale = ['false', 'none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max', 'true']

/**
 * The default for `thinks` steps in only when the caller passes undefined; a false from the
 * parameter list or the abilities stands.
 */
function thinkingIn(entry: Record<string, unknown>, thinks = saysYes(entry, reasonsNames)): ThinkingCaps | undefined {
  if (thinks === false) return { levels: [] }
  const types = supported(valueAt(entry, 'capabilities.thinking.types'))
  const listed = all(entry, levelNames).map(value => (Array.isArray(value) ? value.map(String) : supported(value)))
  const reasoning = valueAt(entry, 'reasoning')
  // An empty list is truthy and therefore wins here: the service named no level. A `reasoning`
  // object without a list stands for all efforts, which is the scale without its outer words
  // `false` and `true`.
  const levels = listed.find(Boolean) ?? (isRecord(reasoning) ? scale.slice(1, -1) : types && [])
  if (!levels) return thinks && abilitiesIn(entry) ? { levels: ['false', 'true'] } : undefined

  const mandatory = valueAt(reasoning, 'mandatory') === true
  const choice = new Set(levels)
  // For an optional `reasoning`, the listed `high, medium, low` become `none, low, medium, high`
  // after sorting, as thinking can also be left off.
  if (mandatory) choice.delete('none')
  else if (isRecord(reasoning)) choice.add('none')
  // With known types, the model always thinks if none of them is a way to switch it off:
  // `adaptive` alone gives true, `disabled` beside `enabled` doesn't. Otherwise this is concluded
  // only from a `thinking` object whose levels include no off.
  const always = mandatory || (types ? !types.some(isOff) : isRecord(entry.thinking) && !levels.some(isOff))
  const isOffByDefault = valueAt(reasoning, 'default_enabled') === false
  const usual = isOffByDefault ? 'none' : all(entry, defaultNames)[0]
  return {
    levels: [...choice].sort((a, b) => scale.indexOf(a) - scale.indexOf(b)),
    ...(usual !== undefined && { default: String(usual) }),
    ...(always && { always }),
    ...(types && { types }),
  }
}

const isOff = (word: string) => ['false', 'none', 'disabled', 'between_tools'].includes(word)

/** A service that says that a model is still there may be late in ending it. */
function endOf(entry: Record<string, unknown>, now: Date): Pick<ModelCaps, 'ends' | 'leaving'> {
  // Dates as YYYY-MM-DD sort like the calendar, so comparing them as strings is enough. The day is
  // that of UTC.
  const today = now.toISOString().slice(0, 10)
  const state = all(entry, stateNames).join(' ').toLowerCase()
  if (/shutdown|retired/.test(state)) return { ends: today }
  const day = /^\d{4}-\d\d-\d\d/.exec(String(all(entry, endNames)[0]))?.[0]
  const leaving = /retiring|deprecated/.test(state)
  // A day that has come is dropped only if the service calls the model retiring or deprecated.
  // Without such a state, a past day is kept as the end.
  return { ...(day && !(leaving && day <= today) && { ends: day }), ...(leaving && { leaving }) }
}

function mediaCaps(entry: Record<string, unknown>): ModelCaps {
  // Uses the first name that has a value and never merges several. A single value becomes a list
  // of one, so `seconds: 8` ends up as `[8]`.
  const first = (names: string[]) => [all(entry, names)[0] ?? []].flat().filter(value => value !== '')
  const distinct = <Item>(list: Item[]) => [...new Set(list)]
  const durations = distinct(first(durationNames).map(Number))
    .filter(seconds => Number.isFinite(seconds) && seconds > 0)
    .sort((a, b) => a - b)
  const ratios = distinct(first(ratioNames).map(String)).filter(ratio => /^(\d+:\d+|adaptive)$/.test(ratio))
  const resolutions = distinct(first(resolutionNames).map(name => String(name).toLowerCase())).filter(Boolean)
  const kind = [...all(entry, kindNames), ...first(outputNames)].join(' ').toLowerCase()
  const video = kind.includes('video') || durations.length > 0
  // A model that writes text beside its pictures is left to chat, and one with durations is
  // already taken for video.
  const image = !video && kind.includes('image') && !kind.includes('text')
  return {
    ...(video && { video }),
    ...(image && { image }),
    ...(durations.length > 0 && { durations }),
    ...(ratios.length > 0 && { ratios }),
    ...(resolutions.length > 0 && (video || image) && { resolutions }),
  }
}

/** What stands at these places, as far as anything does. */
function all(entry: Record<string, unknown>, names: string[]): unknown[] {
  // Null counts as absent, but false must survive for `saysYes`.
  return names.map(name => valueAt(entry, name)).filter(value => value !== undefined && value !== null)
}

/**
 * Takes the first number from 1000 to 100 million, in the order of the names. Strings such as
 * `'32768'` are converted; words become NaN and fail both comparisons.
 */
function tokensAt(entry: Record<string, unknown>, names: string[]): number | undefined {
  return all(entry, names)
    .map(Number)
    .find(tokens => tokens >= 1000 && tokens <= 1e8)
}

/** The first list that there is, in lower case. */
function words(entry: Record<string, unknown>, names: string[]): string[] | undefined {
  const list = all(entry, names).find(Array.isArray)
  return list?.map(word => String(word).toLowerCase())
}

/** Said as `true`, or as `{ supported: true }`. */
function saysYes(entry: Record<string, unknown>, names: string[]): boolean | undefined {
  const answers = all(entry, names).map(value => (isRecord(value) ? value.supported : value))
  return answers.find(value => typeof value === 'boolean')
}

/** The names of what is supported, in `{ low: { supported: true }, max: { supported: false } }`. */
function supported(abilities: unknown): string[] | undefined {
  if (!isRecord(abilities)) return undefined
  return Object.keys(abilities).filter(name => fieldsOf(abilities[name]).supported === true)
}
