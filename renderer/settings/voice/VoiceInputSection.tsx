/*
 * Lets the user choose the service, model and language for voice input, and try the choice. The
 * saved settings go through pickSpeechService, and its answer, not the raw setting, drives the
 * hint, the model list and the test. Changes are written with patchSettings and come back through
 * useSettings, so the section holds no copy of them. The state of the offline models is separate:
 * it is asked for once and then kept up to date by events from the main process.
 */
import { useEffect, useId, useRef, useState } from 'react'
import type { ProviderEntry } from '../../../shared/models/providers'
import type { SttState } from '../../../shared/speech/offline-models'
import {
  asrModelsOf,
  defaultAsrModel,
  defaultOfflineModel,
  offlineProviderId,
  pickSpeechService,
  type SpeechServiceChoice,
} from '../../../shared/speech/speech-service'
import { translate } from '../../../shared/texts/translate'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { Select } from '../../kit/forms/Select'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { TextInput } from '../../kit/forms/TextInput'
import { scrollBehavior } from '../../kit/motion/motion'
import { ipcClient, patchSettings, showFailure } from '../../state'
import { useSettings } from '../use-settings'
import { SpeechModelList } from './SpeechModelList'
import { VoiceTest } from './VoiceTest'
import './voice-settings.css'

/**
 * The option for no particular service. choose() saves it as a null providerId.
 */
const automatic = ''

/** Who turns speech into text. `sought`: the settings were opened for it. */
export function VoiceInputSection({ sought }: { sought: boolean }) {
  const voice = useSettings(settings => settings.voice)
  const providers = useSettings(settings => settings.providers)
  const speech = useSpeechState()
  const choice = pickSpeechService({ voice, providers })
  const enabled = providers.filter(provider => provider.enabled)
  // Searched among the enabled providers only, so a saved service that has since been disabled
  // gets no model row.
  const named = enabled.find(({ id }) => id === voice.providerId)
  // False while the state is still loading, and also when the model is there but the recogniser is
  // not.
  const installed = speech?.engine === true && speech.models.some(({ id }) => id === choice?.model)
  // Model ids belong to their service, so a change of service cannot keep the old one. Offline
  // takes the first model already present, or else the default, which the user can then download.
  const choose = (id: string) => {
    const model = id === offlineProviderId ? (speech?.models[0]?.id ?? defaultOfflineModel) : ''
    // Picking the saved service again would otherwise wipe the model typed for it.
    if (id !== voice.providerId) patchSettings('voice', { providerId: id === automatic ? null : id, model })
  }
  // The test starts by itself soon for a local choice, after a change and a pause for a named
  // service, and never for a service that was picked automatically. A local choice also has to be
  // installed before it can be tried.
  return (
    <div ref={useSought(sought)} className="voice-settings">
      <SettingsSection
        title={translate('语音输入')}
        desc={translate('点输入框右边的麦克风说话，说完自动变成文字填进输入框。')}
      >
        <SettingRow label={translate('识别服务')} hint={<InUse choice={choice} speech={speech} />}>
          <Select
            value={choice?.local ? offlineProviderId : (named?.id ?? automatic)}
            options={[
              {
                value: offlineProviderId,
                label: translate('本机离线识别'),
                desc: translate('不用联网、不花钱，说完马上出字'),
              },
              { value: automatic, label: translate('自动选择') },
              ...enabled.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            onChange={choose}
          />
        </SettingRow>
        {choice?.local && (
          <SettingRow
            stack
            label={translate('离线识别模型')}
            hint={translate('都在这台电脑上运行。不满意可以随时换一个，或者导入你自己下载的模型。')}
          >
            {speech && (
              <SpeechModelList
                speech={speech}
                selected={choice.model}
                onUse={model => patchSettings('voice', { model })}
              />
            )}
          </SettingRow>
        )}
        {named && <ServiceModelRow provider={named} model={voice.model} />}
        <VoiceTest
          choiceKey={choice ? `${choice.provider?.id ?? offlineProviderId}|${choice.model}` : ''}
          auto={choice?.local ? 'now' : named ? 'later' : 'never'}
          ready={choice !== null && (!choice.local || installed)}
        />
        <SettingRow label={translate('说的语言')} hint={translate('指定后识别更准；选「自动」由服务自己判断')}>
          <SegmentedControl
            value={voice.language}
            options={[
              { value: 'auto', label: translate('自动') },
              { value: 'zh', label: '中文' },
              { value: 'en', label: 'English' },
            ]}
            onChange={language => patchSettings('voice', { language })}
          />
        </SettingRow>
      </SettingsSection>
    </div>
  )
}

/** Scrolls to it once the window has come to rest. */
function useSought(sought: boolean) {
  // The returned ref must be put on the element to scroll to.
  const box = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!sought) return
    const timer = setTimeout(() => box.current?.scrollIntoView({ block: 'center', behavior: scrollBehavior() }), 450)
    // Leaving the page before the delay is over cancels the scroll.
    return () => clearTimeout(timer)
  }, [sought])
  return box
}

function InUse({ choice, speech }: { choice: SpeechServiceChoice | null; speech: SttState | null }) {
  if (!choice) {
    return (
      <span className="voice-warn">
        {translate('还没有可用的语音识别服务：选「本机离线识别」下载一个模型，或者添加 OpenAI、硅基流动、Groq')}
      </span>
    )
  }
  if (!choice.local) return translate('正在使用：{0} · {1}', choice.provider.name, choice.model)
  // Present models come before the catalogue, so their own name wins. Until the state is known, or
  // if the id is in neither list, the id itself is shown.
  const known = speech && [...speech.models, ...speech.catalog].find(({ id }) => id === choice.model)
  return translate('正在使用：本机离线识别 · {0}', known?.name ?? choice.model)
}

function ServiceModelRow({ provider, model }: { provider: ProviderEntry; model: string }) {
  const list = useId()
  // A provider without a default model adds an empty array, which flat() removes.
  const fitting = [...asrModelsOf(provider), defaultAsrModel(provider) ?? []].flat()
  // The speech models stay in front and repeats fall away: x, y, x followed by z, y gives x, y, z.
  // These are suggestions only, and any other id can be typed.
  const suggestions = new Set([...fitting, ...provider.models.map(({ id }) => id)])
  return (
    <SettingRow
      label={translate('模型@@one')}
      hint={translate(
        '转写模型（如 gpt-transcribe、SenseVoice）最合适；能听音频的对话模型（如 Gemini、Qwen-Omni）也可以',
      )}
    >
      <TextInput
        className="voice-model"
        list={list}
        spellCheck={false}
        placeholder={fitting[0] ?? translate('模型 ID')}
        value={model}
        onChange={typed => patchSettings('voice', { model: typed })}
      />
      <datalist id={list}>
        {[...suggestions].map(id => (
          <option key={id} value={id} />
        ))}
      </datalist>
    </SettingRow>
  )
}

/** The offline recogniser and its models. Null until the main process has answered. */
function useSpeechState(): SttState | null {
  const [state, setState] = useState<SttState | null>(null)
  // A change may be reported before the first answer arrives. That answer is older, so it is used
  // only if nothing has been set yet. The function returned by onSttChanged serves as the cleanup.
  useEffect(() => {
    ipcClient.sttState().then(first => setState(newer => newer ?? first), showFailure)
    return ipcClient.onSttChanged(setState)
  }, [])
  return state
}
