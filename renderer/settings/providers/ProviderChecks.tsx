import { useState } from 'react'
import type { ProbeResult, ProviderEntry } from '../../../shared/providers'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { DoneIcon, ErrorIcon } from '../../kit/icons'
import { Select } from '../../kit/Select'
import {
  cleanIpcError,
  ipcClient,
  isLocalProvider,
  listModels,
  markEffortRejected,
  showToast,
  updateSettings,
} from '../../state'
import { patchModel, patchProvider } from './edit-providers'
import { isChatModel } from './model-list'
import { ProbeReport } from './ProbeReport'
import './ProviderChecks.css'

/** Tries the service out: whether it answers at all, and what one of its models can do. */
export function ProviderChecks({ provider }: { provider: ProviderEntry }) {
  const connection = useConnectionCheck(provider)
  const offered = probeModelIds(provider)
  const [picked, pick] = useState(provider.probe?.model)
  const model = offered.find(id => id === picked) ?? offered[0]
  const [probing, setProbing] = useState(false)
  const probe = async () => {
    if (!model) return
    setProbing(true)
    await probeModel(provider, model)
    setProbing(false)
  }
  return (
    <div className="provider-checks">
      <div className="check-buttons">
        <Button size="sm" loading={connection.checking} disabled={!provider.baseURL} onClick={connection.check}>
          {translate('检查连接')}
        </Button>
        {model && (
          <Button size="sm" loading={probing} disabled={!provider.baseURL} onClick={probe}>
            {translate('检测功能')}
          </Button>
        )}
        {model && offered.length > 1 && (
          <Select value={model} options={offered.map(id => ({ value: id, label: id }))} onChange={pick} />
        )}
      </div>
      {probing ? <p className="check-status">{translate('会发几条很短的请求，约 10 到 30 秒')}</p> : connection.result}
      {provider.probe && <ProbeReport key={provider.probe.at} provider={provider} result={provider.probe} />}
    </div>
  )
}

function useConnectionCheck(provider: ProviderEntry) {
  const [checking, setChecking] = useState(false)
  const [answer, setAnswer] = useState<{ count: number } | { error: string }>()
  const check = async () => {
    setChecking(true)
    setAnswer(undefined)
    setAnswer(
      await listModels(provider).then(
        ({ length }) => ({ count: length }),
        error => ({ error: cleanIpcError(error) }),
      ),
    )
    setChecking(false)
  }
  const result =
    answer &&
    ('error' in answer ? (
      <p className="check-status failed" role="status">
        <ErrorIcon weight="fill" />
        {answer.error}
      </p>
    ) : (
      <p className="check-status ok" role="status">
        <DoneIcon weight="fill" />
        {translate('连接成功，服务提供 {0} 个模型', answer.count)}
      </p>
    ))
  return { checking, check, result }
}

/** The models to try out: those in use, else all. */
function probeModelIds(provider: ProviderEntry): string[] {
  if (isLocalProvider(provider)) return []
  const chats = provider.models.filter(isChatModel)
  const enabled = chats.filter(model => model.enabled)
  return (enabled.length > 0 ? enabled : chats).map(({ id }) => id)
}

async function probeModel(provider: ProviderEntry, model: string): Promise<void> {
  try {
    const result = await ipcClient.probeProvider(provider, model)
    takeFindings(provider.id, result)
    if (result.chat === 'ok') showToast(translate('检测完成'), 'success')
    else showToast(translate('这个模型没有正常回答，看看下面的说明'), 'error')
  } catch (error) {
    showToast(cleanIpcError(error), 'error')
  }
}

function takeFindings(providerId: string, result: ProbeResult): void {
  patchProvider(providerId, { probe: result })
  if (result.vision === 'ok' || result.vision === 'no') {
    patchModel(providerId, result.model, { vision: result.vision === 'ok' })
  }
  if (result.thinking === 'no') updateSettings(settings => markEffortRejected(settings, providerId, result.model))
}
