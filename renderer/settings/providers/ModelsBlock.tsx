/*
 * Lists a service's models with a filter for long lists, a button to fetch them and a field to add
 * one by hand. Models pass through three steps before they are drawn: ranked with the enabled ones
 * first, filtered by the typed text, then cut into slots that are drawn only when near the visible
 * part. Changes go to the store, while filter text, open panel and ranking are local state.
 */
import { useState } from 'react'
import { isLocalEndpoint } from '../../../shared/models/endpoints'
import { newModelEntry } from '../../../shared/models/provider-presets'
import type { ModelEntry, ProviderEntry } from '../../../shared/models/providers'
import { translate, translateParts } from '../../../shared/texts/translate'
import { NearSlot } from '../../content/NearSlot'
import { Button } from '../../kit/Button'
import { TextInput } from '../../kit/forms/TextInput'
import { RetryIcon } from '../../kit/icons'
import { patchProvider, showToast } from '../../state'
import { ModelRow, type OpenPanel } from './ModelRow'
import './ModelsBlock.css'

/** From here on a list is too long to look through. */
const longList = 9
/** Services may offer thousands of models: only the rows near the visible ones are drawn, so many at a time. */
const slotSize = 40
/**
 * Used to guess the height of a slot that isn't drawn: a full one has 40 rows of 40, so 1600. An
 * open panel makes the real height larger.
 */
const rowHeight = 40

interface ModelsBlockProps {
  provider: ProviderEntry
  fetching: boolean
  onFetch(): void
}

/** The models of a service: which of them are used, and what is known of each. */
export function ModelsBlock({ provider, fetching, onFetch }: ModelsBlockProps) {
  const { id, baseURL, preset, models } = provider
  const [filter, setFilter] = useState('')
  // Held by model id and not by position, so the panel stays with its model when the list is
  // filtered or sorted anew. The setter goes to the rows as it is, because its stable identity
  // lets their memo work.
  const [open, setOpen] = useState<OpenPanel | null>(null)
  const ranked = useRanking(models)
  // With 9 models the filter field appears; with 8 it doesn't.
  const long = models.length >= longList
  const wanted = long ? filter.trim().toLowerCase() : '' // without its field, nobody could take it away
  // An empty text is contained in every id, so no filter means all models. Filtering keeps the
  // ranked order.
  const shown = ranked.filter(model => model.id.toLowerCase().includes(wanted))
  const enabled = models.filter(model => model.enabled).length
  return (
    <section className="models-block">
      <header>
        <h4>{translate('模型')}</h4>
        <small>{enabled > 0 ? translate('已启用 {0} 个', enabled) : translate('尚未启用')}</small>
        <Button variant="ghost" size="sm" loading={fetching} disabled={!baseURL} onClick={onFetch}>
          {translateParts('{0} 获取模型列表', fetching ? '' : <RetryIcon key="icon" />)}
        </Button>
      </header>
      {long && (
        <TextInput
          type="search"
          value={filter}
          aria-label={translate('筛选模型…')}
          placeholder={translate('筛选模型…')}
          onChange={setFilter}
        />
      )}
      {models.length === 0 ? (
        <p className="models-empty">{translate('点击「获取模型列表」，或在下方手动添加模型 ID')}</p>
      ) : (
        <div className="provider-models">
          {slotsOf(shown).map((rows, i) => (
            <NearSlot
              key={rows[0]?.id}
              className="provider-model-slot"
              start={i === 0}
              guessHeight={() => rows.length * rowHeight}
            >
              {rows.map(model => (
                <ModelRow
                  key={model.id}
                  providerId={id}
                  local={isLocalEndpoint(baseURL, preset)}
                  model={model}
                  open={model.id === open?.modelId ? open.panel : null}
                  onOpen={setOpen}
                />
              ))}
            </NearSlot>
          ))}
        </div>
      )}
      <AddModel provider={provider} />
    </section>
  )
}

/**
 * 95 models give slots of 40, 40 and 15; an empty list gives none. Each slot is keyed by its first
 * model.
 */
function slotsOf(models: ModelEntry[]): ModelEntry[][] {
  return Array.from({ length: Math.ceil(models.length / slotSize) }, (_, i) =>
    models.slice(i * slotSize, (i + 1) * slotSize),
  )
}

/** Models in use come first, but a switch doesn't move its row away: only other models sort the list anew. */
function useRanking(models: ModelEntry[]): ModelEntry[] {
  // Stands for which models there are and in what order. The enabled flag isn't part of it, so
  // flipping a switch leaves the ranking alone.
  const ids = models.map(({ id }) => id).join('\n')
  const [ranking, setRanking] = useState(() => ({ ids, order: rankedIds(models) }))
  // On a change the new order is used in this same render, so no row is missing until the state
  // has caught up.
  const order = ranking.ids === ids ? ranking.order : rankedIds(models)
  // Setting state while rendering makes React render again at once. The condition ends that: the
  // next pass finds equal ids, and without it the component would loop.
  if (ranking.ids !== ids) setRanking({ ids, order })
  // The ranking remembers ids only. The entries come from the current models, so a row that keeps
  // its place still shows fresh data.
  const byId = new Map(models.map(model => [model.id, model]))
  return order.flatMap(id => byId.get(id) ?? [])
}

function rankedIds(models: ModelEntry[]): string[] {
  // The sort is stable and works on a copy, so the prop isn't touched. With b and d enabled, a, b,
  // c, d becomes b, d, a, c.
  return models.toSorted((a, b) => Number(b.enabled) - Number(a.enabled)).map(({ id }) => id)
}

function AddModel({ provider: { id: providerId, models } }: { provider: ProviderEntry }) {
  const [text, setText] = useState('')
  const id = text.trim()
  const add = () => {
    // Enter in the field calls this too, and the disabled button doesn't stop that.
    if (!id) return
    // Ids must stay unique, as rows and patches find a model by them. The comparison minds upper
    // and lower case, and a refused text stays in the field to be corrected.
    if (models.some(model => model.id === id)) {
      showToast(translate('这个模型已经在列表中了'))
      return
    }
    // Appends to the list that the function is given, not to the one this render closed over.
    patchProvider(providerId, provider => ({ models: [...provider.models, newModelEntry(id)] }))
    setText('')
  }
  return (
    <div className="add-model">
      <TextInput
        className="mono"
        value={text}
        aria-label={translate('手动添加模型 ID')}
        placeholder={translate('手动添加模型 ID')}
        spellCheck={false}
        onChange={setText}
        onEnter={add}
      />
      <Button disabled={!id} onClick={add}>
        {translate('添加')}
      </Button>
    </div>
  )
}
