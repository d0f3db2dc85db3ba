/*
 * Lets the user hand reading and summaries to a model on this computer. The candidates are worked
 * out from the settings on each render; without any, the switch gives way to a button that opens
 * the provider settings. What is shown and what is stored both pass through helperOf, which swaps
 * a vanished model for one that exists. Changes go through updateHelperSettings, so the stored
 * helper is complete after each of them.
 */
import { localHelperCandidates, pickHelperModel } from '../../../shared/models/local-models'
import { modelNamed } from '../../../shared/models/model-choice'
import type { LocalHelper, Settings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { Select } from '../../kit/forms/Select'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { Collapse } from '../../kit/motion/Collapse'
import { modelKeyOf, openSettings, updateSettings } from '../../state'
import { useSettings } from '../use-settings'

/** A model on this computer does the reading for an online one. */
export function MixedModeSection() {
  const settings = useSettings(all => all)
  const candidates = localHelperCandidates(settings)
  // A stored `on` counts for nothing while there are no candidates: the rows stay folded, yet the
  // setting itself is kept and takes effect again once a model is there.
  const on = settings.local.helper?.on === true && candidates.length > 0
  return (
    <SettingsSection
      title={translate('混合模式')}
      desc={translate(
        '用联网的模型时，网页先由这台电脑上的模型读一遍，长对话的摘要也由它来写：联网的模型只拿到要点，省下大量 token。规划、思考和回答仍由联网的模型来做；本机读网页会多花一些时间。',
      )}
    >
      {candidates.length > 0 ? (
        <SettingRow
          label={translate('开启混合模式')}
          hint={translate('读过的网页在步骤里标着「本机读过」；联网的模型需要原文时会自己再要一次')}
        >
          <Switch checked={on} onChange={value => updateHelperSettings({ on: value })} />
        </SettingRow>
      ) : (
        <SettingRow
          label={translate('开启混合模式')}
          hint={translate('需要先在「模型服务」里添加 Ollama，并下载一个模型')}
        >
          <Button size="sm" onClick={() => openSettings('providers')}>
            {translate('去添加')}
          </Button>
        </SettingRow>
      )}
      <Collapse open={on}>
        <HelperRows settings={settings} />
      </Collapse>
    </SettingsSection>
  )
}

function HelperRows({ settings }: { settings: Settings }) {
  const candidates = localHelperCandidates(settings)
  // Provider names are put before the model names when the candidates come from more than one
  // provider, as the same model may exist in both.
  const services = new Set(candidates.map(({ provider }) => provider.id))
  // The resolved helper, not the raw setting, so the selected value matches one of the options.
  const chosen = helperOf(settings)
  return (
    <>
      <SettingRow
        label={translate('用哪个本机模型')}
        hint={translate('读网页、写摘要用的模型。7B 以上的读得更准，小一些的更快')}
      >
        <Select
          value={`${chosen.providerId}|${chosen.model}`}
          options={candidates.map(choice => ({
            value: modelKeyOf(choice),
            label: services.size > 1 ? `${choice.provider.name} · ${choice.model.id}` : choice.model.id,
          }))}
          onChange={value => {
            // Splits at the first bar and captures the rest, so 'ollama|qwen2.5:7b' gives 'ollama'
            // and 'qwen2.5:7b', and a model id may contain bars itself. A provider id may not.
            const [providerId = '', model = ''] = value.split(/\|(.*)/s)
            updateHelperSettings({ providerId, model })
          }}
        />
      </SettingRow>
      <SettingRow
        label={translate('全力档也用')}
        hint={translate('默认只在「省 token」档用：全力档本来就不省，联网的模型直接读原文更准')}
      >
        <Switch checked={chosen.full === true} onChange={full => updateHelperSettings({ full })} />
      </SettingRow>
    </>
  )
}

/** The stored helper, with the best model there is in place of one that has gone. */
function helperOf(settings: Pick<Settings, 'providers' | 'local'>): LocalHelper {
  // The order of the spread below matters: `on: false` is a fallback that a stored value
  // overrides, while the provider and model found here override the stored ones. With no
  // candidates both become empty strings.
  const { helper } = settings.local
  const candidates = localHelperCandidates(settings)
  const choice = modelNamed(candidates, helper) ?? pickHelperModel(candidates)
  return { on: false, ...helper, providerId: choice?.provider.id ?? '', model: choice?.model.id ?? '' }
}

/**
 * Resolves the helper inside the updater, from the settings being changed. Any change therefore
 * also stores the replacement: switching `full` on while the stored model is gone saves a model
 * that exists. `change` comes last, so an explicit choice wins.
 */
function updateHelperSettings(change: Partial<LocalHelper>): void {
  updateSettings(settings => ({
    ...settings,
    local: { ...settings.local, helper: { ...helperOf(settings), ...change } },
  }))
}
