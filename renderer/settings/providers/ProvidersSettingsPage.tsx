import { useState } from 'react'
import type { ProviderPreset } from '../../../shared/models/provider-presets'
import { useSettings } from '../use-settings'
import { addProvider } from './edit-providers'
import { NoProviders } from './NoProviders'
import { ProviderEditor } from './ProviderEditor'
import { ProviderList } from './ProviderList'
import './ProvidersSettingsPage.css'

/** The model services: a list, and one of them to edit. The address of the page may name the one to begin with. */
export function ProvidersSettingsPage({ detail }: { detail?: string }) {
  const providers = useSettings(settings => settings.providers)
  const [selectedId, select] = useState(detail)
  const [initial, setInitial] = useState(detail)
  if (detail !== initial) {
    setInitial(detail)
    if (detail) select(detail)
  }
  const selected = providers.find(({ id }) => id === selectedId) ?? providers[0]
  const add = (preset: ProviderPreset) => select(addProvider(preset))
  return (
    <div className="providers">
      {selected && <ProviderList providers={providers} selectedId={selected.id} onSelect={select} onAdd={add} />}
      <div className="provider-main">
        {selected ? <ProviderEditor key={selected.id} provider={selected} /> : <NoProviders onAdd={add} />}
      </div>
    </div>
  )
}
