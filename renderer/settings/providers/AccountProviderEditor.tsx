/*
 * Draws the settings page of the service that is paid for through the account: its switch, the
 * wallet line, the list of models with prices, and notes on billing. The provider arrives as a
 * prop, while sign-in state, balance and admin flag are read from the store by the small
 * components that show them. Nothing is held in local state: a model's switch writes through
 * patchModel, and the wallet button leads to the account settings.
 */
import { formatMoney } from '../../../shared/account/account'
import { formatPrice, mediaPriceFullText, mediaPriceShort, tokenPriceText } from '../../../shared/models/prices'
import type { ModelEntry, ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { Switch } from '../../kit/forms/Switch'
import { ImageIcon } from '../../kit/icons'
import { openSettings, patchModel, useStore } from '../../state'
import { EnabledSwitch } from './EnabledSwitch'
import { ProviderAvatar } from './ProviderAvatar'
import './AccountProviderEditor.css'

/** The service that comes with the account: nothing to fill in, only what it costs and which models to see. */
export function AccountProviderEditor({ provider }: { provider: ProviderEntry }) {
  const { id, models } = provider
  // One model with a media price is enough to change the line beside the heading: it then says
  // that the price per million tokens holds for chat models, because the rows for pictures and
  // videos are priced by another unit.
  const hasMedia = models.some(({ mediaPrice }) => mediaPrice)
  // Whatever has a media price but isn't priced per 'image' counts as video, the same split that
  // picks the tag in a row. With image models alone, the note about charges for videos stays away.
  const hasVideo = models.some(({ mediaPrice }) => mediaPrice && mediaPrice.per !== 'image')
  return (
    <div className="provider-editor relay-editor">
      <header className="provider-head">
        <ProviderAvatar provider={provider} size={44} />
        <h4>Tavrin</h4>
        <EnabledSwitch provider={provider} />
      </header>
      <p>
        {translate('Tavrin 自己提供的模型：不用填地址和 API Key，登录 Tavrin 账号就能用，按实际用量从账号余额里扣费。')}
      </p>
      <WalletLine />
      <section className="models-block">
        <header>
          <h4>{translate('模型')}</h4>
          <small>{translate(hasMedia ? '对话模型的价格是每百万 tokens' : '价格是每百万 tokens')}</small>
        </header>
        {models.length === 0 ? (
          <p className="models-empty">{translate('还没有内置模型')}</p>
        ) : (
          <ul className="relay-models">
            {models.map(model => (
              <RelayModelRow key={model.id} providerId={id} model={model} />
            ))}
          </ul>
        )}
      </section>
      <p>
        {translate(
          '一次请求很长时（输入超过约 12.8 万 tokens），按更高的一档计价；命中缓存的输入更便宜。每一笔扣费都在「设置 → 账号」的明细里。',
        )}
      </p>
      {hasVideo && (
        <p>
          {translate(
            '视频交给模型时就扣费；之后由 Tavrin 的服务器一直等到做好，关掉 Tavrin、断网、点停止都不影响，做好的视频会自动出现在对话里。没做成的全额退回余额。',
          )}
        </p>
      )}
    </div>
  )
}

/**
 * Signed in or not, the button opens the same account page; only its text and weight differ. It is
 * the primary button as long as there is no positive balance, so a signed-out user is drawn to it
 * as well.
 */
function WalletLine() {
  const account = useStore(state => state.account)
  // A missing account, missing billing data and an empty wallet all become 0. The figure is drawn
  // only for a signed-in user, so the 0 of a signed-out one never shows. Zero and negative
  // balances get the 'low' class.
  const balance = account?.billing?.balance ?? 0
  return (
    <div className="relay-wallet">
      <span>{translate(account?.signedIn ? '余额' : '还没登录 Tavrin 账号')}</span>
      {account?.signedIn && <b className={classNames('num', balance <= 0 && 'low')}>{formatMoney(balance)}</b>}
      <Button size="sm" variant={balance > 0 ? 'secondary' : 'primary'} onClick={() => openSettings('account')}>
        {translate(account?.signedIn ? '充值和明细' : '去登录')}
      </Button>
    </div>
  )
}

function RelayModelRow({ providerId, model }: { providerId: string; model: ModelEntry }) {
  // A model without a label goes by its id. In the tag, the context is divided by 1000, not 1024,
  // so 131072 reads as 131K. A media price wins over a token price, and a model with neither has
  // no price at the end of its row.
  const { id, label = id, enabled, vision, caps, price, mediaPrice } = model
  // Admins also see the id, but only where the label differs from it; otherwise the same text
  // would stand there twice.
  const admin = useStore(state => state.account?.admin)
  const seesPictures = translate('支持识别图片')
  return (
    <li>
      <Switch
        size="sm"
        checked={enabled}
        aria-label={label}
        onChange={on => patchModel(providerId, id, { enabled: on })}
      />
      <div className="relay-model">
        <span className="ell">{label}</span>
        {admin && label !== id && <code className="ell">{id}</code>}
        {mediaPrice && <span className="tag">{translate(mediaPrice.per === 'image' ? '图片' : '视频')}</span>}
        {caps?.context && <span className="tag">{translate('{0} 上下文', `${Math.round(caps.context / 1000)}K`)}</span>}
        {vision && <ImageIcon role="img" aria-label={seesPictures} data-tip={seesPictures} />}
      </div>
      {mediaPrice ? (
        <span className="relay-price" data-tip={mediaPriceFullText(model)}>
          <b>{mediaPriceShort(model)}</b>
        </span>
      ) : (
        price && (
          <span className="relay-price" data-tip={tokenPriceText(model)}>
            <span>
              {translate('输入')} <b>{formatPrice(price.in)}</b>
            </span>
            <span>
              {translate('输出')} <b>{formatPrice(price.out)}</b>
            </span>
          </span>
        )
      )}
    </li>
  )
}
