/*
 * Lays out the web search settings: the engine with its key or address, Anthropic's own server
 * search, the built-in browser's data, and a trial search. The sections share the webSearch
 * settings in the store, except the browser one, which only sends a command. Controls read through
 * useSettings and write through patchSettings on each change, so there is no separate save step.
 */
import { keyIn, narrowText } from '../../../shared/basics/values'
import type { SearchEngine } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { ActionButton } from '../../content/ActionButton'
import { OutsideLink } from '../../content/OutsideLink'
import { Select } from '../../kit/forms/Select'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Slider } from '../../kit/forms/Slider'
import { Switch } from '../../kit/forms/Switch'
import { TextInput } from '../../kit/forms/TextInput'
import { ipcClient, patchSettings, showToast } from '../../state'
import { useSettings } from '../use-settings'
import { SearchTest } from './SearchTest'
import { keyFields, searchEngines } from './search-engines'

/** Where answers from the web come from. */
export function SearchSettingsPage() {
  // The trial reads the same stored settings as the sections above it, so it searches with
  // whatever has just been changed there.
  return (
    <>
      <EngineSection />
      <ServerSearchSection />
      <BrowserSection />
      <SearchTest />
    </>
  )
}

/**
 * Shows only the fields that the chosen engine needs. With tavily that is the key row, with
 * searxng the address row, and with bing neither.
 */
function EngineSection() {
  const webSearch = useSettings(settings => settings.webSearch)
  const { provider, searxngUrl, maxResults } = webSearch
  // Undefined for bing and searxng, which have no entry in keyFields, and that hides the key row.
  // Each of the other engines names a field of its own, so a key typed for one does not replace
  // another's when the user switches.
  const keyField = keyFields[provider]
  // Typed text passes through keyIn or narrowText before it is stored, and the inputs show the
  // stored value, not the raw typing.
  return (
    <SettingsSection
      title={translate('搜索引擎')}
      desc={translate(
        '在输入框点击「联网」后，模型会在需要时自动搜索并阅读网页。模型需要支持工具调用（Function Calling）。',
      )}
    >
      <SettingRow label={translate('搜索服务')}>
        <Select<SearchEngine>
          value={provider}
          options={searchEngines.map(({ value, label, desc }) => ({
            value,
            label: translate(label),
            desc: translate(desc),
          }))}
          onChange={value => patchSettings('webSearch', { provider: value })}
        />
      </SettingRow>
      {keyField && (
        <SettingRow label="API Key" hint={<OutsideLink url={keyField.page} text={translate('获取 Key')} />}>
          <TextInput
            type="password"
            autoComplete="off"
            value={webSearch[keyField.field]}
            placeholder={translate('粘贴 API Key')}
            onChange={text => patchSettings('webSearch', { [keyField.field]: keyIn(text) })}
          />
        </SettingRow>
      )}
      {provider === 'searxng' && (
        <SettingRow label={translate('SearXNG 地址')}>
          <TextInput
            className="address"
            value={searxngUrl}
            placeholder="http://localhost:8080"
            spellCheck={false}
            onChange={text => patchSettings('webSearch', { searxngUrl: narrowText(text) })}
          />
        </SettingRow>
      )}
      <SettingRow label={translate('每次搜索的结果数')}>
        <Slider
          label={translate('每次搜索的结果数')}
          value={maxResults}
          min={3}
          max={10}
          step={1}
          onChange={value => patchSettings('webSearch', { maxResults: value })}
        />
        <span className="slider-value">{maxResults}</span>
      </SettingRow>
    </SettingsSection>
  )
}

function ServerSearchSection() {
  // The comparison turns a setting that was never made into false, so the switch gets a real
  // boolean from the first render on.
  const on = useSettings(settings => settings.webSearch.anthropicServer === true)
  return (
    <SettingsSection
      title={translate('Anthropic 官方接口')}
      desc={translate(
        '用 Anthropic 官方接口（Messages API）的模型，可以改用 Anthropic 服务器端的搜索和读网页：由官方搜索、读原文、给出引用。搜索按次计费（每千次 10 美元），读网页只算 token；中转站不支持时自动改回上面的搜索服务。',
      )}
    >
      <SettingRow label={translate('改用官方搜索和读网页')}>
        <Switch checked={on} onChange={value => patchSettings('webSearch', { anthropicServer: value })} />
      </SettingRow>
    </SettingsSection>
  )
}

function BrowserSection() {
  // Handed to ActionButton together with the action, as the texts of the confirmation; clearing
  // also closes open pages and signs the user out.
  const question = {
    title: translate('清除内置浏览器的数据？'),
    message: translate('登录信息、Cookie 和缓存都会删除，正在打开的网页会关掉。'),
    okText: translate('清除'),
    danger: true,
  }
  // The toast waits until the browser data is cleared. If that fails, the toast is skipped and the
  // rejected promise goes back to ActionButton.
  const clear = () => ipcClient.browserClear().then(() => showToast(translate('已清除'), 'success'))
  return (
    <SettingsSection
      title={translate('内置浏览器')}
      desc={translate(
        '模型操作网页（搜索网站、点击、填表）时用的浏览器，在对话右侧显示，你随时可以接手。它的登录信息单独保存，和你自己的浏览器分开；提交、发送、付款前都会先问你，密码只由你自己输入。',
      )}
    >
      <SettingRow label={translate('登录信息和缓存')} hint={translate('清除后，内置浏览器里登录过的网站都要重新登录')}>
        <ActionButton question={question} action={clear}>
          {translate('清除')}
        </ActionButton>
      </SettingRow>
    </SettingsSection>
  )
}
