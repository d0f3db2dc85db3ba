/*
 * Lets the user pick a bubble colour from the presets or choose one freely. Both ways write the
 * same bubbleColor setting, so whether a colour is custom is not stored but worked out by
 * comparing it with the presets.
 */
import type { CSSProperties } from 'react'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { bubbleColorPair, bubbleColors } from '../../kit/colors'
import { AddIcon } from '../../kit/icons'
import { useStore } from '../../state'
import { setSetting } from '../set-setting'
import { useSettings } from '../use-settings'
import { Swatch } from './Swatch'

/** The colour of the user's own messages, with a message to see it on. */
export function BubbleColorPicker() {
  // This is the base colour. In dark mode a swatch shows a converted shade, but the comparison and
  // the click both use the unconverted one, so the choice survives a change of theme.
  const chosen = useSettings(settings => settings.bubbleColor)
  const dark = useStore(state => state.dark)
  // Null if a preset matches or nothing is chosen, which shows the plus icon. The colour input
  // below can't hold null, so it gets a fallback that is stored only if the user picks it.
  const own = bubbleColors.every(({ color }) => color !== chosen) ? chosen : null
  return (
    <>
      <span className="bubble-sample">{translate('你好呀')}</span>
      {bubbleColors.map(({ id, name, color }) => (
        <Swatch
          key={id}
          name={translate(name)}
          color={color && dark ? bubbleColorPair(color, dark).bg : color}
          on={color === chosen}
          onClick={() => setSetting('bubbleColor', color)}
        />
      ))}
      <label
        className={classNames('swatch custom-color', own !== null && 'on')}
        style={{ '--c': own ?? 'var(--fill)' } as CSSProperties}
        data-tip={translate('自定义颜色')}
      >
        {own === null && <AddIcon />}
        <input
          type="color"
          aria-label={translate('自定义颜色')}
          value={chosen ?? '#efece3'}
          onChange={event => setSetting('bubbleColor', event.target.value)}
        />
      </label>
    </>
  )
}
