// For putting together what a model is shown after its call.
import type { ContentPart } from '../../shared/models/provider-messages'
import { log } from '../shell'

/** What a tool made is worth having without one picture of it. */
export function skipped(what: string): (error: unknown) => ContentPart[] {
  return error => {
    log(`slides: ${what} failed`, error)
    return []
  }
}

export function inGroups<Item>(items: readonly Item[], size: number): Item[][] {
  return Array.from({ length: Math.ceil(items.length / size) }, (_, i) => items.slice(i * size, (i + 1) * size))
}
