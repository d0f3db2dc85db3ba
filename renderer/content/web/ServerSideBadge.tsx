import { translate } from '../../../shared/texts/translate'
import { ServicesIcon } from '../../kit/icons'

/** The model's provider did this itself. */
export function ServerSideBadge({ tip }: { tip: string }) {
  return (
    <span className="tag" data-tip={tip}>
      <ServicesIcon />
      {translate('官方')}
    </span>
  )
}
