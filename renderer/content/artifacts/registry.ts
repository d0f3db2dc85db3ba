import { useSyncExternalStore } from 'react'
import type { Artifact } from './artifact'

const artifacts = new Map<string, Artifact>()
const listeners = new Set<() => void>()

/** Every artifact that the window has shown, by its id: the panel beside the chat finds it here. */
export const artifactRegistry = {
  get: (id: string) => artifacts.get(id),

  set(artifact: Artifact): void {
    artifacts.set(artifact.id, artifact)
    for (const listener of listeners) listener()
  },
}

export function useArtifact(id: string | null): Artifact | undefined {
  return useSyncExternalStore(subscribe, () => (id === null ? undefined : artifacts.get(id)))
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
