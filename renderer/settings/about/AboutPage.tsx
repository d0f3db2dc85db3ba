/*
 * Puts together the program's name and version, the update controls, the keyboard shortcuts and
 * the runtime it runs on. Versions come from the store's info, and the list of keys is built on
 * each render because it depends on the send key chosen in the settings.
 */
import { translate } from '../../../shared/texts/translate'
import { SettingsSection } from '../../kit/forms/SettingRow'
import { SparkLogo } from '../../kit/logo/SparkLogo'
import { modKeyLabel, useStore } from '../../state'
import { UpdateSection } from './UpdateSection'
import './AboutPage.css'

/** What this program is, and the keys that work everywhere in it. */
export function AboutPage() {
  // May still be missing, in which case the versions stay blank. Of the engine only the name and
  // major version are shown: "Name/120.0.1" becomes "Name 120".
  const info = useStore(state => state.info)
  const sendKey = useStore(({ settings }) => settings?.sendKey)
  return (
    <div className="about">
      <header>
        <SparkLogo size={56} intro hover />
        <div>
          <h4>Tavrin</h4>
          <small>{translate('版本 {0}', info?.version ?? '')}</small>
        </div>
      </header>
      <p>
        {translate('一个安静、优雅的 AI 对话客户端。支持任何兼容 OpenAI 接口的模型，对话和设置只保存在你的电脑上。')}
      </p>
      <UpdateSection />
      <SettingsSection title={translate('快捷键')}>
        {aboutShortcuts(sendKey === 'ctrlEnter').map(([keys, label]) => (
          <div key={label} className="s-row about-key">
            <span className="s-row-text">{translate(label)}</span>
            <kbd>{keys}</kbd>
          </div>
        ))}
      </SettingsSection>
      <small>
        Node {info?.runtimeVersion} · {info?.engineVersion.replace('/', ' ').split('.')[0]}
      </small>
      <small>{translate('设计与开发')} Tavrin Team · Tavrin 团队</small>
    </div>
  )
}

/**
 * The labels are returned untranslated and double as React keys, so each must be unique.
 */
function aboutShortcuts(sendsWithModifier: boolean): [keys: string, label: string][] {
  const mod = modKeyLabel()
  // Sending and starting a new line change together: with "ctrlEnter" plain Enter breaks the line,
  // otherwise Shift Enter does.
  return [
    [`${mod} N`, '新对话'],
    [`${mod} K`, '搜索对话'],
    [`${mod} B`, '显示 / 隐藏侧栏'],
    [`${mod} ,`, '打开设置'],
    [sendsWithModifier ? `${mod} Enter` : 'Enter', '发送消息'],
    [sendsWithModifier ? 'Enter' : 'Shift Enter', '换行'],
    ['Esc', '关闭面板或弹窗'],
    [`${mod} + / −`, '缩放界面'],
  ]
}
