/*
 * Shows one adjustable value of a power mode as a switch or a list, beside a button that resets
 * it. The value is the user's own if there is one, else the default of the mode. Both ways of
 * editing end in setPowerKnob, which drops an entry equal to the default.
 */
import { type PowerMode, powerDefaults } from '../../../shared/settings/power'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { Select } from '../../kit/forms/Select'
import { SettingRow } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { IconButton } from '../../kit/IconButton'
import { UndoIcon } from '../../kit/icons'
import { useSettings } from '../use-settings'
import { isSwitch, knobChoices, type knobRows, knobValue, type PowerKnob, powerKnobText, setPowerKnob } from './knobs'

interface PowerKnobRowProps {
  row: (typeof knobRows)[number]
  mode: PowerMode
}

/** One value of a power mode, with the way back to its default while it has another one. */
export function PowerKnobRow({ row: { knob, label, hint }, mode }: PowerKnobRowProps) {
  const value = useSettings(settings => knobValue(settings, mode, knob))
  // Checking depends on the model seeing the result, so its list is inert while 'see' is 0. The
  // stored number stays, and the reset button lies outside the inert part.
  const idle = useSettings(settings => knob === 'check' && knobValue(settings, mode, 'see') === 0)
  return (
    <SettingRow label={translate(label)} hint={translate(typeof hint === 'string' ? hint : hint[mode])}>
      <ResetButton knob={knob} mode={mode} value={value} />
      {isSwitch(knob) ? (
        <Switch checked={value > 0} onChange={on => setPowerKnob(mode, knob, on ? 1 : 0)} />
      ) : (
        <div className="power-knob" inert={idle}>
          <Select
            value={String(value)}
            options={knobChoices(mode, knob, value).map(choice => ({
              value: String(choice),
              label: powerKnobText(knob, choice),
            }))}
            onChange={choice => setPowerKnob(mode, knob, Number(choice))}
          />
        </div>
      )}
    </SettingRow>
  )
}

/**
 * Calls setPowerKnob without a value, which removes the user's entry instead of writing the
 * default. With 7 agents stored and a default of 0, the tip reads 恢复默认（不用）.
 */
function ResetButton({ knob, mode, value }: { knob: PowerKnob; mode: PowerMode; value: number }) {
  const initial = powerDefaults[mode][knob]
  return (
    <IconButton
      size="sm"
      className={classNames('power-reset', value !== initial && 'on')}
      tip={translate('恢复默认（{0}）', powerKnobText(knob, initial))}
      disabled={value === initial}
      onClick={() => setPowerKnob(mode, knob)}
    >
      <UndoIcon />
    </IconButton>
  )
}
