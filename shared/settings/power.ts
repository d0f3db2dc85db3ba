import { clamp } from '../basics/values'
import { type ContextWindow, resolveContextWindow } from '../models/context-window'
import { isLocalEndpoint } from '../models/endpoints'
import { isChatModel } from '../models/model-kinds'
import type { ModelEntry, ProviderEntry } from '../models/providers'

/** "save" keeps a turn cheap, "full" opens everything up. */
export type PowerMode = 'save' | 'full'

/** The knobs of one mode. Switches are 0 or 1. */
export interface PowerProfile {
  /** Tokens of a conversation not summarised yet at which it is summarised; 0: at 80 % of the model's window. */
  compactAt: number
  /** Tokens beyond which a turn folds older tool results away; 0: by the window. Set only by hand in the settings file. */
  foldAt: number
  /** Most tool rounds of a turn without folders. */
  steps: number
  /** Most tool rounds of a turn with folders open. */
  workSteps: number
  /** Tokens a turn may spend before the user is asked; 0: no limit. */
  budget: number
  /** The model is shown the pictures and videos it makes. */
  see: number
  /** How often it may then make one again. */
  check: number
  /** Most sub-agents at once; 0: neither sub-agents nor workflows. */
  agents: number
  /** Computer use is offered. */
  computer: number
}

export const powerDefaults: Record<PowerMode, PowerProfile> = {
  save: {
    compactAt: 32_000,
    foldAt: 40_000,
    steps: 8,
    workSteps: 40,
    budget: 300_000,
    see: 0,
    check: 0,
    agents: 0,
    computer: 0,
  },
  full: {
    compactAt: 0,
    foldAt: 0,
    steps: 100,
    workSteps: 400,
    budget: 3_000_000,
    see: 1,
    check: 2,
    agents: 20,
    computer: 1,
  },
}

/** The values that the settings offer, in this order. */
export const powerKnobChoices: Record<PowerMode, Record<Exclude<keyof PowerProfile, 'foldAt'>, number[]>> = {
  save: {
    compactAt: [16_000, 32_000, 64_000],
    steps: [8, 20, 50],
    workSteps: [40, 100, 200],
    budget: [100_000, 300_000, 1_000_000, 0],
    see: [0, 1],
    check: [0, 1, 2, 3],
    agents: [0, 2, 5, 10],
    computer: [0, 1],
  },
  full: {
    compactAt: [0, 100_000, 200_000, 500_000],
    steps: [30, 100, 300],
    workSteps: [100, 400, 1000],
    budget: [1_000_000, 3_000_000, 10_000_000, 0],
    see: [0, 1],
    check: [0, 1, 2, 3],
    agents: [0, 5, 10, 20, 50],
    computer: [0, 1],
  },
}

export interface PowerSettings {
  /** For conversations with online services. */
  mode: PowerMode
  /** For conversations with models on this computer. */
  local: PowerMode
  /** The user's own values. A knob set back to its default is removed. */
  custom: Record<PowerMode, Partial<PowerProfile>>
  /** 2 once read by a version that knows a save-mode budget of 0 as "no limit". */
  v?: number
}

/** What holds for one turn. */
export interface ResolvedPower {
  mode: PowerMode
  /** The conversation chose the mode itself. */
  own: boolean
  window: ContextWindow
  compactAt: number
  /** Most tokens of recent messages sent along while older ones are summarised. */
  historyCap: number
  foldAt: number
  steps: number
  workSteps: number
  /** 0: no limit. */
  budget: number
  see: boolean
  check: number
  agents: number
  computer: boolean
}

/** The part of it that the chat engine enforces. What is not allowed is absent. */
export interface PowerLimits {
  mode: PowerMode
  /** The model's context window in tokens. */
  window: number
  /** The window is no guess. */
  sure?: true
  foldAt: number
  steps: number
  workSteps: number
  /** 0: no limit. */
  budget: number
  see?: true
  /** Present with `see`. */
  check?: number
  agents?: number
  computer?: true
}

/** The conversation's own choice, else the default for its kind of service. */
export function effectivePowerMode(
  settings: { power: PowerSettings },
  own: PowerMode | undefined,
  provider: ProviderEntry | undefined,
): PowerMode {
  return own ?? (isLocal(provider) ? settings.power.local : settings.power.mode)
}

export function resolvePowerProfile(
  settings: { power: PowerSettings },
  own: PowerMode | undefined,
  provider: ProviderEntry | undefined,
  model: ModelEntry | undefined,
): ResolvedPower {
  const mode = effectivePowerMode(settings, own, provider)
  const knobs = { ...powerDefaults[mode], ...settings.power.custom[mode] }
  const window = resolveContextWindow(model, isLocal(provider))
  const compactAt = compactAtOf(knobs, window)
  const see = knobs.see > 0
  return {
    mode,
    own: own !== undefined,
    window,
    compactAt,
    historyCap: Math.min(2 * compactAt, isSure(window) ? shareOf(window, 0.85) : Infinity),
    foldAt: foldAtOf(knobs, window),
    steps: Math.max(1, knobs.steps),
    workSteps: Math.max(1, knobs.workSteps),
    budget: Math.max(0, knobs.budget),
    see,
    check: see ? Math.max(0, Math.round(knobs.check)) : 0,
    agents: clamp(Math.round(knobs.agents) || 0, 0, 100), // a word in a file edited by hand means none
    computer: knobs.computer > 0,
  }
}

/** What goes out with a request: only what this model and service can take. */
export function powerLimitsOf(
  power: ResolvedPower,
  settings: { computer: { enabled: boolean } },
  provider: ProviderEntry,
  model: ModelEntry,
): PowerLimits {
  const { mode, window, foldAt, steps, workSteps, budget } = power
  const chats = isChatModel(model)
  const sees = chats && model.vision
  return {
    mode,
    window: window.tokens,
    ...(isSure(window) && { sure: true }),
    foldAt,
    steps,
    workSteps,
    budget,
    ...(power.see && sees && { see: true, check: power.check }),
    ...(power.agents > 0 && chats && !isLocal(provider) && { agents: power.agents }),
    ...(power.computer && sees && settings.computer.enabled && { computer: true }),
  }
}

function compactAtOf(knobs: PowerProfile, window: ContextWindow): number {
  const mark = shareOf(window, 0.8)
  const wanted = knobs.compactAt > 0 ? knobs.compactAt : mark
  return Math.max(4000, isSure(window) ? Math.min(wanted, mark) : wanted)
}

function foldAtOf(knobs: PowerProfile, window: ContextWindow): number {
  const wanted = knobs.foldAt > 0 ? knobs.foldAt : Math.max(40_000, shareOf(window, 0.4))
  const small = isSure(window) && window.tokens < 100_000
  return small ? Math.min(wanted, Math.max(2000, shareOf(window, 0.35))) : wanted
}

/** In whole thousands, at least one. */
function shareOf(window: ContextWindow, share: number): number {
  return Math.max(1000, Math.round((window.tokens * share) / 1000) * 1000)
}

/** A guessed window must not hold a model back that may well read more. */
export function isSure(window: ContextWindow): boolean {
  return window.from !== 'guess'
}

function isLocal(provider: ProviderEntry | undefined): boolean {
  return provider !== undefined && isLocalEndpoint(provider.baseURL, provider.preset)
}
