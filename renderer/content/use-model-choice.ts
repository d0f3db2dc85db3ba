import { useMemo } from 'react'
import { resolveModelChoice } from '../../shared/models/model-choice'
import type { ModelChoice } from '../../shared/models/providers'
import { currentModelRef, useStore } from '../state'

/** The model that answers the next message; none when no service has one. Another record only when it changed. */
export function useModelChoice(): ModelChoice | undefined {
  const settings = useStore(state => state.settings)
  const ref = useStore(currentModelRef)
  const { provider, model } = useMemo(() => settings && resolveModelChoice(settings, ref), [settings, ref]) ?? {}
  return useMemo(() => provider && model && { provider, model }, [provider, model])
}
