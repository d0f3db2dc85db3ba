/*
 * Draws the menu in which a model is picked: the enabled models, narrowed by the search and
 * grouped by service, with prices and marks. `found` lists the drawn choices in order, and both a
 * row's index and the model that Enter takes come from it. A click and Enter both end in `choose`,
 * which stores the two ids and closes the list. Which local models are in memory is asked
 * separately, so the list is there at once and those marks follow.
 */
import { type CSSProperties, type KeyboardEvent, useEffect, useMemo, useState } from 'react'
import { accountPresetId, formatMoney } from '../../../shared/account/account'
import { kilnorPresetId } from '../../../shared/models/kilnor'
import { enabledModels } from '../../../shared/models/model-choice'
import { modelLabel } from '../../../shared/models/model-labels'
import { formatPrice, mediaPriceFullText, mediaPriceShort, tokenPriceText } from '../../../shared/models/prices'
import { findPreset } from '../../../shared/models/provider-presets'
import type { ModelChoice, ModelEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { ModelEnd } from '../../content/ModelEnd'
import { classNames } from '../../kit/class-names'
import { CheckIcon, SettingsIcon, ShowIcon } from '../../kit/icons'
import { walkMenu } from '../../kit/layers/Menu'
import { GlideHighlight } from '../../kit/motion/GlideHighlight'
import { chooseModel, ipcClient, isLocalProvider, openSettings, useStore } from '../../state'
import { modelGroups } from './model-groups'

/** So many models are found without searching. */
const fewModels = 8

interface ModelListProps {
  chosen: ModelChoice | undefined
  onClose(): void
}

/** All models that can be picked, by service. */
export function ModelList({ chosen, onClose }: ModelListProps) {
  const settings = useStore(state => state.settings)
  // Memoised because a new array at each render would also make the grouping below run again each
  // time.
  const choices = useMemo(() => (settings ? enabledModels(settings) : []), [settings])
  const [search, setSearch] = useState('')
  const groups = useMemo(() => modelGroups(choices, search), [choices, search])
  // The rows across all services, in the order drawn: after a group of 3 models, the next group's
  // first row has index 3. These are the same objects as in the groups, which `indexOf` below
  // relies on.
  const found = groups.flatMap(group => group.choices)
  const isLoaded = useLoadedModels(choices)

  const choose = ({ provider, model }: ModelChoice) => {
    chooseModel({ providerId: provider.id, model: model.id })
    onClose()
  }
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    // The search field lies inside the menu, so its key presses bubble up to this handler as well.
    const searching = event.target instanceof HTMLInputElement
    // From the search field only the up and down arrows walk the menu; other keys, such as Home or
    // the left arrow, belong to the text being edited.
    if (!searching || /^Arrow(Up|Down)$/.test(event.key)) walkMenu(event)
    // While an input method is composing, Enter only confirms the characters and must not pick a
    // model. With nothing found, it does nothing.
    if (!searching || event.key !== 'Enter' || event.nativeEvent.isComposing || !found[0]) return
    event.preventDefault() // the button gets the focus back, and would be pressed
    choose(found[0])
  }
  return (
    <div className="menu" onKeyDown={onKeyDown}>
      {choices.length > fewModels && (
        <input
          className="mm-search pinned"
          autoFocus
          value={search}
          aria-label={translate('搜索模型…')}
          placeholder={translate('搜索模型…')}
          onChange={({ target }) => {
            setSearch(target.value)
            target.closest('.popover')?.scrollTo(0, 0) // to the first, which Enter takes
          }}
        />
      )}
      <div className="mm-list">
        {groups.map(({ provider, choices }) => (
          <section key={provider.id}>
            <h3 className="mm-service">
              <i style={{ '--c': findPreset(provider.preset)?.color ?? '#888' }} />
              <span className="ell">{provider.name}</span>
              {provider.preset === accountPresetId && <Balance />}
            </h3>
            <div role="menu" aria-label={provider.name}>
              {choices.map(choice => (
                <ModelRow
                  key={choice.model.id}
                  choice={choice}
                  index={found.indexOf(choice)}
                  selected={provider.id === chosen?.provider.id && choice.model.id === chosen.model.id}
                  loaded={isLoaded(choice)}
                  onClick={() => choose(choice)}
                />
              ))}
            </div>
          </section>
        ))}
        {found.length === 0 && (
          <p className="mm-none">{translate(choices.length ? '没有匹配的模型' : '还没有可用的模型')}</p>
        )}
        <GlideHighlight item=".menu-item" />
      </div>
      <button
        type="button"
        className="menu-item mm-manage"
        onClick={() => {
          onClose()
          openSettings('providers')
        }}
      >
        <span className="menu-icon">
          <SettingsIcon />
        </span>
        {translate('管理模型服务')}
      </button>
    </div>
  )
}

/** What the account still has to spend on its models. */
function Balance() {
  // Each step may be missing, and then nothing is drawn. A balance of 0 is a known one: it is
  // shown, and marked as low.
  const balance = useStore(({ account }) => account?.billing?.balance)
  if (balance === undefined) return null
  return (
    <span className={classNames('mm-balance num', balance <= 0 && 'low')} data-tip={translate('Tavrin 账号余额')}>
      {formatMoney(balance)}
    </span>
  )
}

interface ModelRowProps {
  choice: ModelChoice
  /**
   * The place among all found models, not within the service; the stylesheet gets it as `--i`.
   */
  index: number
  selected: boolean
  loaded: boolean
  onClick(): void
}

function ModelRow({ choice: { provider, model }, index, selected, loaded, onClick }: ModelRowProps) {
  // The phase belongs to the engine and not to one model, so while it is ready each row of its
  // service has the dot.
  const engineReady = useStore(({ kilnor }) => provider.preset === kilnorPresetId && kilnor?.phase === 'ready')
  return (
    <button
      type="button"
      role="menuitemradio"
      aria-checked={selected}
      className={classNames('menu-item mm-item', selected && 'selected')}
      style={{ '--i': index } as CSSProperties}
      onClick={onClick}
    >
      <span className="ell">{modelLabel(model.id, provider.id)}</span>
      {loaded && <i className="local-dot" data-tip={translate('已在显卡中，随时可以回答')} />}
      {engineReady && <i className="local-dot" data-tip={translate('Kilnor 的模型已加载，随时可以回答')} />}
      <ModelEnd model={model} />
      {model.vision && (
        <span className="mm-cap" data-tip={translate('支持识别图片')}>
          <ShowIcon />
        </span>
      )}
      <Price model={model} />
      <span className="mm-check">{selected && <CheckIcon className="menu-check" weight="bold" />}</span>
    </button>
  )
}

function Price({ model }: { model: ModelEntry }) {
  const { price, mediaPrice } = model
  // A media price goes before a token price, which is written as input / output. With neither,
  // `text` is undefined and nothing is drawn.
  const [text, tip] = mediaPrice
    ? [mediaPriceShort(model), mediaPriceFullText(model)]
    : [price && `${formatPrice(price.in)} / ${formatPrice(price.out)}`, tokenPriceText(model)]
  return (
    text && (
      <span className="mm-price num" data-tip={tip}>
        {text}
      </span>
    )
  )
}

/** Tells which models on this computer are in memory and answer at once. Asked when the list opens. */
function useLoadedModels(choices: ModelChoice[]): (choice: ModelChoice) => boolean {
  // Starts empty, so no row is marked until the answers are in.
  const [loaded, setLoaded] = useState<ReadonlySet<string>>(new Set())
  // The initialiser runs only at mount, so the map keeps its identity and the effect below doesn't
  // ask again when `choices` changes. Its key is the address: five models of one service lead to a
  // single question.
  const [services] = useState(() => {
    const local = choices.map(({ provider }) => provider).filter(isLocalProvider)
    return new Map(local.map(({ baseURL, preset }) => [baseURL, { baseURL, preset }]))
  })
  useEffect(() => {
    // The services are asked side by side, and each question yields its own list of keys.
    const questions = [...services.values()].map(async service => {
      const models = await ipcClient.localLoaded(service).catch(() => null) // not running: then nothing is loaded
      // The address is part of the key, since two services may each have a model of the same name
      // and only one of them loaded.
      return (models ?? []).map(({ name }) => `${service.baseURL}|${name}`)
    })
    // The marks appear together, once the slowest service has answered. A service that fails has
    // been turned into an empty list by then, so it can't cost the others their marks.
    void Promise.all(questions).then(names => setLoaded(new Set(names.flat())))
  }, [services])
  // Ollama reports a model that was named without a tag under the tag `latest`. A choice called m
  // is therefore also found as m:latest, while m:7b matches by its own name.
  return ({ provider, model }) =>
    [model.id, `${model.id}:latest`].some(name => loaded.has(`${provider.baseURL}|${name}`))
}
