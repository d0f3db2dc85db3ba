/*
 * Renders the switches for what goes on in the background: staying alive after the window is
 * closed, notifications, and keeping the computer awake. Each switch patches one field of the
 * background settings and leaves the others out of the patch.
 */
import { translate } from '../../../shared/texts/translate'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { isMac, patchSettings, useStore } from '../../state'
import { useSettings } from '../use-settings'

/** What goes on while nobody looks at the program. */
export function BackgroundSection() {
  // The whole group may be missing, as may each field. Stored settings of { notify: false } thus
  // give tray true, notify false and awake false.
  const { tray = true, notify = true, awake = false } = useSettings(settings => settings.background) ?? {}
  // Missing info counts as having no tray. On a Mac the first row appears regardless, with its own
  // wording, but its switch writes the same tray field.
  const hasTray = useStore(({ info }) => info?.hasTray === true)
  return (
    <SettingsSection title={translate('后台运行')}>
      {(isMac() || hasTray) && (
        <SettingRow
          label={isMac() ? translate('关掉窗口后接着做') : translate('关掉窗口时留在托盘')}
          hint={
            isMac()
              ? translate('关掉窗口时还有任务在进行，Tavrin 留在程序坞里接着做')
              : translate(
                  '关掉窗口后 Tavrin 留在托盘里：任务接着做、定时任务照跑，点图标就打开；在托盘里闲着时，新版本自己换上。右键点托盘图标，选「退出 Tavrin」才退出。关掉这个开关：关窗口就退出（有任务在进行时先问你）',
                )
          }
        >
          <Switch checked={tray} onChange={value => patchSettings('background', { tray: value })} />
        </SettingRow>
      )}
      <SettingRow
        label={translate('完成时通知')}
        hint={translate('你不在看 Tavrin 时：长任务做完、后台的任务有了结果、需要你确认，都弹一条系统通知')}
      >
        <Switch checked={notify} onChange={value => patchSettings('background', { notify: value })} />
      </SettingRow>
      <SettingRow
        label={translate('有定时任务时不让电脑睡眠')}
        hint={translate(
          '电脑睡着时定时任务不会运行（醒来后补跑一次）。打开后，有定时任务在等时电脑不会自己睡眠；合上笔记本盖子仍然会睡',
        )}
      >
        <Switch checked={awake} onChange={value => patchSettings('background', { awake: value })} />
      </SettingRow>
    </SettingsSection>
  )
}
