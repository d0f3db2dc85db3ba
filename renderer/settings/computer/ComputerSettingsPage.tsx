/*
 * Lets the user switch computer control on or off, test it, and manage the apps that are allowed
 * permanently. The page reads the computer settings once and hands the app list to AlwaysAllowed,
 * which writes changed lists back through patchSettings. Support by the system is kept apart from
 * the user's choice: it decides what can be switched and whether the self-check appears. The rest
 * explains how to stop the model, and links to the chat settings, where the power levels are set.
 */
import type { AppGrant, AppTier } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { appTiers, computerTierLabel } from '../../content/app-tiers'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { IconButton } from '../../kit/IconButton'
import { AppsIcon, CloseIcon } from '../../kit/icons'
import { isWindows, openSettings, patchSettings, useStore } from '../../state'
import { useSettings } from '../use-settings'
import { ComputerSelfCheck } from './ComputerSelfCheck'
import './ComputerSettingsPage.css'

/** Whether, and in which apps, the model may use the mouse and keyboard. */
export function ComputerSettingsPage() {
  // The stored choice is not touched when the system lacks support. The switch then merely shows
  // off and is disabled, so an enabled value of true counts again once support is there.
  const { enabled, apps } = useSettings(settings => settings.computer)
  // The comparison with true makes missing info count as unsupported, so the switch stays disabled
  // until the info says otherwise.
  const supported = useStore(({ info }) => info?.canCapture === true) // it needs the same of the desktop
  return (
    <>
      <SettingsSection
        title={translate('操作电脑')}
        desc={translate(
          '模型看屏幕、动鼠标键盘，去操作没有别的接口的普通软件。只在「全力」档给模型（可以在「对话 → 各档的数值」里单独改），而且模型要能看图。每次用到新的应用都会先问你。',
        )}
      >
        <SettingRow
          label={translate('允许模型操作电脑')}
          hint={translate(supported ? '关掉后，任何档位都不会给模型这个能力' : '这台电脑的系统暂时还不支持')}
        >
          <Switch
            checked={enabled && supported}
            disabled={!supported}
            onChange={on => patchSettings('computer', { enabled: on })}
          />
        </SettingRow>
        {supported && <ComputerSelfCheck />}
      </SettingsSection>
      <AlwaysAllowed apps={apps} />
      <WaysToStop />
      <SettingsSection title={translate('档位')}>
        <SettingRow label={translate('哪些档位可以用')} hint={translate('默认只有「全力」档会给模型这个能力')}>
          <button type="button" className="link-button" onClick={() => openSettings('chat')}>
            {translate('对话 → 各档的数值')}
          </button>
        </SettingRow>
      </SettingsSection>
    </>
  )
}

/**
 * Shows one row for each remembered app, or a hint if there are none. Both handlers build a new
 * array and store it whole, because the list is a single field of the computer settings.
 */
function AlwaysAllowed({ apps }: { apps: AppGrant[] }) {
  // The entry is found by object identity, so the app passed in must come from this same apps
  // array; a copy would match nothing and leave the list as it was. The other entries keep their
  // place and their objects, and the changed one is a copy with the new tier.
  const setTier = (app: AppGrant, tier: AppTier) =>
    patchSettings('computer', { apps: apps.map(other => (other === app ? { ...app, tier } : other)) })
  // This uses identity too: with three apps, removing the second stores the first and third in
  // their old order. Removing the last one stores an empty list, which brings up the hint below.
  const remove = (app: AppGrant) => patchSettings('computer', { apps: apps.filter(other => other !== app) })
  return (
    <SettingsSection
      title={translate('一直允许的应用')}
      desc={translate(
        '在授权卡片上勾选「记住」的应用会出现在这里，以后的对话不再询问。可操作：能点、能打字；只能点：能点按钮，不能打字和按键；只能看：只出现在截图里。没在这里、也没在对话里允许的应用，截图里会被遮住。',
      )}
    >
      {apps.map(app => (
        <div key={app.key} className="allowed-app">
          <AppsIcon />
          <SettingRow label={app.name} hint={app.key}>
            <SegmentedControl<AppTier>
              value={app.tier}
              onChange={tier => setTier(app, tier)}
              options={appTiers.map(tier => ({ value: tier, label: computerTierLabel(tier) }))}
            />
            <IconButton size="sm" tip={translate('不再一直允许')} of={app.name} onClick={() => remove(app)}>
              <CloseIcon />
            </IconButton>
          </SettingRow>
        </div>
      ))}
      {apps.length === 0 && (
        <div className="s-row">
          <span className="s-hint">{translate('还没有。模型第一次要用某个应用时，会在对话里问你。')}</span>
        </div>
      )}
    </SettingsSection>
  )
}

/** Only Windows has the glow, and the names of all buttons. Nothing is promised that doesn't happen. */
const hints = {
  windows: {
    escape: '模型操作电脑时，按一下 Esc 立刻停止整个任务。屏幕顶上有个小条说明它在做什么，屏幕边缘有一圈淡淡的光',
    risks:
      '点到这类按钮（看按钮的名字）、在聊天软件里按回车、在资源管理器里按 Delete，都会先问你。付款每次都问。密码一律不替你输入。',
  },
  other: {
    escape: '模型操作电脑时，按一下 Esc 立刻停止整个任务。屏幕顶上有个小条说明它在做什么',
    risks:
      '点到这类按钮、在聊天软件里按回车、在文件管理器里按 Delete，会先问你；密码不替你输入。但这个系统上不是每个应用都说明它的按钮和密码框是什么：没说明的地方 Tavrin 认不出，点击之前不会问。请看着它做。',
  },
}

/**
 * Only the texts for Esc and for risky buttons differ by system; the row about moving the mouse is
 * the same everywhere. The rows without children are explanations and change nothing.
 */
function WaysToStop() {
  // Every system other than Windows gets the more cautious texts. They are stored untranslated and
  // translated where they are shown, so a changed sentence must still match what translate looks
  // up.
  const here = isWindows() ? hints.windows : hints.other
  return (
    <SettingsSection title={translate('随时叫停')}>
      <SettingRow label={translate('按 Esc')} hint={translate(here.escape)}>
        <kbd>Esc</kbd>
      </SettingRow>
      <SettingRow
        label={translate('动一下鼠标')}
        hint={translate('你一动鼠标或按键，模型就暂停，等你点「继续」；继续后它会先重新看一眼屏幕，不会照着旧画面乱点')}
      />
      <SettingRow label={translate('付款、删除、发送')} hint={translate(here.risks)} />
    </SettingsSection>
  )
}
