/*
 * Fills the chat before its first message with a greeting, a note while the draft is incognito,
 * and a setup card for as long as no model can be used. The card takes one of two ways: to the
 * settings of an enabled provider that lacks its key, or to chips that add a provider from a
 * preset and open its settings. Nothing here closes the card; it goes when the changed settings
 * satisfy `hasUsableModel`.
 */
import { hasUsableModel } from '../../shared/models/model-choice'
import { findPreset, needsApiKey, newProviderFromPreset } from '../../shared/models/provider-presets'
import { translate } from '../../shared/texts/translate'
import { useClock } from '../content/texts/clock'
import { greeting } from '../content/texts/time-labels'
import { Button } from '../kit/Button'
import { IncognitoIcon } from '../kit/icons'
import { SparkLogo } from '../kit/logo/SparkLogo'
import { Collapse } from '../kit/motion/Collapse'
import { Letters } from '../kit/motion/Letters'
import { openSettings, updateSettings, useStore } from '../state'
import './Welcome.css'

/** What a new chat begins with: a greeting, and what is still missing. */
export function Welcome() {
  // The draft's flag counts only while memory is not switched off, since otherwise there is
  // nothing to keep out of the chat.
  const incognito = useStore(({ draftNoMemory, settings }) => draftNoMemory && settings?.memory.enabled !== false)
  return (
    <div className="welcome">
      <Greeting />
      <Collapse open={incognito}>
        <p className="welcome-note">
          <IncognitoIcon />
          {translate('无痕对话：Tavrin 不会参考记忆，也不会从这次对话里记住任何东西')}
        </p>
      </Collapse>
      <SetupCard />
    </div>
  )
}

function Greeting() {
  const hello = greeting(new Date(useClock(true, 60_000))) // a window that stays open sees many mornings
  // A name of nothing but spaces is trimmed to an empty string, and the greeting then goes without
  // a name.
  const name = useStore(({ settings }) => settings?.userName?.trim())
  const text = name ? hello + translate('，{0}', name) : hello
  return (
    <h1 aria-label={text}>
      <SparkLogo size={42} intro hover />
      <Letters text={text} />
    </h1>
  )
}

/** Leads to the one thing without which no chat can begin. */
function SetupCard() {
  const settings = useStore(state => state.settings)
  // Until the settings are there, nothing is known about the models, so the card stays away and
  // does not flash up at the start.
  if (!settings || hasUsableModel(settings)) return null
  // The first match in the list wins. Disabled providers are passed over, so if only those lack a
  // key, the chips are shown.
  const provider = settings.providers.find(entry => entry.enabled && needsApiKey(entry))
  return (
    <div className="setup-card">
      {provider ? (
        <>
          <b>{translate('还差一步：填写 API Key')}</b>
          <p>{translate('「{0}」还没有填写 API Key，填好后就可以开始对话。', provider.name)}</p>
          <Button variant="primary" size="sm" onClick={() => openSettings(`providers:${provider.id}`)}>
            {translate('去填写 API Key')}
          </Button>
        </>
      ) : (
        <>
          <b>{translate('先连接一个模型服务')}</b>
          <p>{translate('支持任何兼容 OpenAI 接口的服务，填入 API 地址和 Key 即可开始。')}</p>
          <ServiceChips />
        </>
      )}
    </div>
  )
}

/**
 * Ids of presets, in the order of the chips. One that `findPreset` does not know is left out
 * below.
 */
const firstServices = ['deepseek', 'qwen', 'moonshot', 'zhipu', 'ollama']

function ServiceChips() {
  return (
    <div className="setup-chips">
      {firstServices.map(id => {
        const preset = findPreset(id)
        if (!preset) return null
        return (
          <Button key={id} size="sm" onClick={() => addService(newProviderFromPreset(preset))}>
            <i className="setup-dot" style={{ '--c': preset.color }} />
            {translate(preset.name)}
          </Button>
        )
      })}
      <Button size="sm" variant="ghost" onClick={() => openSettings('providers')}>
        {translate('更多…')}
      </Button>
    </div>
  )
}

/**
 * The provider is appended first, so that the settings page opened by its id has an entry to show.
 * Building on the settings passed in keeps the providers that are already there.
 */
function addService(provider: ReturnType<typeof newProviderFromPreset>): void {
  updateSettings(settings => ({ ...settings, providers: [...settings.providers, provider] }))
  openSettings(`providers:${provider.id}`)
}
