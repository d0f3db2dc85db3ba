import type { ChatRequest } from '../../../shared/chat/chat'
import { type EffortLevel, effortRequestFields, pickEffort } from '../../../shared/models/effort'
import { isLocalEndpoint, staysHere } from '../../../shared/models/endpoints'
import { livingModels, modelNamed } from '../../../shared/models/model-choice'
import { modelFacts } from '../../../shared/models/model-facts'
import { isChatModel } from '../../../shared/models/model-kinds'
import { needsApiKey } from '../../../shared/models/provider-presets'
import type { ModelChoice } from '../../../shared/models/providers'
import type { Settings } from '../../../shared/settings/settings'
import { factsOf } from '../../models'

/** What the request of a sub-agent takes instead of its caller's. A field that is there but undefined is taken away. */
export type ModelOverrides = Partial<
  Pick<
    ChatRequest,
    'baseURL' | 'apiKey' | 'model' | 'providerId' | 'providerName' | 'preset' | 'think' | 'vision' | 'power'
  >
>

/** What was asked for. A name that is missing, blank or "inherit" asks for nothing. */
export interface ModelWish {
  /** What the model that starts the agent asks for. */
  called?: string
  /** What the agent's kind asks for. */
  kind?: string
  /** The agent's kind does as well with another model. */
  soft?: boolean
  effort?: EffortLevel
}

/** The model that a sub-agent runs on. The note tells the calling model when its wish can't be met. */
export function chooseSubAgentModel(
  wish: ModelWish,
  settings: Settings,
  caller: ChatRequest,
): { request: ModelOverrides; note?: string } {
  const called = nameIn(wish.called)
  const name = called ?? nameIn(wish.kind)
  const named = name ? findConfiguredModel(name, settings, caller) : undefined
  // A mere preference takes nothing from this computer to an online service.
  const leaves = !called && wish.soft && staysHere(caller) && named && !staysHere(named.provider)
  const found = leaves ? undefined : named
  const standard = defaultSubAgentModel(settings, caller)
  const other = found && !isCallersModel(found, caller) ? found : standard
  const request = other ? overridesFor(other, caller) : {}
  const missing = name && !found && (called || !wish.soft)
  const note = `the model "${name}" isn't set up in Tavrin, so it runs on ${standard?.model.id ?? caller.model}`
  return {
    request: { ...request, think: thinkingFor(request, wish.effort, caller, settings) },
    ...(missing && { note }),
  }
}

/** Ids that can be asked for. */
export function agentModelChoices(settings: Settings): string[] {
  return [...new Set(onlineModels(settings).map(({ model }) => model.id))].slice(0, 12)
}

/** Models write names from memory: a part of the id is enough, and the newest version wins. */
export function findConfiguredModel(
  name: string,
  settings: Settings,
  caller: Pick<ChatRequest, 'providerId'>,
): ModelChoice | undefined {
  const wanted = name.trim().toLowerCase()
  const score = ({ provider, model }: ModelChoice) => {
    const id = model.id.toLowerCase()
    const isExact = id === wanted || id.endsWith(`/${wanted}`)
    const mayGuess = wanted.length >= 3 && !isLocalEndpoint(provider.baseURL, provider.preset)
    const match = isExact ? 1000 : mayGuess && id.includes(wanted) ? 100 + versionOf(id) : 0
    return match && match + (provider.id === caller.providerId ? 10 : 0)
  }
  return chatModels(settings)
    .map(choice => ({ choice, score: score(choice) }))
    .filter(entry => entry.score > 0)
    .reduce((best, entry) => (entry.score > best.score ? entry : best), { choice: undefined, score: 0 } as Scored)
    .choice
}

interface Scored {
  choice: ModelChoice | undefined
  score: number
}

/** The model that the settings name for all sub-agents. */
function defaultSubAgentModel(settings: Settings, caller: ChatRequest): ModelChoice | undefined {
  const choice = modelNamed(onlineModels(settings), settings.agents?.model)
  return choice && !isCallersModel(choice, caller) ? choice : undefined
}

function overridesFor({ provider, model }: ModelChoice, { power }: ChatRequest): ModelOverrides {
  return {
    baseURL: provider.baseURL,
    apiKey: provider.apiKey,
    model: model.id,
    providerId: provider.id,
    providerName: provider.name,
    preset: provider.preset,
    vision: model.vision || undefined,
    power: power && {
      ...power,
      window: modelFacts(model, provider).window.tokens,
      ...(!model.vision && { see: undefined }), // its tools would show it their pictures, which its service refuses
    },
  }
}

/** The caller's effort, as near as the other model can come to it. */
function thinkingFor(
  request: ModelOverrides,
  effort: EffortLevel | undefined,
  caller: ChatRequest,
  { providers }: Settings,
): ChatRequest['think'] {
  if (!request.model && !effort) return caller.think
  const wanted = effort ?? caller.think?.effort
  const { effort: profile } = factsOf(providers, { ...caller, ...request })
  if (!wanted || profile.kind === 'always' || profile.stops.length === 0) return undefined
  return effortRequestFields(profile, pickEffort(profile, wanted))
}

function nameIn(text: string | undefined): string | undefined {
  const name = typeof text === 'string' ? text.trim() : ''
  return name && name.toLowerCase() !== 'inherit' ? name : undefined
}

/** Presets bring models before the user has entered a key. */
function chatModels(settings: Settings): ModelChoice[] {
  return livingModels(settings).filter(({ provider, model }) => isChatModel(model) && !needsApiKey(provider))
}

function onlineModels(settings: Settings): ModelChoice[] {
  return chatModels(settings).filter(({ provider }) => !isLocalEndpoint(provider.baseURL, provider.preset))
}

function isCallersModel({ provider, model }: ModelChoice, caller: ChatRequest): boolean {
  return provider.id === caller.providerId && model.id === caller.model
}

/** The first number in an id, with the one behind it as decimals. Dates and sizes, which have more digits, are none. */
function versionOf(id: string): number {
  const [, major = '0', minor = '0'] = /(\d+)(?:[.-](\d{1,2})(?!\d))?/.exec(id.replace(/\d{4,}/g, '')) ?? []
  return Number(major) + Number(minor) / 100
}
