/*
 * Runs two kinds of checks on a service and shows what they found. The connection check lists the
 * models and keeps its outcome in this component only. The feature check sends short requests to
 * one chosen model; its result is stored on the provider, from where the report below is drawn,
 * and also corrects what is known of the model.
 */
import { useState } from 'react'
import { isChatModel, soundsLikeChat } from '../../../shared/models/model-kinds'
import type { ProbeResult, ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { useAction, useTrial } from '../../content/use-action'
import { Button } from '../../kit/Button'
import { Finding } from '../../kit/Finding'
import { Select } from '../../kit/forms/Select'
import {
  getStoreState,
  ipcClient,
  isLocalProvider,
  listModels,
  markEffortRejected,
  patchModel,
  patchProvider,
  showFailure,
  showToast,
  takeModelNews,
  updateSettings,
} from '../../state'
import { ProbeReport } from './ProbeReport'
import './ProviderChecks.css'

/** Tries the service out: whether it answers at all, and what one of its models can do. */
export function ProviderChecks({ provider }: { provider: ProviderEntry }) {
  const connection = useTrial(() => listModels(provider))
  // Empty for a local service or one without chat models, and then neither the feature check nor
  // the choice of a model is drawn.
  const offered = probeModelIds(provider)
  const [picked, pick] = useState(provider.probe?.model)
  // The picked model may have been removed or switched off since. It is looked up on each render,
  // and the first one offered takes its place.
  const model = offered.find(id => id === picked) ?? offered[0]
  const { busy: probing, run } = useAction(showFailure)
  return (
    <div className="provider-checks">
      <div className="check-buttons">
        <Button size="sm" loading={connection.busy} disabled={!provider.baseURL} onClick={connection.start}>
          {translate('检查连接')}
        </Button>
        {model && (
          <Button
            size="sm"
            loading={probing}
            disabled={!provider.baseURL}
            onClick={() => run(() => probeModel(provider, model))}
          >
            {translate('检测功能')}
          </Button>
        )}
        {model && offered.length > 1 && (
          <Select value={model} options={offered.map(id => ({ value: id, label: id }))} onChange={pick} />
        )}
      </div>
      {probing ? (
        <p className="finding">{translate('会发几条很短的请求，约 10 到 30 秒')}</p>
      ) : (
        <Connection {...connection} />
      )}
      {provider.probe && <ProbeReport key={provider.probe.at} provider={provider} result={provider.probe} />}
    </div>
  )
}

/**
 * An error wins over a result; before the first check there is neither, and nothing is drawn.
 */
function Connection({ result, error }: { result?: unknown[]; error: string }) {
  if (error) return <Finding role="status" kind="bad" text={error} />
  return (
    result && <Finding role="status" kind="good" text={translate('连接成功，服务提供 {0} 个模型', result.length)} />
  )
}

/** The models to try out: those in use, else all. Those that sound like chat models come first. */
function probeModelIds(provider: ProviderEntry): string[] {
  if (isLocalProvider(provider)) return []
  const chats = provider.models.filter(isChatModel)
  const enabled = chats.filter(model => model.enabled)
  const ids = (enabled.length > 0 ? enabled : chats).map(({ id }) => id)
  // Both halves keep the order of the list. The ids that don't sound like chat are moved back, not
  // dropped, so they can still be picked.
  return [...ids.filter(soundsLikeChat), ...ids.filter(id => !soundsLikeChat(id))]
}

async function probeModel(provider: ProviderEntry, model: string): Promise<void> {
  const result = await ipcClient.probeProvider(provider, model)
  // The check takes a while and the provider passed in is the one from the click, so the store is
  // read again for its present state.
  const now = getStoreState().settings?.providers.find(({ id }) => id === provider.id)
  // A service deleted meanwhile gives undefined here and is dropped as well. A changed format
  // doesn't discard the result; the report marks it as outdated instead.
  if (now?.baseURL !== provider.baseURL || now.apiKey !== provider.apiKey) return // it says nothing of the new ones
  // Stored even when the chat failed, because the report shows the reason that the message below
  // points to.
  takeFindings(provider.id, result)
  if (result.chat === 'ok') showToast(translate('检测完成'), 'success')
  else showToast(translate('这个模型没有正常回答，看看下面的说明'), 'error')
}

function takeFindings(providerId: string, result: ProbeResult): void {
  patchProvider(providerId, { probe: result })
  if (result.chat === 'ok') takeModelNews({ providerId, model: result.model, gone: false })
  // With 'unknown' or no finding, the model keeps the vision setting it had; only a clear answer
  // overwrites it.
  if (result.vision === 'ok' || result.vision === 'no') {
    patchModel(providerId, result.model, { vision: result.vision === 'ok', visionSet: true })
  }
  // Only a clear 'no' counts: an uncertain result leaves the settings untouched.
  if (result.thinking === 'no') updateSettings(settings => markEffortRejected(settings, providerId, result.model))
}
