/** How deep the chosen models think, as the settings keep it. */
import {
  type EffortLevel,
  type EffortProfile,
  effortRequestFields,
  pickEffort,
  type ThinkingFields,
} from '../../../shared/models/effort'
import { modelFacts } from '../../../shared/models/model-facts'
import type { ModelChoice } from '../../../shared/models/providers'
import type { ModelKey, Settings, ThinkingSettings } from '../../../shared/settings/settings'

/**
 * The functions below need only this part, and the generic ones give back the whole type they were
 * handed.
 */
type WithThinking = Pick<Settings, 'thinking'>

export const effortLabels: Record<EffortLevel, string> = {
  none: '不思考',
  low: '轻度',
  medium: '适中',
  high: '深入',
  xhigh: '极深',
  max: '极致',
}

/**
 * Provider `a` with model `b` gives `a|b`. The stored efforts and rejections are found by this
 * key, so another form would lose touch with what is already saved.
 */
export function modelKeyOf({ provider, model }: ModelChoice): ModelKey {
  return `${provider.id}|${model.id}`
}

export function effortProfileOfChoice({ model, provider }: ModelChoice): EffortProfile {
  return modelFacts(model, provider).effort
}

/**
 * A caller that already has the profile passes it in and saves a second lookup. With nothing
 * stored, `pickEffort` gets undefined and has to choose from the profile alone.
 */
export function modelEffort(
  { thinking }: WithThinking,
  choice: ModelChoice,
  profile = effortProfileOfChoice(choice),
): EffortLevel {
  return pickEffort(profile, thinking.efforts[modelKeyOf(choice)])
}

/** The model's default is not stored, so that it can change with the model. */
export function setModelEffort<Whole extends WithThinking>(
  settings: Whole,
  choice: ModelChoice,
  profile: EffortProfile,
  level: EffortLevel,
): Whole {
  // The model's key is taken out first in either case. With a default of `medium` and `high`
  // stored, choosing `medium` therefore removes the entry rather than leaving `high` behind.
  const { [modelKeyOf(choice)]: _, ...others } = settings.thinking.efforts
  const efforts = level === profile.default ? others : { ...others, [modelKeyOf(choice)]: level }
  return withThinking(settings, { efforts })
}

/**
 * The presence of an entry is what counts: the time stored in it is not looked at, so a rejection
 * holds until it is cleared.
 */
export function isEffortRejected({ thinking }: WithThinking, choice: ModelChoice): boolean {
  return thinking.rejected[modelKeyOf(choice)] !== undefined
}

export function markEffortRejected<Whole extends WithThinking>(
  settings: Whole,
  providerId: string,
  model: string,
): Whole {
  // Written out for callers that have only the ids. It must stay the same form as in `modelKeyOf`,
  // or `isEffortRejected` would not find the mark.
  return withThinking(settings, { rejected: { ...settings.thinking.rejected, [`${providerId}|${model}`]: Date.now() } })
}

export function clearEffortRejected<Whole extends WithThinking>(settings: Whole, choice: ModelChoice): Whole {
  const { [modelKeyOf(choice)]: _, ...rejected } = settings.thinking.rejected
  return withThinking(settings, { rejected })
}

/** What a request says about thinking: nothing, as long as the model's own default is wanted. */
export function thinkFields(
  settings: WithThinking,
  choice: ModelChoice,
): { think: ThinkingFields; effort: EffortLevel } | undefined {
  const profile = effortProfileOfChoice(choice)
  const effort = modelEffort(settings, choice, profile)
  // A rejection outweighs the user's choice: with `high` stored and the model marked, the request
  // still says nothing, while the stored level is kept for when the mark is cleared.
  if (isEffortRejected(settings, choice) || effort === profile.default) return undefined
  const think = effortRequestFields(profile, effort)
  // The profile may yield no fields for this effort, and then the result is undefined as well.
  return think && { think, effort }
}

/**
 * Merges one level deep: a given `efforts` or `rejected` replaces the whole record, so callers
 * must pass it complete. The one not given stays.
 */
function withThinking<Whole extends WithThinking>(settings: Whole, change: Partial<ThinkingSettings>): Whole {
  return { ...settings, thinking: { ...settings.thinking, ...change } }
}
