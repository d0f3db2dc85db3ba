/*
 * Builds the form for a service that is reached by an address and a key. There is no save step:
 * each keystroke in either field goes through patchProvider to the store, and the changed entry
 * comes back as the provider prop. Leaving one of these fields calls fetchFirst, which comes from
 * the same hook that serves the models block. isLocalProvider decides whether the choice of an API
 * format or the panel for a local run is shown.
 */
import { useState } from 'react'
import { keyIn, narrowText } from '../../../shared/basics/values'
import { apiFormatOf } from '../../../shared/models/api-format'
import { findPreset } from '../../../shared/models/provider-presets'
import type { ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { OutsideLink } from '../../content/OutsideLink'
import { Field } from '../../kit/forms/Field'
import { TextInput } from '../../kit/forms/TextInput'
import { IconButton } from '../../kit/IconButton'
import { HideIcon, ShowIcon } from '../../kit/icons'
import { isLocalProvider, patchProvider } from '../../state'
import { ApiFormatField } from './ApiFormatField'
import { ParallelJobsField } from './api/ParallelJobsField'
import { LocalRunPanel } from './LocalRunPanel'
import { ModelsBlock } from './ModelsBlock'
import { ProviderChecks } from './ProviderChecks'
import { ProviderFrame } from './ProviderFrame'
import { useModelFetch } from './use-model-fetch'

/** One service: how to reach it, and which of its models are used. */
export function ProviderEditor({ provider }: { provider: ProviderEntry }) {
  // Called once here and handed down, so that the two fields and the models block work with one
  // state of the hook.
  const { fetching, fetchModels, fetchFirst } = useModelFetch(provider)
  return (
    <ProviderFrame provider={provider} removal={translate('该服务及其模型配置会被移除。')}>
      <Field label={translate('API 地址')} hint={addressHint(provider)}>
        <TextInput
          className="mono"
          value={provider.baseURL}
          placeholder="https://api.example.com/v1"
          spellCheck={false}
          onChange={text => patchProvider(provider.id, { baseURL: narrowText(text) })}
          onBlur={fetchFirst}
        />
      </Field>
      {!isLocalProvider(provider) && <ApiFormatField provider={provider} />}
      <KeyField provider={provider} onDone={fetchFirst} />
      {/* What a check says, or still waits for, holds only for the address and the key that it began with. */}
      <ProviderChecks key={`${provider.baseURL} ${provider.apiKey}`} provider={provider} />
      {isLocalProvider(provider) && <LocalRunPanel provider={provider} />}
      <ModelsBlock provider={provider} fetching={fetching} onFetch={fetchModels} />
      <ParallelJobsField provider={provider} />
    </ProviderFrame>
  )
}

/**
 * The hint goes by the format that apiFormatOf answers. For anthropic the official address is
 * taken from the presets and put in for {0}, so it is written down in one place only; without that
 * preset an empty text goes in and the hint still renders.
 */
function addressHint(provider: ProviderEntry): string {
  return apiFormatOf(provider) === 'anthropic'
    ? translate('官方接口的地址是 {0}；用中转站时，这里填中转站自己的地址', findPreset('anthropic')?.baseURL ?? '')
    : translate('兼容 OpenAI 格式的地址，通常以 /v1 结尾')
}

/**
 * The typed text passes keyIn before it is stored, and the field shows the stored value, so the
 * user sees what keyIn made of the input. The button changes only the type of the input, which
 * leaves the key as it is.
 */
function KeyField({ provider: { id, preset, apiKey }, onDone }: { provider: ProviderEntry; onDone(): void }) {
  // Masked at first. The settings page keys the editor by the service's id, so choosing another
  // service mounts this field anew and masks the key again.
  const [shown, setShown] = useState(false)
  // A preset that isn't found gives an empty object, so both names are undefined: no link stands
  // beside the label, and the placeholder is the one for a service that needs a key.
  const { site, noKey } = findPreset(preset) ?? {}
  return (
    <Field label="API Key" aside={site && <OutsideLink url={site} text={translate('获取 Key')} />}>
      <div className="provider-key">
        <TextInput
          className="mono"
          type={shown ? 'text' : 'password'}
          value={apiKey}
          placeholder={noKey ? translate('本地服务可以留空') : 'sk-…'}
          autoComplete="off"
          spellCheck={false}
          onChange={text => patchProvider(id, { apiKey: keyIn(text) })}
          onBlur={onDone}
        />
        <IconButton size="sm" tip={shown ? translate('隐藏') : translate('显示')} onClick={() => setShown(!shown)}>
          {shown ? <HideIcon /> : <ShowIcon />}
        </IconButton>
      </div>
    </Field>
  )
}
