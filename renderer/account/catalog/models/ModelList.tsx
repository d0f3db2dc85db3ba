/*
 * Shows the catalogue's models as a table with their cost, their selling price and a switch that
 * puts them on sale. The switch commits at once; other edits are left to the caller through
 * `onEdit`. Each row looks up its upstream by id to learn the name and the currency of the costs.
 * When none is found, the row shows the bare id and writes the costs in yuan.
 */
import { useState } from 'react'
import type { RelayCatalog, RelayModel } from '../../../../shared/account/relay-catalog'
import { formatPrice, mediaPriceText } from '../../../../shared/models/prices'
import type { TokenPrice } from '../../../../shared/models/providers'
import { translate } from '../../../../shared/texts/translate'
import { relativeTime } from '../../../content/texts/time-labels'
import { useAction } from '../../../content/use-action'
import { classNames } from '../../../kit/class-names'
import { SettingsSection } from '../../../kit/forms/SettingRow'
import { Switch } from '../../../kit/forms/Switch'
import { IconButton } from '../../../kit/IconButton'
import { EditIcon } from '../../../kit/icons'
import { showFailure, showToast } from '../../../state'
import { EmptyRow } from '../../parts/Notes'
import { Table } from '../../parts/Table'
import { formatTokensKM, pricingOf } from '../costs'
import { nameAtUpstream } from '../names'
import type { Commit } from '../use-catalog'
import './ModelList.css'

interface ModelListProps {
  catalog: RelayCatalog
  commit: Commit
  onEdit(model: RelayModel): void
}

/**
 * A missing `kind` means chat, which is also how `cleanRelayModel` sends chat models.
 */
const isChat = ({ kind = 'chat' }: RelayModel) => kind === 'chat'

/** Every model with what it costs and what it brings. */
export function ModelList(props: ModelListProps) {
  const { models } = props.catalog
  // The shorter hint holds while there are just chat models, and also for an empty list, where
  // `every` is true. One picture or video model is enough for the hint that names chat models.
  const hint = models.every(isChat)
    ? translate('价格是每百万 tokens 的输入 / 输出')
    : translate('对话模型的价格是每百万 tokens 的输入 / 输出')
  const heads = ['上架', '模型', '上下文', '成本', '售价'].map(head => translate(head))
  return (
    <SettingsSection title={translate('模型')} actions={<span className="admin-note">{hint}</span>}>
      {models.length === 0 ? (
        <EmptyRow>
          {translate('还没有模型。在上面的上游里点「添加模型」，拉取它的模型列表，选好、填上价格就上架了。')}
        </EmptyRow>
      ) : (
        <Table className="catalog-models" heads={[...heads, '']} figures={[2, 3, 4]}>
          {models.map(model => (
            <ModelRow key={model.id} model={model} {...props} />
          ))}
        </Table>
      )}
    </SettingsSection>
  )
}

function ModelRow({ model, catalog, commit, onEdit }: ModelListProps & { model: RelayModel }) {
  // `tiers`, `image` and `video` hold what the upstream charges; `sell` and `media` hold what
  // users pay. That is why the cost cell passes the upstream's symbol and the price cell passes
  // none: mixing them up would put a dollar sign on a price in yuan.
  const { name, kind, context, gone, tiers, image, video, sell, media } = model
  const upstream = catalog.upstreams.find(({ id }) => id === model.upstream)
  const { symbol } = pricingOf(upstream, catalog.multiplier)
  const [enabled, setEnabled] = useOnSale(model, commit)
  const chat = isChat(model)
  // Both the cost and the price cell show the first tier alone, so a model with several needs the
  // tip and the small mark beside its cost.
  const tiered = chat && tiers.length > 1
  return (
    <tr className={classNames((!enabled || gone) && 'dim')}>
      <td>
        <Switch size="sm" aria-label={name} checked={enabled} onChange={setEnabled} />
      </td>
      <td className="grows">
        <button type="button" onClick={() => onEdit(model)}>
          <b>{name}</b>
          <span className="catalog-facts">
            <span>{nameAtUpstream(model)}</span>
            <span>{upstream?.name ?? model.upstream}</span>
            {!chat && <span>{translate(kind === 'image' ? '图片模型' : '视频模型')}</span>}
            {gone && <Gone since={gone.since} />}
          </span>
        </button>
      </td>
      <td className="figure quiet">{chat && context > 0 ? formatTokensKM(context) : '—'}</td>
      <td
        className="figure quiet"
        data-tip={tiered ? translate('按输入长度分 {0} 档，这是最短的一档', tiers.length) : undefined}
      >
        {chat ? tokenPair(tiers[0], symbol) : mediaText(kind === 'image' ? image : video, symbol)}
        {tiered && <small>{translate('起')}</small>}
      </td>
      <td className="figure">{chat ? tokenPair(sell?.[0]) : mediaText(media)}</td>
      <td className="figure">
        {model.available ? (
          <IconButton size="sm" tip={translate('编辑')} onClick={() => onEdit(model)}>
            <EditIcon />
          </IconButton>
        ) : (
          <small className="catalog-warn">{translate('缺少 Key')}</small>
        )}
      </td>
    </tr>
  )
}

/** The switch moves at once, and back when the service refuses. */
function useOnSale({ id, name, enabled }: RelayModel, commit: Commit): [boolean, (on: boolean) => void] {
  const [wanted, setWanted] = useState(enabled)
  const { busy, run } = useAction(showFailure)
  const set = (on: boolean) =>
    run(async () => {
      // Set before the commit is awaited, so the switch doesn't wait for the service.
      setWanted(on)
      // Changes one model in the list that `commit` hands in, not in this render's list, so that
      // other models are sent as they stand there.
      await commit(({ models }) => ({ models: models.map(one => (one.id === id ? { ...one, enabled: on } : one)) }))
      showToast(translate(on ? '「{0}」已上架' : '「{0}」已下架', name), 'success')
    })
  // `wanted` counts only while the commit runs; after that the switch follows the catalogue. A
  // refused change leaves `enabled` as it was, so the switch goes back without any code to undo
  // it, and a stale `wanted` does no harm.
  return [busy ? wanted : enabled, set]
}

function Gone({ since }: { since: number }) {
  const tip = translate('{0}起上游的模型列表里没有它了，已自动对用户隐藏；上游又有了会自动恢复', relativeTime(since))
  return (
    <span className="catalog-warn" data-tip={tip}>
      {translate('上游已下架')}
    </span>
  )
}

/**
 * A model without a price gets a dash, which covers a `sell` that is absent or empty.
 */
function tokenPair(price: TokenPrice | undefined, symbol?: string): string {
  return price ? `${formatPrice(price.in, symbol)} / ${formatPrice(price.out, symbol)}` : '—'
}

/**
 * A `unit` tells a video from a picture. { unit: 'second', prices: { '720p': 0.5 } } is written
 * per second by resolution, and { price: 0.2 } per image. Without amounts, or when the formatter
 * gives nothing, the cell shows a dash; a picture that lacks just its price counts as 0.
 */
function mediaText(amounts: RelayModel['media'], symbol?: string): string {
  if (!amounts) return '—'
  const { price = 0, unit, prices = {} } = amounts
  return mediaPriceText(unit ? { per: unit, byResolution: prices } : { per: 'image', price }, symbol) ?? '—'
}
