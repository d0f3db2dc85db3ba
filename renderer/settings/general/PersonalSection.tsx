/*
 * Renders the personal settings: the user's name, the desktop pet and the key that sends a
 * message. Each control is bound directly to its stored setting and writes changes at once.
 */
import { translate } from '../../../shared/texts/translate'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { TextInput } from '../../kit/forms/TextInput'
import { modKeyLabel } from '../../state'
import { setSetting } from '../set-setting'
import { useSettings } from '../use-settings'

export function PersonalSection() {
  // A pet setting that is missing counts as on, since only an explicit false switches it off. The
  // stored sendKey is 'ctrlEnter' on every system; just the label changes with modKeyLabel, so
  // code that reads the setting must not take the name literally.
  const { userName, pet, sendKey } = useSettings(settings => settings)
  return (
    <SettingsSection title={translate('个性化')}>
      <SettingRow label={translate('你的称呼')} hint={translate('显示在首页的问候语中')}>
        <TextInput
          value={userName}
          maxLength={20}
          placeholder={translate('例如：小丁')}
          onChange={value => setSetting('userName', value)}
        />
      </SettingRow>
      <SettingRow
        label={translate('桌宠')}
        hint={translate(
          '输入框右上角的机器鸭：看你打字，陪模型想、跟着念，答完蹦一下；闲着时在输入框右边三分之一里走走、坐坐、发呆，偶尔把掉下来的袜子叼回来。点它一下它会叫',
        )}
      >
        <Switch checked={pet !== false} onChange={value => setSetting('pet', value)} />
      </SettingRow>
      <SettingRow label={translate('发送消息')}>
        <SegmentedControl
          value={sendKey}
          options={[
            { value: 'enter', label: 'Enter' },
            { value: 'ctrlEnter', label: `${modKeyLabel()} + Enter` },
          ]}
          onChange={value => setSetting('sendKey', value)}
        />
      </SettingRow>
    </SettingsSection>
  )
}
