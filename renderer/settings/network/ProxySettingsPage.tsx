import { useState } from 'react'
import { narrowText } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { TextInput } from '../../kit/forms/TextInput'
import { patchSettings, showToast } from '../../state'
import { useSettings } from '../use-settings'

const examples = ['http://127.0.0.1:7890', 'socks5://127.0.0.1:1080']

/** The way out of this computer. */
export function ProxySettingsPage() {
  const { mode, url } = useSettings(settings => settings.proxy)
  const [text, setText] = useState(url) // it counts once it is applied: half an address leads nowhere
  const address = withPlainLogins(narrowText(text))
  const apply = () => {
    if (!isReadable(address)) return showToast(translate('看不懂这个地址：照例子那样写'), 'error')
    patchSettings('proxy', { url: address })
    showToast(translate('代理已应用'), 'success')
  }
  return (
    <SettingsSection
      title={translate('代理')}
      desc={translate(
        '模型请求、联网搜索都会使用这里的代理设置。国内访问 OpenAI 等海外服务时，可以填写本地代理软件的地址。',
      )}
    >
      <SettingRow label={translate('代理模式')}>
        <SegmentedControl
          value={mode}
          options={[
            { value: 'system', label: translate('系统代理') },
            { value: 'direct', label: translate('不使用') },
            { value: 'custom', label: translate('自定义') },
          ]}
          onChange={value => patchSettings('proxy', { mode: value })}
        />
      </SettingRow>
      {mode === 'custom' && (
        <SettingRow
          label={translate('代理地址')}
          hint={`${translate('例如')} ${examples.join(` ${translate('或')} `)}`}
        >
          <TextInput className="address" value={text} placeholder={examples[0]} spellCheck={false} onChange={setText} />
          <Button variant="primary" disabled={address === url} onClick={apply}>
            {translate('应用')}
          </Button>
        </SettingRow>
      )}
    </SettingsSection>
  )
}

/** Passwords are typed as they are: some signs in them would end the address. */
function withPlainLogins(address: string): string {
  return address.replace(
    /((?:^|[;\s])(?:\w+=)?(?:\w+:\/\/)?)([^;\s]*)(?=@)/g,
    (_, start: string, login: string) => start + login.replace(/[#?/\\]/g, encodeURIComponent),
  )
}

/**
 * Whether an address says something: with any other the route would silently stay as it was, or lead nowhere. Empty is
 * the system's; "http=…;https=…" names several.
 */
function isReadable(address: string): boolean {
  return address.split(/[;\s]+/).every(part => part === '' || namesProxy(part))
}

const oneProxy = /^(?:(?:https?|socks)=)?(?:(https?|socks(?:5h?)?):\/\/)?((?:[^\s/]*@)?[^\s/@=]+)\/?$/i

/** A word alone is more likely a slip than a computer's name. */
function namesProxy(text: string): boolean {
  const [, scheme, place = ''] = oneProxy.exec(text) ?? []
  return URL.canParse(`http://${place}`) && (scheme !== undefined || /:\d+$/.test(place))
}
