/*
 * Shows a model's thinking effort as a row of five bars beside its translated label; the bars can
 * also be used alone.
 */
import { type EffortLevel, effortLevels } from '../../shared/models/effort'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { effortLabels } from '../state'
import './EffortTag.css'

/** How hard a model thinks, as bars and in a word. */
export function EffortTag({ effort }: { effort: EffortLevel }) {
  return (
    <span className="effort-tag" data-tip={translate('这次回答的思考强度')}>
      <EffortMeter effort={effort} />
      {translate(effortLabels[effort])}
    </span>
  )
}

export function EffortMeter({ effort }: { effort: EffortLevel }) {
  // The place in `effortLevels` is the number of lit bars: index 2 lights the first two, and the
  // lowest level lights none.
  const level = effortLevels.indexOf(effort)
  return (
    <span className="effort-meter" aria-hidden>
      {[0, 1, 2, 3, 4].map(i => (
        <i key={i} className={classNames(i < level && 'on')} style={{ '--i': i }} />
      ))}
    </span>
  )
}
