/*
 * Draws the choice between the two power modes as a segmented control. It holds no state: the mode
 * comes in as `value`, and a choice shows only once the caller passes it back.
 */
import type { PowerMode } from '../../../shared/settings/power'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { PowerIcon } from '../../kit/icons'
import { powerModeLabels } from './labels'
import './PowerModeSwitch.css'

interface PowerModeSwitchProps {
  value: PowerMode
  onChange(mode: PowerMode): void
}

/**
 * The mode is also a class name, so that styles can differ by it.
 */
export function PowerModeSwitch({ value, onChange }: PowerModeSwitchProps) {
  return (
    <SegmentedControl
      className={classNames('power-switch', value)}
      value={value}
      options={[
        { value: 'save', label: translate(powerModeLabels.save) },
        { value: 'full', label: [<PowerIcon key="icon" weight="fill" />, translate(powerModeLabels.full)] },
      ]}
      onChange={onChange}
    />
  )
}
