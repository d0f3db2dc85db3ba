/*
 * Shows the list of services beside the editor of the selected one, or cards to add the first when
 * there are none. Only an id is kept as state; the entry is looked up in the settings at each
 * render, so what an editor changes comes back through the store. The entry's preset picks the
 * editor, and ProviderEditor serves the presets that have none of their own. The menu and the
 * cards both add through addProvider and then select the id that it answers.
 */
import { type ComponentType, useState } from 'react'
import { accountPresetId } from '../../../shared/account/account'
import { lookUp } from '../../../shared/basics/look-up'
import { kilnorPresetId } from '../../../shared/models/kilnor'
import type { ProviderPreset } from '../../../shared/models/provider-presets'
import type { ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { SparkLogo } from '../../kit/logo/SparkLogo'
import { onFirstUse } from '../../kit/on-first-use'
import { useSettings } from '../use-settings'
import { AccountProviderEditor } from './AccountProviderEditor'
import { addProvider } from './edit-providers'
import { ProviderAvatar } from './ProviderAvatar'
import { ProviderEditor } from './ProviderEditor'
import { offeredPresets, ProviderList } from './ProviderList'
import './ProvidersSettingsPage.css'

/** The services that have no address and key to fill in, by preset. */
const editors: Record<string, ComponentType<{ provider: ProviderEntry }>> = {
  [accountPresetId]: AccountProviderEditor,
  [kilnorPresetId]: onFirstUse(() => import('./kilnor/KilnorProviderEditor'), 'KilnorProviderEditor'),
}

/** The model services: a list, and one of them to edit. The address of the page may name the one to begin with. */
export function ProvidersSettingsPage({ detail }: { detail?: string }) {
  const providers = useSettings(settings => settings.providers)
  const [selectedId, select] = useState(detail)
  // The detail last acted on, kept to tell a new address from a render that has another cause.
  const [initial, setInitial] = useState(detail)
  // React renders again at once after state is set during a render, so setInitial has to make this
  // condition false or it would loop. Say the page opened with a and the user clicked b: detail
  // still equals initial, so b stays. When detail turns to c, c is selected. A detail that goes
  // away is noted but leaves the selection.
  if (detail !== initial) {
    setInitial(detail)
    if (detail) select(detail)
  }
  // The id may match nothing, as when no detail was given or the service has just been removed.
  // The first service then takes its place, and with an empty list selected is undefined.
  const selected = providers.find(({ id }) => id === selectedId) ?? providers[0]
  // The editor is keyed by the service's id below. Without that, two services with the same editor
  // would share its local state, such as half-typed text.
  const Editor = lookUp(editors, selected?.preset) ?? ProviderEditor
  // The answered id may be that of a service which exists already; selecting it then simply leads
  // there.
  const add = (preset: ProviderPreset) => select(addProvider(preset))
  return (
    <div className="providers">
      {selected && <ProviderList providers={providers} selectedId={selected.id} onSelect={select} onAdd={add} />}
      <div className="provider-main">
        {selected ? <Editor key={selected.id} provider={selected} /> : <NoProviders onAdd={add} />}
      </div>
    </div>
  )
}

/** Where a new user begins. */
function NoProviders({ onAdd }: { onAdd(preset: ProviderPreset): void }) {
  return (
    <div className="no-providers">
      <SparkLogo size={34} hover />
      <h4>{translate('添加你的第一个模型服务')}</h4>
      <p>{translate('选择一个服务商，填入 API Key 即可使用。也可以接入本地的 Ollama、vLLM 等服务。')}</p>
      <div>
        {offeredPresets.map(preset => {
          // The name in a preset is a text to translate, so the avatar is given the translated
          // one, the same as the label shows.
          const name = translate(preset.name)
          return (
            <button key={preset.preset} type="button" className="preset-card" onClick={() => onAdd(preset)}>
              <ProviderAvatar provider={{ ...preset, name }} />
              {name}
            </button>
          )
        })}
      </div>
    </div>
  )
}
