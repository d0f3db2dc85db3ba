/*
 * Renders the appearance settings: theme, accent colour, bubble colour, reply font, font size and
 * motion. The controls show the stored settings and write a new value as soon as it is picked,
 * with no step to confirm. Most of the changes made here go through setSettingWithTransition,
 * which is told how to animate them: 'reveal' for theme and accent, 'fade' for font and size.
 * Motion is written with plain setSetting.
 */
import { accentColors } from '../../../shared/settings/accent-colors'
import { translate } from '../../../shared/texts/translate'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { DarkIcon, LightIcon, SystemIcon } from '../../kit/icons'
import { useStore } from '../../state'
import { setSetting, setSettingWithTransition } from '../set-setting'
import { useSettings } from '../use-settings'
import { BubbleColorPicker } from './BubbleColorPicker'
import { Swatch } from './Swatch'
import './AppearanceSection.css'

/**
 * The values in the options are what gets stored, so they must stay the same when a label is
 * reworded. The labels with icons are arrays, which is why each icon carries a key. Any motion
 * value other than 'reduced' is shown as 'full', so the control has a selected option even if
 * nothing has been stored yet.
 */
export function AppearanceSection() {
  const { theme, replyFont, fontSize, motion } = useSettings(settings => settings)
  return (
    <SettingsSection title={translate('外观')}>
      <SettingRow label={translate('主题')}>
        <SegmentedControl
          value={theme}
          options={[
            { value: 'light', label: [<LightIcon key="icon" />, translate('浅色')] },
            { value: 'dark', label: [<DarkIcon key="icon" />, translate('深色')] },
            { value: 'system', label: [<SystemIcon key="icon" />, translate('跟随系统')] },
          ]}
          onChange={value => setSettingWithTransition('theme', value, 'reveal')}
        />
      </SettingRow>
      <SettingRow label={translate('强调色')}>
        <AccentPicker />
      </SettingRow>
      <SettingRow label={translate('气泡颜色')} hint={translate('你发出的消息的气泡')}>
        <BubbleColorPicker />
      </SettingRow>
      <SettingRow label={translate('回答字体')} hint={translate('衬线体更适合长文阅读')}>
        <SegmentedControl
          value={replyFont}
          options={[
            { value: 'serif', label: <span className="serif-sample">{translate('衬线 Aa')}</span> },
            { value: 'sans', label: translate('无衬线 Aa') },
          ]}
          onChange={value => setSettingWithTransition('replyFont', value, 'fade')}
        />
      </SettingRow>
      <SettingRow label={translate('字号')}>
        <SegmentedControl
          value={fontSize}
          options={[
            { value: 'sm', label: translate('小') },
            { value: 'md', label: translate('中') },
            { value: 'lg', label: translate('大') },
          ]}
          onChange={value => setSettingWithTransition('fontSize', value, 'fade')}
        />
      </SettingRow>
      <SettingRow
        label={translate('界面动效')}
        hint={translate('减弱后只保留淡入淡出，适合对动画敏感或配置较低的电脑')}
      >
        <SegmentedControl
          value={motion === 'reduced' ? 'reduced' : 'full'}
          options={[
            { value: 'full', label: translate('流畅') },
            { value: 'reduced', label: translate('减弱') },
          ]}
          onChange={value => setSetting('motion', value)}
        />
      </SettingRow>
    </SettingsSection>
  )
}

/**
 * Returns a bare array of swatches without a wrapper, so they become direct children of the
 * setting row. The stored accent is an id, and comparing ids marks the same swatch in light and
 * dark, although the shade it shows differs.
 */
function AccentPicker() {
  const accent = useSettings(settings => settings.accent)
  // This is the look in effect, not the theme setting: with 'system' chosen, the setting alone
  // would not tell which shade to show.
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
