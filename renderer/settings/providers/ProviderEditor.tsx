import { useState } from 'react'
import { apiFormatOf } from '../../../shared/models/api-format'
import { findPreset } from '../../../shared/models/provider-presets'
import type { ProviderEntry } from '../../../shared/providers'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { Field } from '../../kit/Field'
import { IconButton } from '../../kit/IconButton'
import { DeleteIcon, HideIcon, OpenOutsideIcon, ShowIcon } from '../../kit/icons'
import { Switch } from '../../kit/Switch'
import { TextInput } from '../../kit/TextInput'
import { askConfirm, ipcClient, isLocalProvider } from '../../state'
import { ApiFormatField } from './ApiFormatField'
import { ParallelJobsField } from './api/ParallelJobsField'
import { patchProvider, removeProvider } from './edit-providers'
import { ModelsBlock } from './ModelsBlock'
import { ProviderAvatar } from './ProviderAvatar'
import { ProviderChecks } from './ProviderChecks'
import { useModelFetch } from './use-model-fetch'
import './ProviderEditor.css'

/** One service: how to reach it, and which of its models are used. */
export function ProviderEditor({ provider }: { provider: ProviderEntry }) {
  const { fetching, fetchModels, fetchFirst } = useModelFetch(provider)
  return (
    <div className="provider-editor">
      <Head provider={provider} />
      <Field label={translate('API 地址')} hint={addressHint(provider)}>
        <TextInput
          className="mono"
          value={provider.baseURL}
          placeholder="https://api.example.com/v1"
          spellCheck={false}
          onChange={text => patchProvider(provider.id, { baseURL: text.trim() })}
          onBlur={fetchFirst}
        />
      </Field>
      {!isLocalProvider(provider) && <ApiFormatField provider={provider} />}
      <KeyField provider={provider} onDone={fetchFirst} />
      <ProviderChecks provider={provider} />
      <ModelsBlock provider={provider} fetching={fetching} onFetch={fetchModels} />
      <ParallelJobsField provider={provider} />
      <Button variant="danger" size="sm" onClick={() => askToRemove(provider)}>
        <DeleteIcon />
        {translate('删除此服务')}
      </Button>
    </div>
  )
}

function Head({ provider }: { provider: ProviderEntry }) {
  const { id, name, enabled } = provider
  return (
    <header className="provider-head">
      <ProviderAvatar provider={provider} size={36} />
      <TextInput
        className="provider-name"
        aria-label={translate('名称')}
        value={name}
        spellCheck={false}
        onChange={value => patchProvider(id, { name: value })}
      />
      <span>{enabled ? translate('已启用') : translate('已停用')}</span>
      <Switch checked={enabled} aria-label={translate('已启用')} onChange={on => patchProvider(id, { enabled: on })} />
    </header>
  )
}

function addressHint(provider: ProviderEntry): string {
  return apiFormatOf(provider) === 'anthropic'
    ? translate('官方接口的地址是 {0}；用中转站时，这里填中转站自己的地址', findPreset('anthropic')?.baseURL ?? '')
    : translate('兼容 OpenAI 格式的地址，通常以 /v1 结尾')
}

function KeyField({ provider: { id, preset, apiKey }, onDone }: { provider: ProviderEntry; onDone(): void }) {
  const [shown, setShown] = useState(false)
  const { site, noKey } = findPreset(preset) ?? {}
  return (
    <Field
      label="API Key"
      aside={
        site && (
          <button type="button" className="link-button" onClick={() => void ipcClient.openExternal(site)}>
            {translate('获取 Key')}
            <OpenOutsideIcon />
          </button>
        )
      }
    >
      <div className="provider-key">
        <TextInput
          className="mono"
          type={shown ? 'text' : 'password'}
          value={apiKey}
          placeholder={noKey ? translate('本地服务可以留空') : 'sk-…'}
          autoComplete="off"
          spellCheck={false}
          onChange={text => patchProvider(id, { apiKey: text.trim() })}
          onBlur={onDone}
        />
        <IconButton size="sm" tip={shown ? translate('隐藏') : translate('显示')} onClick={() => setShown(!shown)}>
          {shown ? <HideIcon /> : <ShowIcon />}
        </IconButton>
      </div>
    </Field>
  )
}

async function askToRemove({ id, name }: ProviderEntry): Promise<void> {
  const yes = await askConfirm({
    title: translate('删除「{0}」？', name),
    message: translate('该服务及其模型配置会被移除。'),
    okText: translate('删除'),
    danger: true,
  })
  if (yes) removeProvider(id)
}
