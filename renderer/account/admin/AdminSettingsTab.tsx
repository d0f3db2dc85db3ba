/*
 * Edits the settings under which the relay is sold. Each row sends a patch with nothing but its
 * own field through one shared save, and the service's answer replaces the loaded settings, from
 * which all the rows are drawn again. Switches save as soon as they are turned, while the text
 * rows keep a draft until the button or Enter submits it.
 */
import { useState } from 'react'
import { millionthsOf, parseYuanText } from '../../../shared/account/account'
import type { ServiceSettings } from '../../../shared/account/admin'
import { translate } from '../../../shared/texts/translate'
import { useAction } from '../../content/use-action'
import { useLoaded } from '../../content/use-loaded'
import { Button } from '../../kit/Button'
import { SettingRow } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { TextInput } from '../../kit/forms/TextInput'
import { askConfirm, ipcClient, resyncAccountProvider, showFailure, showToast } from '../../state'
import { NotLoaded } from '../parts/Notes'
import { NumberInput } from '../parts/NumberInput'

interface RowProps {
  /** The settings as the service last told them. */
  settings: ServiceSettings
  /**
   * Rejects when the service refuses. It does not report that itself, so a row has to call it
   * inside run.
   */
  save(patch: Partial<ServiceSettings>): Promise<void>
}

/** How the relay is sold. Each setting is saved by itself. */
export function AdminSettingsTab() {
  // The settings come along with the billing figures; the rest of that answer is dropped.
  const loaded = useLoaded(async () => (await ipcClient.adminBilling()).settings)
  if (!loaded.value) return <NotLoaded {...loaded} />
  const row: RowProps = {
    settings: loaded.value,
    // The order matters: a rejected request leaves before the loaded settings are replaced and
    // before the toast, so the rows go on showing what the service last confirmed.
    async save(patch) {
      const saved = await ipcClient.adminSettings(patch)
      loaded.change(() => saved)
      showToast(translate('已保存'), 'success')
    },
  }
  return (
    <div className="s-card">
      <OpenRow {...row} />
      <GiftRow {...row} />
      <DirectRow {...row} />
      <ShopRow {...row} />
    </div>
  )
}

function OpenRow({ settings, save }: RowProps) {
  const { run } = useAction(showFailure)
  async function setOpen(open: boolean): Promise<void> {
    const question = {
      title: translate('向所有用户开放？'),
      message: translate('登录的用户会在模型菜单里看到「Tavrin」，充值后就能使用。'),
      okText: translate('开放'),
    }
    // Only opening asks first; closing is saved at once. A declined question leaves without a
    // save, and the switch stays where the settings have it.
    if (open && !(await askConfirm(question))) return
    await save({ open })
    // Comes after the save, so that the resync meets the new setting, and is skipped when the save
    // throws. It is not awaited, so the row does not stay busy for it.
    void resyncAccountProvider()
  }
  return (
    <SettingRow
      label={translate('向所有用户开放内置模型')}
      hint={translate(
        settings.open ? '所有登录的用户都能看到并使用 Tavrin 内置模型' : '现在只有管理员能用，适合先自己测试',
      )}
    >
      <Switch checked={settings.open} onChange={open => run(() => setOpen(open))} />
    </SettingRow>
  )
}

function GiftRow({ settings, save }: RowProps) {
  // The setting is held in millionths, the field in yuan: 2500000 becomes 2.5. This is only the
  // first value of the draft; later answers do not overwrite what is typed.
  const [text, setText] = useState(String(settings.signupGift / 1e6))
  const { busy, run } = useAction(showFailure)
  const yuan = parseYuanText(text)
  // Compared in millionths, so 2.50 typed over a stored 2500000 is no change. Zero is allowed and
  // means no gift, while NaN fails the first test.
  const changed = yuan >= 0 && millionthsOf(yuan) !== settings.signupGift
  // Enter gets here even while the button is disabled, hence the test of changed. The patch
  // carries yuan, unlike the settings that are read.
  const submit = () => changed && run(() => save({ signupGift: yuan }))
  return (
    <SettingRow label={translate('新用户注册赠送')} hint={translate('新注册的账号自动得到的余额，0 是不送')}>
      <NumberInput before="¥" value={text} onChange={setText} onEnter={submit} />
      <Button disabled={!changed} loading={busy} onClick={submit}>
        {translate('保存')}
      </Button>
    </SettingRow>
  )
}

function DirectRow({ settings, save }: RowProps) {
  const { run } = useAction(showFailure)
  return (
    <SettingRow
      label={translate('视频从上游直接下载')}
      hint={translate(
        settings.mediaDirect
          ? '做好的视频，用户直接从上游的地址下载（不需要 Key 的地址才这样），国内一般快很多；下不了再从 Tavrin 服务器下。懂行的用户能看到上游的域名'
          : '做好的视频都从 Tavrin 服务器下载，用户看不到上游的地址；服务器离用户远时会慢一些',
      )}
    >
      <Switch checked={settings.mediaDirect} onChange={mediaDirect => run(() => save({ mediaDirect }))} />
    </SettingRow>
  )
}

function ShopRow({ settings, save }: RowProps) {
  const [text, setText] = useState(settings.buyUrl)
  const { busy, run } = useAction(showFailure)
  const buyUrl = text.trim()
  // The draft is trimmed before it is compared, so blanks around the address do not count as a
  // change. An emptied field does, which lets the link be taken away.
  const changed = buyUrl !== settings.buyUrl
  const submit = () => changed && run(() => save({ buyUrl }))
  return (
    <SettingRow label={translate('购买充值卡的链接')} hint={translate('你的店铺地址：用户点「购买充值卡」会打开它')}>
      <TextInput
        className="address"
        placeholder="https://"
        spellCheck={false}
        value={text}
        onChange={setText}
        onEnter={submit}
      />
      <Button disabled={!changed} loading={busy} onClick={submit}>
        {translate('保存')}
      </Button>
    </SettingRow>
  )
}
