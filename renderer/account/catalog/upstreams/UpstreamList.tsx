/*
 * Lists the upstreams of the catalogue as rows with their address, key, price unit, number of
 * models and last check. It changes nothing itself: the two buttons of a row hand its upstream to
 * the owner's callbacks. The small parts below turn the optional key and check data into text or a
 * warning.
 */
import type { RelayCatalog, RelayUpstream } from '../../../../shared/account/relay-catalog'
import { trimDecimals } from '../../../../shared/models/prices'
import { translate } from '../../../../shared/texts/translate'
import { relativeTime } from '../../../content/texts/time-labels'
import { Button } from '../../../kit/Button'
import { IconButton } from '../../../kit/IconButton'
import { EditIcon } from '../../../kit/icons'
import { EmptyRow } from '../../parts/Notes'
import './UpstreamList.css'

interface UpstreamListProps {
  catalog: RelayCatalog
  onEdit(upstream: RelayUpstream): void
  onAddModels(upstream: RelayUpstream): void
}

export function UpstreamList({ catalog: { upstreams, models }, onEdit, onAddModels }: UpstreamListProps) {
  // Without this the map would return an empty array and nothing would be drawn.
  if (upstreams.length === 0) {
    return <EmptyRow>{translate('还没有上游。添加一个中转站或模型服务商：填它的地址和 Key。')}</EmptyRow>
  }
  return upstreams.map(upstream => {
    // The default for rate matters for dollar upstreams alone, since the yuan text doesn't use it.
    // A missing checked leaves the last fact out.
    const { id, name, base, currency, rate = 0, checked } = upstream
    return (
      <div key={id} className="s-row upstream">
        <div className="s-row-text">
          <p className="upstream-name">
            <b className="ell">{name}</b>
            <code className="ell">{base}</code>
          </p>
          <p className="catalog-facts">
            <UpstreamKeyBadge upstream={upstream} />
            <span>
              {currency === 'usd'
                ? translate('按美元计价，1 美元 = ¥{0}', trimDecimals(rate))
                : translate('按人民币计价')}
            </span>
            <span>{translate('{0} 个模型', models.filter(model => model.upstream === id).length)}</span>
            {checked && <LastListing {...checked} />}
          </p>
        </div>
        <div className="s-control">
          <Button size="sm" onClick={() => onAddModels(upstream)}>
            {translate('添加模型')}
          </Button>
          <IconButton size="sm" tip={translate('编辑')} onClick={() => onEdit(upstream)}>
            <EditIcon />
          </IconButton>
        </div>
      </div>
    )
  })
}

/**
 * A failed listing gets a warning whose tip tells what follows from it. A good one without a count
 * reads as 0 models.
 */
function LastListing({ ok, at, n = 0 }: NonNullable<RelayUpstream['checked']>) {
  if (ok) return <span>{translate('{0}检查过，它有 {1} 个模型', relativeTime(at), n)}</span>
  return (
    <span
      className="catalog-warn"
      data-tip={translate('列不出它的模型，就没法知道它下架了哪些：这个上游的模型不会自动停售')}
    >
      {translate('{0}没能列出它的模型', relativeTime(at))}
    </span>
  )
}

/**
 * Goes by key.source and not by keyEnv, so an upstream that names a secret but has no key entry
 * still gets the warning.
 */
function UpstreamKeyBadge({ upstream: { key, keyEnv = '' } }: { upstream: RelayUpstream }) {
  if (key?.source === 'env') return <span>{translate('Key：GitHub 机密 {0}', keyEnv)}</span>
  if (key?.source === 'console') return <span>{translate('Key：直接填写的（末尾 {0}）', key.tail ?? '')}</span>
  return <span className="catalog-warn">{translate('还没有 Key')}</span>
}
