/*
 * Puts together the general settings page from its sections and defines the language section
 * itself. The optional detail says which part the user came for; only 'voice' is acted on here,
 * and is passed to the voice section as a flag.
 */
import { translate } from '../../../shared/texts/translate'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { switchUiLanguage } from '../../state'
import { useSettings } from '../use-settings'
import { VoiceInputSection } from '../voice/VoiceInputSection'
import { AppearanceSection } from './AppearanceSection'
import { BackgroundSection } from './BackgroundSection'
import { PersonalSection } from './PersonalSection'

/** How the program speaks, looks and behaves. */
export function GeneralSettingsPage({ detail }: { detail?: string }) {
  return (
    <>
      <LanguageSection />
      <AppearanceSection />
      <PersonalSection />
      <BackgroundSection />
      <VoiceInputSection sought={detail === 'voice'} />
    </>
  )
}

/**
 * The names of the two languages are not translated, so that people can find their own whatever
 * the interface currently speaks. The change goes through switchUiLanguage instead of setSetting,
 * because the interface has to reload for it.
 */
function LanguageSection() {
  const language = useSettings(settings => settings.language)
  return (
    <SettingsSection title={translate('语言')}>
      <SettingRow label={translate('界面语言')} hint={translate('切换后界面会重新载入一下，正在进行的任务不受影响')}>
        <SegmentedControl
          value={language}
          options={[
            { value: 'auto', label: translate('跟随系统') },
            { value: 'zh', label: '简体中文' },
            { value: 'en', label: 'English' },
          ]}
          onChange={value => void switchUiLanguage(value)}
        />
      </SettingRow>
    </SettingsSection>
  )
}
