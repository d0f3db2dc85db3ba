/*
 * Draws the memory settings: the main switch, learning, the model for it, the tools and what may
 * be remembered. Values are read from the settings in the store and written back field by field,
 * with no copy held here. The rows depend on one another, so a switch that has no effect at the
 * moment is disabled.
 */
import { enabledModels } from '../../../shared/models/model-choice'
import { isChatModel } from '../../../shared/models/model-kinds'
import { translate } from '../../../shared/texts/translate'
import { ModelSelect } from '../../content/ModelSelect'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { enableMemory, patchSettings, useStore } from '../../state'
import { LastLearnStatus } from './LastLearnStatus'

/**
 * These texts are also the keys that `translate` gets. The names `auto`, `searchChats` and
 * `sensitive` must match the fields of the memory settings, since a switch row uses one key for
 * both.
 */
const texts = {
  about:
    'Tavrin 会记住你在对话里说过的、值得长期记住的事：你是谁、在做什么、希望它怎么回答。下次聊天时不用再说一遍。所有内容只保存在这台电脑上，你可以随时查看、修改或删除。',
  enabled: '回答时参考记住的内容。关闭后不读取也不更新记忆，已经记住的内容会保留。',
  auto: '对话停下来一会儿（或你切换到别的对话）后，在后台整理出值得记住的新信息。只看你自己说的话，不看附件、网页和文件内容。也可以随时直接说「记住……」或「忘掉……」。记忆变长后还会自动合并精简：去掉重复和过时的，把重要的放前面。',
  model:
    '「自动」使用对话所用服务里较快的模型（推理模型会换成同一服务的普通模型）。选的模型用不了时（没开、超时、出错），会自动换对话用的模型或默认模型再试。整理一次通常只要几百到两千 token，计入「用量」里的「整理记忆」。',
  tools:
    '「自动」：云端模型可以在对话中按需查看、更新记忆，搜索以前的对话；本地模型（Ollama 等）只把记忆附在提示里，不带工具——省上下文，也不容易卡住。',
  searchChats: '你提到「上次」「之前聊过」时，模型可以搜索你以前的对话。无痕对话不会被搜到。',
  sensitive:
    '默认不会主动记下健康、宗教、政治、性取向、财务这类信息（你明确要求时除外）。密码、API Key、证件号、银行卡号无论如何都不会记。',
}

export function MemoryOptions() {
  const settings = useStore(state => state.settings)
  // Nothing can be drawn before the settings are loaded. The hook stands above this return because
  // hooks must run in each render.
  if (!settings) return null
  const { memory } = settings
  // A plain function that returns a row, not a component. When the row does not apply, the switch
  // is disabled but still shows the stored value, which is left as it is.
  const switchRow = (key: 'auto' | 'searchChats' | 'sensitive', label: string, applies: boolean) => (
    <SettingRow label={label} hint={translate(texts[key])}>
      <Switch checked={memory[key]} disabled={!applies} onChange={on => patchSettings('memory', { [key]: on })} />
    </SettingRow>
  )
  // Searching chats needs memory to be on and the tools not to be 'off': with 'auto' the switch
  // works, with 'off' it is disabled. The model and the tools can be chosen even while memory is
  // off.
  return (
    <SettingsSection title={translate('记忆')} desc={translate(texts.about)}>
      <SettingRow label={translate('使用记忆')} hint={translate(texts.enabled)}>
        <Switch checked={memory.enabled} onChange={enableMemory} />
      </SettingRow>
      {switchRow('auto', translate('自动从对话中学习'), memory.enabled)}
      <SettingRow label={translate('整理记忆用的模型')} hint={translate(texts.model)}>
        <ModelSelect
          value={memory.model}
          usual={translate('自动')}
          choices={enabledModels(settings).filter(({ model }) => isChatModel(model))}
          onChange={model => patchSettings('memory', { model })}
        />
      </SettingRow>
      <LastLearnStatus />
      <SettingRow label={translate('让模型自己查看和修改记忆')} hint={translate(texts.tools)}>
        <SegmentedControl
          value={memory.tools}
          options={[
            { value: 'auto', label: translate('自动') },
            { value: 'on', label: translate('总是') },
            { value: 'off', label: translate('不要') },
          ]}
          onChange={tools => patchSettings('memory', { tools })}
        />
      </SettingRow>
      {switchRow('searchChats', translate('搜索以前的对话'), memory.enabled && memory.tools !== 'off')}
      {switchRow('sensitive', translate('记住敏感话题'), memory.enabled)}
    </SettingsSection>
  )
}
