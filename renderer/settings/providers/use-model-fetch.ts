import { useRef, useState } from 'react'
import type { ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import {
  type FoundModels,
  fewModels,
  findModels,
  ipcClient,
  isLocalProvider,
  mergeModelList,
  modelsToOffer,
  patchProvider,
  showFailure,
  showToast,
} from '../../state'

/** Asks a service for its models and adds the new ones. */
export function useModelFetch(provider: ProviderEntry) {
  const { baseURL, apiKey, models } = provider
  const [fetching, setFetching] = useState(false)
  const lastAsked = useRef('')

  const fetchModels = async () => {
    const asked = baseURL + apiKey
    lastAsked.current = asked
    setFetching(true)
    try {
      const found = await findModels(provider)
      takeModels(provider, found, await firstOfMany(provider, found))
    } catch (error) {
      if (lastAsked.current === asked) showFailure(error) // else the user has corrected it meanwhile
    }
    if (lastAsked.current === asked) setFetching(false)
  }
  /** The first list comes by itself, once there is all that it takes. */
  const fetchFirst = () => {
    const ready = models.length === 0 && baseURL && apiKey
    if (ready && lastAsked.current !== baseURL + apiKey) void fetchModels()
  }
  return { fetching, fetchModels, fetchFirst }
}

/** The one model that is on at first, when a new service has too many for all to be. */
async function firstOfMany(provider: ProviderEntry, { listed, found }: FoundModels): Promise<string | undefined> {
  if (provider.models.length > 0 || listed.length <= fewModels) return undefined
  const offered = modelsToOffer(provider, listed)
  if (isLocalProvider(provider)) return offered[0] // trying would load them
  const answer = await ipcClient.firstAnswer({ ...provider, ...found }, offered).catch(() => null) // the first will do
  return answer && 'model' in answer ? answer.model : offered[0]
}

/** The service may have been edited since it was asked: what was changed meanwhile stays. */
function takeModels(asked: ProviderEntry, { listed, found }: FoundModels, first?: string): void {
  patchProvider(asked.id, provider => {
    if (provider.baseURL !== asked.baseURL) return {} // these are another service's
    const models = mergeModelList(provider.models, listed, first)
    showToast(reportOf(models.slice(provider.models.length), listed), 'success')
    return { ...found, models }
  })
}

function reportOf(added: ProviderEntry['models'], listed: FoundModels['listed']): string {
  if (added.length > 0) {
    const first = added.find(({ enabled }) => enabled)
    if (first && added.length > fewModels) return translate('新增 {0} 个模型，已打开 {1}', added.length, first.id)
    return translate('新增 {0} 个模型{1}', added.length, first ? '' : translate('，打开开关即可使用'))
  }
  const videos = listed.filter(({ caps }) => caps?.video).length
  return videos > 0
    ? translate('模型列表已是最新，{0} 个视频模型的时长、比例等参数已更新', videos)
    : translate('模型列表已是最新')
}
