import { enabledModels } from '../../shared/models/model-choice'
import { modelLabel } from '../../shared/models/model-labels'
import type { ModelChoice, ModelRef } from '../../shared/models/providers'
import { Select } from '../kit/forms/Select'
import { useStore } from '../state'

interface ModelSelectProps {
  value: ModelRef | null
  /** What choosing none is called. */
  usual: string
  /** Only these models, by their short names. A chosen one that is not among them counts as none, until it is back. */
  choices?: ModelChoice[]
  onChange(ref: ModelRef | null): void
}

const followDefault = ''

/** One of the models that are switched on, or none. */
export function ModelSelect({ value, usual, choices, onChange }: ModelSelectProps) {
  const settings = useStore(state => state.settings)
  const offered = choices ?? enabledModels(settings ?? { providers: [] })
  const options = offered.map(({ provider, model }) => ({
    value: keyOf({ providerId: provider.id, model: model.id }),
    label: choices ? modelLabel(model.id, provider.id) : model.id,
    desc: provider.name,
  }))
  const key = value ? keyOf(value) : followDefault
  const gone = choices && !options.some(option => option.value === key)
  return (
    <Select
      value={gone ? followDefault : key}
      options={[{ value: followDefault, label: usual }, ...options]}
      onChange={chosen => {
        const [providerId = '', model = ''] = chosen.split('\n')
        onChange(chosen === followDefault ? null : { providerId, model })
      }}
    />
  )
}

const keyOf = ({ providerId, model }: ModelRef) => `${providerId}\n${model}`
