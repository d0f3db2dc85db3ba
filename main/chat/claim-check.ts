import type { ModelStep } from './model-step'
import type { RunningTurn } from './running-turn'
import type { Move } from './steps'

/** A result that the model told of without having called the tool for it. */
export interface Claim {
  gaveUp(): string
}

export function checkClaim(_turn: RunningTurn, _step: ModelStep): Move | null {
  return null
}
