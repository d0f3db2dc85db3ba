import { useSyncExternalStore } from 'react'
import { registerModelCaps } from '../../shared/models/model-kinds'
import { rebuildModelLabels } from '../../shared/models/model-labels'
import { initialState, type RendererState } from './renderer-state'

let state = initialState()
const storeListeners = new Set<() => void>()

export function getStoreState(): RendererState {
  return state
}

/** Replaces some members of the state. Everyone who listens is told before this returns. */
export function setStoreState(change: (state: RendererState) => Partial<RendererState>): void {
  const changes = change(state)
  const providers = changes.settings?.providers
  if (providers && providers !== state.settings?.providers) {
    registerModelCaps(providers)
    rebuildModelLabels(providers)
  }
  state = { ...state, ...changes }
  for (const listener of storeListeners) listener()
}

export function subscribeStore(listener: () => void): () => void {
  storeListeners.add(listener)
  return () => storeListeners.delete(listener)
}

/**
 * A piece of the state, for a component that is drawn again whenever that piece is another one. The selector must pick
 * what is there: a list or record made on the spot would be another one each time.
 */
export function useStore<Value>(selector: (state: RendererState) => Value): Value {
  return useSyncExternalStore(subscribeStore, () => selector(state))
}
