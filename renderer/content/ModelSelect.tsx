import { enabledModels } from '../../shared/models/model-choice'
import type { ModelRef } from '../../shared/providers'
import { Select } from '../kit/Select'
import { useStore } from '../state'

interface ModelSelectProps {
  value: ModelRef | null
  /** What choosing none is called. */
  usual: string
  onChange(ref: ModelRef | null): void
}

const followDefault = ''

/** One of the models that are switched on, or none. */
export function ModelSelect({ value, usual, onChange }: ModelSelectProps) {
  const settings = useStore(state => state.settings)
  const options = enabledModels(settings ?? { providers: [] }).map(({ provider, model }) => ({
    value: keyOf({ providerId: provider.id, model: model.id }),
    label: model.id,
    desc: provider.name,
  }))
  return (
    <Select
      value={value ? keyOf(value) : followDefault}
      options={[{ value: followDefault, label: usual }, ...options]}
      onChange={chosen => {
        const [providerId = '', model = ''] = chosen.split('\n')
        onChange(chosen === followDefault ? null : { providerId, model })
      }}
    />
  )
}

const keyOf = ({ providerId, model }: ModelRef) => `${providerId}\n${model}`
