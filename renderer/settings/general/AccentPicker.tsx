/*
 * Renders a swatch for each accent colour, in the shade that suits the current light or dark look.
 * A click stores the colour's id and not its value, so one choice covers both shades.
 */
import { translate } from '../../../shared/texts/translate'
import { accentColors } from '../../kit/colors'
import { useStore } from '../../state'
import { setSettingWithTransition } from '../set-setting'
import { useSettings } from '../use-settings'
import { Swatch } from './Swatch'

export function AccentPicker() {
  const accent = useSettings(settings => settings.accent)
  const dark = useStore(state => state.dark)
  return accentColors.map(color => (
    <Swatch
      key={color.id}
      name={translate(color.name)}
      color={dark ? color.dark : color.light}
      on={color.id === accent}
      onClick={() => setSettingWithTransition('accent', color.id, 'reveal')}
    />
  ))
}
