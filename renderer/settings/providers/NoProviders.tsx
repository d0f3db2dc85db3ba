/*
 * Offers the presets as cards when there is no service yet. A click hands the chosen preset to
 * onAdd and nothing is stored here; the presets come from ProviderList.
 */
import type { ProviderPreset } from '../../../shared/models/provider-presets'
import { translate } from '../../../shared/texts/translate'
import { SparkLogo } from '../../kit/SparkLogo'
import { ProviderAvatar } from './ProviderAvatar'
import { offeredPresets } from './ProviderList'

/** Where a new user begins. */
export function NoProviders({ onAdd }: { onAdd(preset: ProviderPreset): void }) {
  return (
    <div className="no-providers">
      <SparkLogo size={34} hover />
      <h4>{translate('添加你的第一个模型服务')}</h4>
      <p>{translate('选择一个服务商，填入 API Key 即可使用。也可以接入本地的 Ollama、vLLM 等服务。')}</p>
      <div>
        {offeredPresets.map(preset => {
          // The avatar gets a copy with the translated name, so its letter matches the text beside
          // it. onAdd still receives the preset with its original name.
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
