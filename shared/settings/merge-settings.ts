import { type Shape, shape } from '../basics/shape'
import { asText, fieldsOf, isRecord, oneOf } from '../basics/values'
import {
  apiFormats,
  type MediaPrice,
  type ModelCaps,
  type ModelEntry,
  type ModelRef,
  type ProbeResult,
  type ProviderEntry,
  type ThinkingCaps,
} from '../models/providers'
import type { Project } from '../project'
import { withEyesOf } from './older-models'
import { type PowerSettings, powerDefaults } from './power'
import {
  type AppGrant,
  type ContextSettings,
  settingsDefaults as defaults,
  type Settings,
  thinkingVersion,
} from './settings'

const { text, number, list, table, record, or } = shape
const words = or(text, '')
const texts = or(list(text), [])

export const modelRefShape = record<ModelRef>({ providerId: text, model: text })
const modelChoice = or(modelRefShape, null)

/**
 * People write entries by hand, without an id or with that of the entry they copied. Each gets its own, and those that
 * have one keep it: models and keys are found by it.
 */
function entries<Entry>(entry: Shape<Entry>): Shape<Entry[]> {
  return stored => {
    if (!Array.isArray(stored)) return list(entry)(stored)
    const written = new Set(stored.map(one => asText(fieldsOf(one).id)))
    const given = new Set<string>()
    const withId = (one: unknown) => {
      if (!isRecord(one) || !(text(one.id) || one.name)) return one
      let id = asText(one.id) || 'own'
      while (given.has(id) || (id !== one.id && written.has(id))) id += '2'
      given.add(id)
      return { ...one, id }
    }
    return list(entry)(stored.map(withId))
  }
}

const caps = record<ModelCaps>(
  {},
  {
    ...{ context: number, answer: number, ends: text, durations: list(number), resolutions: list(text) },
    ...{
      ratios: list(text),
      thinking: record<ThinkingCaps>({ levels: list(text) }, { default: text, types: list(text) }),
    },
  },
)
const mediaPrice = shape.kinds<MediaPrice>(
  'per',
  { image: record({ price: number }) },
  record({ byResolution: table(number) }),
)
const model = record<ModelEntry>(
  { id: text },
  { label: text, context: number, durations: text, caps, price: record({ in: number, out: number }), mediaPrice },
)
const probe = record<ProbeResult>({
  model: text,
  format: stored => oneOf(apiFormats, stored),
  notes: or(record(), {}),
})
const provider = record<ProviderEntry>(
  {
    id: text,
    name: words,
    preset: or(text, 'custom'),
    baseURL: words,
    apiKey: words,
    models: or(list(model), []),
  },
  { probe, listedOn: text },
)
const project = record<Project>({ id: text, name: words, instructions: words, folders: texts, modelRef: modelChoice })
/** What a program is given. People write `8080` or `true` there without quotes. */
const given: Shape<string> = stored => text(/number|boolean/.test(typeof stored) ? String(stored) : stored)
const anyServer = { from: text, off: list(text), approval: text }
const server = shape.kinds(
  'transport',
  {
    stdio: record(
      { id: text, name: words, command: words, args: or(list(given), []) },
      { ...anyServer, env: table(given), cwd: text },
    ),
  },
  record({ id: text, name: words, url: words }, { ...anyServer, headers: table(text) }),
)

/** What the defaults can't tell: what lists hold, and what stands where the default is null or nothing. */
const settingsShape = record<Partial<Settings>>(
  {},
  {
    providers: entries(provider),
    projects: entries(project),
    defaultModel: modelRefShape,
    bubbleColor: text,
    avatar: text,
    temperature: number,
    maxTokens: number,
    context: record<Partial<ContextSettings>>({}, { mode: stored => oneOf(['compact', 'window'], stored) }),
    workspace: record({}, { folders: list(text), mode: (stored: unknown) => oneOf(['ask', 'auto', 'full'], stored) }),
    memory: record({}, { model: modelRefShape }),
    voice: record({}, { providerId: text }),
    media: record({}, { choices: table(record()) }),
    local: record({}, { ctx: number, helper: record({ providerId: text, model: text }) }),
    thinking: record({}, { efforts: table(text), rejected: table(number) }),
    background: record(),
    agents: record({}, { model: modelRefShape }),
    mcp: record({ servers: or(entries(server), []) }),
    skills: record({}, { off: list(text) }),
    kilnor: record({}, { root: text }),
  },
)

/**
 * The settings of a stored file. What it lacks comes from the defaults, section by section; keys unknown to this
 * version are kept, so that an older program loses nothing of a newer one.
 */
export function mergeSettings(stored: unknown): Settings {
  // The file is our own, but people edit it: a value of another type than the default's could keep us from starting.
  const saved = settingsShape(stored) ?? {}
  const media = filled(defaults.media, saved.media)
  const computer = filled(defaults.computer, saved.computer)
  const top = filled(defaults, saved)
  const isOlder = saved.thinking?.v !== thinkingVersion
  return {
    ...top,
    ...(isOlder && { providers: top.providers.map(withEyesOf) }),
    voice: filled(defaults.voice, saved.voice),
    capture: filled(defaults.capture, saved.capture),
    context: filled(defaults.context, saved.context),
    agent: filled(defaults.agent, saved.agent),
    webSearch: filled(defaults.webSearch, saved.webSearch),
    proxy: filled(defaults.proxy, saved.proxy),
    workspace: filled(defaults.workspace, saved.workspace),
    memory: filled({ ...defaults.memory, wasOn: saved.memory?.enabled !== false }, saved.memory),
    local: filled(defaults.local, saved.local),
    update: filled(defaults.update, saved.update),
    media: { ...media, defaults: filled(defaults.media.defaults, media.defaults) },
    computer: { ...computer, apps: computer.apps.filter(isAppGrant) },
    thinking: {
      efforts: { ...saved.thinking?.efforts },
      rejected: isOlder ? {} : { ...saved.thinking?.rejected },
      v: thinkingVersion,
    },
    power: powerSettingsOf(saved),
    // Whoever has settings without this mark is a user from before the first-run guide.
    onboarded: typeof saved.onboarded === 'boolean' ? saved.onboarded : Object.keys(saved).length > 0,
  }
}

function filled<Section extends object>(initial: Section, saved: unknown): Section {
  return { ...initial, ...usable(initial, saved) }
}

function usable<Section extends object>(initial: Section, saved: unknown): Partial<Section> {
  const known = initial as Record<string, unknown>
  const entries = Object.entries(fieldsOf(saved)).filter(([name, value]) => isLike(known[name], value))
  return Object.fromEntries(entries) as Partial<Section>
}

/** Where the default is null, or there is none, only the reader knows what may stand there. */
function isLike(initial: unknown, value: unknown): boolean {
  if (initial === null || initial === undefined) return true
  return value !== null && typeof value === typeof initial && Array.isArray(value) === Array.isArray(initial)
}

/** Power settings as of `v` 2, whatever version stored them. */
function powerSettingsOf(saved: Partial<Settings>): PowerSettings {
  if (!saved.power) return { mode: 'save', local: 'save', custom: { save: olderKnobs(saved), full: {} }, v: 2 }
  const { mode, local, custom, v } = saved.power
  const save = usable(powerDefaults.save, custom?.save)
  // Before `v`, a budget of 0 was no choice of the user. Since then it means no limit.
  if (v === undefined && save.budget === 0) delete save.budget
  return {
    mode: mode === 'full' ? 'full' : 'save',
    local: local === 'full' ? 'full' : 'save',
    custom: { save, full: usable(powerDefaults.full, custom?.full) },
    v: 2,
  }
}

/** What the user had changed before there were power modes. Saving never takes over more than full mode has. */
function olderKnobs({ context, agent }: Partial<Settings>): PowerSettings['custom']['save'] {
  const compactAt = context?.compactAt
  const budget = agent?.budget
  return {
    ...(isChanged(compactAt, defaults.context.compactAt) && { compactAt }),
    ...(isChanged(budget, defaults.agent.budget) && budget <= powerDefaults.full.budget && { budget }),
  }
}

function isChanged(value: unknown, initial: number): value is number {
  return typeof value === 'number' && value > 0 && value !== initial
}

function isAppGrant(app: unknown): app is AppGrant {
  const { key, tier } = fieldsOf(app)
  return typeof key === 'string' && (tier === 'view' || tier === 'click' || tier === 'full')
}
