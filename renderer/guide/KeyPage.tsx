/*
 * Asks for what the chosen service needs: a sign-in, a local address, a key, or an address with
 * key and format. `KeyPage` picks the form from `guide.answers.service`, and the forms write
 * straight into the shared answers through `change`, so nothing typed is lost when the page is
 * left. Nothing is tested or sent from here; going on is up to the frame around the page.
 */
import { useState } from 'react'
import { accountPresetId } from '../../shared/account/account'
import { findPreset } from '../../shared/models/provider-presets'
import { translate } from '../../shared/texts/translate'
import { Button } from '../kit/Button'
import { SegmentedControl } from '../kit/forms/SegmentedControl'
import { TextInput } from '../kit/forms/TextInput'
import { IconButton } from '../kit/IconButton'
import { HideIcon, LockIcon, OpenOutsideIcon, ShowIcon } from '../kit/icons'
import { ipcClient } from '../state'
import { AccountPage } from './AccountPage'
import { GuideField } from './GuideField'
import type { Guide } from './use-guide'
import './KeyPage.css'

/** What the chosen service needs to know of the user. */
export function KeyPage({ guide }: { guide: Guide }) {
  const { service } = guide.answers
  // The account and the local service return early because neither takes a key. That also keeps
  // the offer below, meant for users without a key, away from them.
  if (service === accountPresetId) return <AccountPage account={guide.account} />
  if (service === 'ollama') return <LocalService guide={guide} />
  // The offer appears once the account view is known and says it is available. It stays on the key
  // page and switches the service, which makes this component show the sign-in instead.
  return (
    <>
      {service === 'custom' ? <OtherService guide={guide} /> : <KnownService guide={guide} />}
      {guide.account.view?.available && (
        <Button variant="ghost" size="sm" className="guide-no-key" onClick={() => guide.goTo('key', accountPresetId)}>
          {translate('没有 Key？用 Tavrin 账号，登录充值就能用')}
        </Button>
      )}
    </>
  )
}

function KnownService({ guide }: { guide: Guide }) {
  // A service that isn't among the presets gets an empty name and no `site`, and the button
  // leading to its console is then left out.
  const { name, site } = findPreset(guide.answers.service ?? '') ?? { name: '' }
  const called = translate(name)
  return (
    <>
      <h1>{translate('填入 {0} 的 API Key', called)}</h1>
      <p className="guide-lead">{translate('粘贴从 {0} 控制台复制的 Key。', called)}</p>
      <KeyField guide={guide} />
      <p className="guide-note">
        {site && (
          <Button variant="ghost" size="sm" onClick={() => void ipcClient.openExternal(site)}>
            {translate('去 {0} 获取 Key', called)}
            <OpenOutsideIcon />
          </Button>
        )}
        <span>
          <LockIcon />
          {translate('只保存在这台电脑上')}
        </span>
      </p>
    </>
  )
}

/**
 * This address is kept in `answers.ollama`, apart from the `address` of a custom service, so
 * trying one doesn't overwrite the other.
 */
function LocalService({ guide: { answers, change } }: { guide: Guide }) {
  return (
    <>
      <h1>{translate('连接本机的 Ollama')}</h1>
      <p className="guide-lead">{translate('Ollama 在你的电脑上运行模型，不需要 Key。')}</p>
      <GuideField label="地址">
        <TextInput value={answers.ollama} spellCheck={false} onChange={ollama => change({ ollama })} />
      </GuideField>
    </>
  )
}

/**
 * `as const` keeps the values literal, so the control's choice has the exact type that
 * `answers.format` takes. Labels and hints are kept untranslated here and translated on rendering,
 * because this list is built once, when the module loads.
 */
const formats = [
  { value: 'auto', label: '自动判断', hint: '检测时两种格式都会试，用能连上的那种。' },
  { value: 'openai', label: 'OpenAI 兼容', hint: '地址一般以 /v1 结尾。' },
  { value: 'anthropic', label: 'Anthropic', hint: 'Anthropic 原生接口，支持提示词缓存。' },
] as const

/**
 * The hint follows the chosen format: picking `openai` swaps the text under the control for the
 * one about the address ending.
 */
function OtherService({ guide }: { guide: Guide }) {
  const { answers, change } = guide
  const hint = formats.find(({ value }) => value === answers.format)?.hint ?? ''
  return (
    <>
      <h1>{translate('填入接口地址和 Key')}</h1>
      <p className="guide-lead">{translate('中转站或服务商会给你一个接口地址和一个 Key。')}</p>
      <GuideField label="接口地址">
        <TextInput
          value={answers.address}
          placeholder="https://…/v1"
          spellCheck={false}
          onChange={address => change({ address })}
        />
      </GuideField>
      <KeyField guide={guide} />
      <GuideField label="接口格式" hint={translate(hint)}>
        <SegmentedControl
          value={answers.format}
          options={formats.map(({ value, label }) => ({ value, label: translate(label) }))}
          onChange={format => change({ format })}
        />
      </GuideField>
    </>
  )
}

/**
 * Shared by the known and the custom services, which both write to the same `answers.key`. The key
 * is hidden at first, and the guide looks for a password field when it picks where a filled-in
 * page begins.
 */
function KeyField({ guide: { answers, change } }: { guide: Guide }) {
  // Local state, so a key that was made visible is hidden again when the page is opened anew.
  const [clear, setClear] = useState(false)
  return (
    <GuideField label="API Key">
      <div className="guide-key">
        <TextInput
          type={clear ? 'text' : 'password'}
          value={answers.key}
          placeholder={translate('粘贴你的 Key')}
          autoComplete="off"
          spellCheck={false}
          onChange={key => change({ key })}
        />
        <IconButton size="sm" tip={translate(clear ? '隐藏 Key' : '显示 Key')} onClick={() => setClear(!clear)}>
          {clear ? <HideIcon /> : <ShowIcon />}
        </IconButton>
      </div>
    </GuideField>
  )
}
