import { type ContextWindow, resolveContextWindow } from './context-window'
import type { EffortProfile } from './effort'
import { type EffortProvider, effortProfileFor } from './effort-profiles'
import { isLocalEndpoint } from './endpoints'
import { watchesByName } from './model-kinds'
import { newModelEntry } from './provider-presets'
import type { ModelCaps, ModelEntry } from './providers'

/** What is known of a model: by page, agents, single questions and the check alike. */
export interface ModelFacts {
  window: ContextWindow
  /** Longest answer in tokens, where its service says it. */
  answer?: number
  vision: boolean
  /** Takes whole videos. */
  watches: boolean
  /** Undefined: nobody has said. */
  tools?: boolean
  effort: EffortProfile
  /** The day from which it is no longer there: "2027-01-14". */
  ends?: string
}

/** What the user set holds, then what the service says, then what the name suggests. */
export function modelFacts(entry: ModelEntry | string, service: EffortProvider): ModelFacts {
  const model = typeof entry === 'string' ? newModelEntry(entry) : entry
  const { answer, watches, tools, ends } = model.caps ?? {}
  return {
    window: resolveContextWindow(model, isLocalEndpoint(service.baseURL, service.preset)),
    vision: model.vision,
    watches: watches ?? watchesByName(model.id),
    effort: effortProfileFor(model.id, service, model.caps?.thinking),
    ...(answer && { answer }),
    ...(tools !== undefined && { tools }),
    ...(ends && { ends }),
  }
}

/** A model as its service describes it now. What the service doesn't name stays, but for the day on which it ends. */
export function withCaps({ caps: before, ...model }: ModelEntry, told: ModelCaps = {}): ModelEntry {
  const { ends: _, leaving: __, ...known } = before ?? {}
  const caps = { ...known, ...told }
  const vision = model.visionSet ? model.vision : (told.vision ?? model.vision)
  return { ...model, vision, ...(Object.keys(caps).length > 0 && { caps }) }
}
