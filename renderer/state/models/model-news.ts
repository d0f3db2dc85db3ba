/** Models come and go: what the page learns of that from their services. */
import { accountPresetId } from '../../../shared/account/account'
import { dayKey } from '../../../shared/basics/format'
import type { ListedModel, ModelNews } from '../../../shared/channels/chat'
import { kilnorPresetId } from '../../../shared/models/kilnor'
import { isGone } from '../../../shared/models/model-end'
import type { ModelChoice, ProviderEntry } from '../../../shared/models/providers'
import { chooseModel } from '../conversations/choices'
import { without } from '../records'
import { patchProvider } from './edit-providers'
import { listModels } from './find-models'
import { mergeModelList, modelsToOffer, renewModels } from './model-list'

/**
 * Reads anew what a service says of its models, beside its first question of a day. Nothing is told when that fails: the
 * question itself will say what is wrong.
 */
export async function readListOfToday(provider: ProviderEntry): Promise<void> {
  const { id, preset, baseURL } = provider
  const today = dayKey(Date.now())
  const isRead = [provider.listedOn, asked.get(id)].includes(today)
  if (isRead || preset === accountPresetId || preset === kilnorPresetId) return
  asked.set(id, today)
  const listed = await listModels(provider).catch(() => [])
  patchProvider(id, now =>
    now.baseURL === baseURL ? { listedOn: today, models: renewModels(now.models, listed) } : {},
  )
}

/** The day on which each service was asked last, also in vain. */
const asked = new Map<string, string>()

/** A model that has gone stays in its list, marked, until it answers again. */
export function takeModelNews({ providerId, model: id, gone }: ModelNews): void {
  patchProvider(providerId, ({ models }) => ({
    models: models.map(model => {
      if (model.id !== id || isGone(model) === gone) return model
      if (gone) return { ...model, gone: Date.now() }
      return { ...without(model, 'gone'), ...(model.caps && { caps: without(model.caps, 'ends') }) }
    }),
  }))
}

/** What its service has now in place of a model that has gone. Undefined: nothing, or it can't be asked. */
export async function findSuccessor({ provider, model }: ModelChoice): Promise<ListedModel | undefined> {
  const listed = await listModels(provider, true).catch(() => [])
  const gone = provider.models.filter(entry => isGone(entry)).map(({ id }) => id)
  const others = modelsToOffer(provider, listed).filter(id => id !== model.id && !gone.includes(id))
  const found = others.flatMap(id => listed.find(entry => entry.id === id) ?? [])[0]
  return found ?? (others[0] === undefined ? undefined : { id: others[0] })
}

/** The open chat and new ones go on with this model of the service, which is switched on for that. */
export function goOnWith({ id: providerId }: ProviderEntry, successor: ListedModel): void {
  patchProvider(providerId, ({ models }) => ({
    models: mergeModelList(models, [successor]).map(model =>
      model.id === successor.id ? { ...model, enabled: true } : model,
    ),
  }))
  chooseModel({ providerId, model: successor.id })
}
