/*
 * Lists the models an upstream offers, lets the user pick several with a price form for each, and
 * commits them to the catalogue together. `picks` holds the forms: a name counts as picked while a
 * form with that `upstreamModel` is in it, and the rows, the button's count and its validity check
 * all read from there. Names come from the fetched list and from what is typed by hand, so a
 * failed fetch still leaves a way to add models.
 */
import { useState } from 'react'
import type { CatalogDraft, RelayCatalog, RelayUpstream } from '../../../../shared/account/relay-catalog'
import { translate } from '../../../../shared/texts/translate'
import { useAction } from '../../../content/use-action'
import { useLoaded } from '../../../content/use-loaded'
import { Button } from '../../../kit/Button'
import { FormButtons } from '../../../kit/forms/FormButtons'
import { TextInput } from '../../../kit/forms/TextInput'
import { Modal } from '../../../kit/layers/Modal'
import { ModalHead } from '../../../kit/layers/ModalHead'
import { useLingerValue } from '../../../kit/motion/use-linger'
import { ipcClient, showFailure, showToast } from '../../../state'
import { EmptyRow, ErrorLine, LoadingRow } from '../../parts/Notes'
import { pricingOf } from '../costs'
import { isValidCatalogName, nameAtUpstream, uniqueCatalogModelId } from '../names'
import type { Commit } from '../use-catalog'
import { failureText } from '../Verdict'
import { isValidModelForm, type ModelForm, modelOf, newModelForm } from './model-form'
import { PickRow } from './PickRow'
import './AddModelsDialog.css'

interface DialogProps {
  catalog: RelayCatalog
  commit: Commit
  onClose(): void
}

/** Upstreams list thousands: the search finds the rest. */
const mostRows = 300
const nothingListed = { models: [], contexts: {}, media: {} }

/** Puts any number of an upstream's models on sale at once. */
export function AddModelsDialog({ upstream, ...props }: DialogProps & { upstream: RelayUpstream | null }) {
  // The modal opens and closes by the prop, while its content follows the lingering value, so the
  // picker can still be drawn during closing. The key gives each upstream a new picker; without
  // it, names typed and picks made for one upstream would carry over to the next.
  const shown = useLingerValue(upstream)
  return (
    <Modal className="catalog-dialog add-models" open={upstream !== null} onClose={props.onClose}>
      {shown && <Picker key={shown.id} upstream={shown} {...props} />}
    </Modal>
  )
}

function Picker({ upstream, catalog, commit, onClose }: DialogProps & { upstream: RelayUpstream }) {
  const { value, error } = useLoaded(() => listModels(upstream))
  // Stands in until the list arrives and when fetching fails, so the code below works with typed
  // names alone.
  const listing = value ?? nothingListed
  const [search, setSearch] = useState('')
  const [typedNames, setTypedNames] = useState<string[]>([])
  const [picks, setPicks] = useState<ModelForm[]>([])
  const saving = useAction(showFailure)

  const pricing = pricingOf(upstream, catalog.multiplier)
  // Filtered by upstream first, because a model of the same name sold through another upstream
  // must not block this one.
  const sold = new Set(catalog.models.filter(model => model.upstream === upstream.id).map(nameAtUpstream))
  // Typed names go first, so one just added shows at the top. The Set keeps that first place when
  // the upstream lists the name too.
  const names = [...new Set([...typedNames, ...listing.models])]
  // The cut comes after the search, so a model past the first 300 is found by typing more of its
  // name. A pick whose row is hidden by the search stays in `picks` and is still saved.
  const found = names.filter(name => name.toLowerCase().includes(search.trim().toLowerCase())).slice(0, mostRows)
  const pickOf = (name: string) => picks.find(({ upstreamModel }) => upstreamModel === name)
  // Unpicking throws the form away with the costs typed into it; picking the name again starts
  // from a new form.
  const toggle = (name: string) =>
    setPicks(pickOf(name) ? picks.filter(pick => pick !== pickOf(name)) : [...picks, newModelForm(name, listing)])
  // Works from the old state rather than this render's `picks`, so two changes made before the
  // next render both count.
  const change = (name: string, fields: Partial<ModelForm>) =>
    setPicks(old => old.map(pick => (pick.upstreamModel === name ? { ...pick, ...fields } : pick)))
  const addTyped = (name: string) => {
    setTypedNames([name, ...typedNames])
    setSearch('') // its costs are to be filled in next
    // `toggle` would unpick a name that is picked already and lose its form, so adding a name
    // twice must not reach it.
    if (!pickOf(name)) toggle(name)
  }
  const save = () =>
    saving.run(async () => {
      // The new list is built from the catalogue that `commit` hands in, not from this render's
      // `catalog`. If it rejects, neither the toast nor the close runs, and the dialog keeps its
      // picks.
      await commit(now => withPicks(now, upstream.id, picks))
      showToast(translate('已上架 {0} 个模型', picks.length), 'success')
      onClose()
    })

  return (
    <>
      <ModalHead title={translate('从「{0}」添加模型', upstream.name)} onClose={onClose} />
      <NameBar search={search} onSearch={setSearch} onAdd={addTyped} />
      <ErrorLine error={error} />
      <div className="modal-body">
        {found.map(name => (
          <PickRow
            key={name}
            {...{ name, listing, pricing }}
            sold={sold.has(name)}
            form={pickOf(name)}
            onToggle={() => toggle(name)}
            onChange={fields => change(name, fields)}
          />
        ))}
        {!value && !error ? (
          <LoadingRow />
        ) : (
          found.length === 0 && (
            <EmptyRow>
              {translate(names.length > 0 ? '没有匹配的模型' : '没有拉取到模型，可以在上面直接输入模型名。')}
            </EmptyRow>
          )
        )}
      </div>
      <div className="modal-foot ruled">
        <p>{translate('对话模型的成本按每百万 tokens 填，单位和上游的价格页一样（{0}）', pricing.symbol)}</p>
        <FormButtons
          saveText={picks.length > 0 ? translate('上架 {0} 个模型', picks.length) : translate('上架')}
          valid={picks.length > 0 && picks.every(isValidModelForm)}
          saving={saving.busy}
          onSave={save}
          onCancel={onClose}
        />
      </div>
    </>
  )
}

interface NameBarProps {
  search: string
  onSearch(text: string): void
  /** Gets a name that the list may lack. */
  onAdd(name: string): void
}

function NameBar({ search, onSearch, onAdd }: NameBarProps) {
  const [typed, setTyped] = useState('')
  const name = typed.trim()
  const add = () => {
    // Enter gets here even with an empty field, for which only the button is disabled. A refused
    // name stays in the box to be corrected.
    if (!isValidCatalogName(name)) return
    onAdd(name)
    setTyped('')
  }
  const [searchLabel, nameLabel] = [translate('搜索模型'), translate('列表里没有？输入模型名')]
  return (
    <div className="catalog-line">
      <TextInput
        autoFocus
        aria-label={searchLabel}
        placeholder={searchLabel}
        spellCheck={false}
        value={search}
        onChange={onSearch}
      />
      <TextInput
        className="mono"
        aria-label={nameLabel}
        placeholder={nameLabel}
        spellCheck={false}
        value={typed}
        onChange={setTyped}
        onEnter={add}
      />
      <Button disabled={!name} onClick={add}>
        {translate('加入')}
      </Button>
    </div>
  )
}

/**
 * Throws on a failed answer, so that the picker has an error to show. A status of 401 with the
 * message "bad key" reads "401 bad key", while the message "timeout" becomes the sentence about 15
 * seconds.
 */
async function listModels({ id }: RelayUpstream) {
  const answer = await ipcClient.upstreamModels({ id })
  if (answer.ok) return answer
  throw new Error(translate('拉取不到它的模型列表：{0}', failureText(answer, translate('等了 15 秒没有回应'))))
}

function withPicks({ models }: CatalogDraft, upstream: string, picks: ModelForm[]): Partial<CatalogDraft> {
  const used = new Set(models.map(({ id }) => id))
  const added = picks.map(pick => {
    const id = uniqueCatalogModelId(used, pick.upstreamModel, upstream)
    // Marks the id as taken before the next pick gets its own. Otherwise `used` would hold just
    // the saved ids, and two picks of one batch could end up with the same one.
    used.add(id)
    return modelOf(pick, { id, upstream, enabled: true })
  })
  return { models: [...models, ...added] }
}
