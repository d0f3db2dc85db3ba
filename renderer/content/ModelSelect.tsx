import { enabledModels } from '../../shared/models/model-choice'
import type { ModelChoice, ModelRef } from '../../shared/providers'
import { Select } from '../kit/Select'
import { useStore } from '../state'

interface ModelSelectProps {
  value: ModelRef | null
  /** What choosing none is called. */
  usual: string
  /** Only these, under these names. */
  choices?: (ModelChoice & { label?: string })[]
  onChange(ref: ModelRef | null): void
}

const followDefault = ''

/** One of the models that are switched on, or none. */
export function ModelSelect({ value, usual, choices, onChange }: ModelSelectProps) {
  const settings = useStore(state => state.settings)
  const offered: typeof choices = choices ?? enabledModels(settings ?? { providers: [] })
  const options = offered.map(({ provider, model, label = model.id }) => ({
    value: keyOf({ providerId: provider.id, model: model.id }),
    label,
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
