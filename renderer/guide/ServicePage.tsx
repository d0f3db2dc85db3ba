import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { CheckIcon } from '../kit/icons'
import { guideServices } from './guide-services'
import type { Guide } from './use-guide'
import './ServicePage.css'

export function ServicePage({ guide }: { guide: Guide }) {
  return (
    <>
      <h1>{translate('连接一个模型服务')}</h1>
      <p className="guide-lead">
        {translate('用你自己的 API Key 连接，对话直接在这台电脑和服务商之间往来。以后还能在设置里添加更多服务。')}
      </p>
      <div className="service-tiles" role="radiogroup" aria-label={translate('连接一个模型服务')}>
        {guideServices.map(service => (
          <ServiceTile key={service.preset} guide={guide} {...service} />
        ))}
      </div>
    </>
  )
}

interface ServiceTileProps {
  guide: Guide
  preset: string
  name: string
  hint?: string
  color: string
}

function ServiceTile({ guide, preset, name, hint, color }: ServiceTileProps) {
  const chosen = guide.answers.service === preset
  return (
    <label
      className={classNames('service-tile', hint && 'half', chosen && 'on')}
      onDoubleClick={() => setTimeout(() => guide.goTo('key'), 120)}
    >
      <input type="radio" name="service" checked={chosen} onChange={() => guide.change({ service: preset })} />
      <i className="service-dot" style={{ '--c': color }} />
      <span>
        {translate(name)}
        {hint && <small>{translate(hint)}</small>}
      </span>
      {chosen && <CheckIcon className="service-tick" weight="bold" />}
    </label>
  )
}
