/*
 * Renders the chat settings: the system prompt, the generation parameters, the power section and
 * the handling of older messages. The sections defined here read their values through useSettings
 * and write each change straight back with setSetting or patchSettings, so there is no draft and
 * no save button. For temperature and maxTokens, null means that the model's own default applies,
 * and the controls convert between null and something they can display.
 */
import { translate } from '../../../shared/texts/translate'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Slider } from '../../kit/forms/Slider'
import { Switch } from '../../kit/forms/Switch'
import { TextInput } from '../../kit/forms/TextInput'
import { patchSettings } from '../../state'
import { PowerSettingsSection } from '../power/PowerSettingsSection'
import { setSetting } from '../set-setting'
import { useSettings } from '../use-settings'
import './ChatSettingsPage.css'

/** What goes along with every message, and how much a task may spend. */
export function ChatSettingsPage() {
  return (
    <>
      <SystemPromptSection />
      <GenerationSection />
      <PowerSettingsSection />
      <OlderMessagesSection />
    </>
  )
}

/**
 * The text area is controlled by the stored prompt, so each edit goes to the settings at once. The
 * text is stored exactly as typed, with no trimming, and an emptied field stores an empty string
 * rather than null.
 */
function SystemPromptSection() {
  const systemPrompt = useSettings(settings => settings.systemPrompt)
  return (
    <section className="s-section">
      <h4>{translate('系统提示词')}</h4>
      <p className="s-desc">{translate('对所有对话生效，用来设定回答风格、身份或偏好。')}</p>
      <textarea
        className="input system-prompt"
        aria-label={translate('系统提示词')}
        rows={5}
        value={systemPrompt}
        placeholder={translate(
          '例如：你是一位严谨的电子工程与人工智能领域研究助手，回答时先给结论，再给推导，使用中文。',
        )}
        onChange={event => setSetting('systemPrompt', event.target.value)}
      />
    </section>
  )
}

/**
 * Temperature is compared with null and not tested for truthiness, because 0 is a valid value at
 * the low end of the slider. Switching it off stores null and hides the slider; switching it on
 * again starts from 0.7, so 1.2 is not remembered. The token field drops everything but digits
 * before converting: "4,096" becomes 4096, while an empty text or "0" gives 0, which the || turns
 * into null.
 */
function GenerationSection() {
  const { temperature, maxTokens, autoTitle } = useSettings(settings => settings)
  return (
    <SettingsSection title={translate('生成参数')}>
      <SettingRow label={translate('温度')} hint={translate('越高越有创造性，越低越稳定。关闭则使用模型默认值')}>
        {temperature !== null && (
          <>
            <Slider
              label={translate('温度')}
              value={temperature}
              min={0}
              max={2}
              step={0.1}
              onChange={value => setSetting('temperature', value)}
            />
            <span className="slider-value">{temperature.toFixed(1)}</span>
          </>
        )}
        <Switch checked={temperature !== null} onChange={on => setSetting('temperature', on ? 0.7 : null)} />
      </SettingRow>
      <SettingRow label={translate('最大输出长度')} hint={translate('单次回答的最大 token 数，留空使用模型默认值')}>
        <TextInput
          className="number"
          inputMode="numeric"
          maxLength={10}
          value={String(maxTokens ?? '')}
          placeholder={translate('默认')}
          onChange={text => setSetting('maxTokens', Number(text.replace(/\D/g, '')) || null)}
        />
      </SettingRow>
      <SettingRow label={translate('自动生成标题')} hint={translate('第一轮对话结束后，让模型为对话起一个标题')}>
        <Switch checked={autoTitle} onChange={on => setSetting('autoTitle', on)} />
      </SettingRow>
    </SettingsSection>
  )
}

/**
 * Keyed by context.mode, so a new mode needs an entry here as well as an option in the control
 * below. The texts stay untranslated in this constant and pass through translate on render, in the
 * language that applies then.
 */
const handlingHints = {
  compact:
    '对话变长后，把较早的部分整理成一份摘要，代替原文发给模型：记得住前面聊过的事，又不会越聊越贵。摘要可以在对话里查看',
  window: '只附带最近的若干条消息，更早的直接不发（模型会忘记它们）',
}

/**
 * The mode sits inside the nested context object, so it is written with patchSettings, while
 * contextCount is a setting of its own and goes through setSetting. The slider is shown in window
 * mode only. Changing the mode does not write the count, so a count of 40 is there again after a
 * switch to summaries and back. With a minimum of 2 and a step of 2, the slider offers even counts
 * up to 100.
 */
function OlderMessagesSection() {
  const { context, contextCount } = useSettings(settings => settings)
  return (
    <SettingsSection title={translate('较早的消息')} desc={translate('对话变长以后，较早的部分怎么处理。')}>
      <SettingRow label={translate('处理方式')} hint={translate(handlingHints[context.mode])}>
        <SegmentedControl
          value={context.mode}
          options={[
            { value: 'compact', label: translate('整理成摘要') },
            { value: 'window', label: translate('只保留最近几条') },
          ]}
          onChange={mode => patchSettings('context', { mode })}
        />
      </SettingRow>
      {context.mode === 'window' && (
        <SettingRow label={translate('保留最近')} hint={translate('每次请求附带的历史消息条数')}>
          <Slider
            label={translate('保留最近')}
            value={contextCount}
            min={2}
            max={100}
            step={2}
            onChange={value => setSetting('contextCount', value)}
          />
          <span className="slider-value">{translate('{0} 条', contextCount)}</span>
        </SettingRow>
      )}
    </SettingsSection>
  )
}
