/*
 * Offers the services as a group of radio tiles, with the account first if it is available. A tile
 * writes its preset to `guide.answers.service`, which the key page then reads to decide what to
 * ask for. A single click or Enter chooses, while a double click, or Enter on the tile already
 * chosen, goes on to the next page.
 */
import { accountPresetId } from '../../shared/account/account'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { CheckIcon } from '../kit/icons'
import { SparkLogo } from '../kit/logo/SparkLogo'
import { guideServices } from './guide-services'
import type { Guide } from './use-guide'
import './ServicePage.css'

export function ServicePage({ guide }: { guide: Guide }) {
  // Undefined until the account view is known. The page then speaks of the user's own key alone,
  // and the tile joins the list when the view arrives.
  const withAccount = guide.account.view?.available
  return (
    <>
      <h1>{translate('连接一个模型服务')}</h1>
      <p className="guide-lead">
        {translate(
          withAccount
            ? '用 Tavrin 账号直接开始，或者用你自己的 API Key 连接服务商。以后还能在设置里添加更多服务。'
            : '用你自己的 API Key 连接，对话直接在这台电脑和服务商之间往来。以后还能在设置里添加更多服务。',
        )}
      </p>
      <div className="guide-tiles" role="radiogroup" aria-label={translate('连接一个模型服务')}>
        {withAccount && <ServiceTile guide={guide} {...accountTile} />}
        {guideServices.map(service => (
          <ServiceTile key={service.preset} guide={guide} {...service} />
        ))}
      </div>
    </>
  )
}

/**
 * Shaped like an entry of `guideServices` so that the same tile can draw it. The color goes
 * unseen, since this tile shows the logo where the others have a dot.
 */
const accountTile = {
  preset: accountPresetId,
  name: 'Tavrin 账号',
  hint: '不用 API Key，登录充值就能用',
  color: '',
}

interface ServiceTileProps {
  guide: Guide
  preset: string
  name: string
  hint?: string
  color: string
}

/**
 * The account tile takes the whole width and a service with a hint gets `half`; one without a hint
 * has neither class.
 */
function ServiceTile({ guide, preset, name, hint, color }: ServiceTileProps) {
  const chosen = guide.answers.service === preset
  const isAccount = preset === accountPresetId
  const choose = () => guide.change({ service: preset })
  // The clicks of a double click have already chosen this service by the time `goTo` runs, and the
  // 120 ms leave the mark visible for a moment.
  return (
    <label
      className={classNames('guide-tile', isAccount ? 'whole' : hint && 'half', chosen && 'on')}
      onDoubleClick={() => setTimeout(() => guide.goTo('key'), 120)}
    >
      <input
        type="radio"
        name="service"
        checked={chosen}
        onChange={choose}
        onKeyDown={event => {
          // Enter would submit the guide's form. On a tile that isn't chosen yet that is stopped
          // and the tile is chosen instead, so going on takes a second Enter.
          if (event.key !== 'Enter' || chosen) return // goes on
          event.preventDefault()
          choose()
        }}
      />
      {isAccount ? <SparkLogo size={26} /> : <i className="guide-tile-dot" style={{ '--c': color }} />}
      <span>
        {translate(name)}
        {hint && <small>{translate(hint)}</small>}
      </span>
      {chosen && <CheckIcon className="guide-tile-tick" weight="bold" />}
    </label>
  )
}
