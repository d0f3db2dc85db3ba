/*
 * Renders the settings for pictures and videos made from a chat. What it shows is read from the
 * `media` and `providers` settings through useSettings, and each control writes its change
 * straight back with patchSettings, so there is no draft and no save button. The model rows offer
 * the enabled routes of their kind, while the rows for video defaults come from a table. Where
 * nothing can be chosen yet, the texts send the user to the provider settings.
 */
import type { GenParamKey } from '../../../shared/chat/generation'
import { enabledRoutes, pickMediaModel } from '../../../shared/media/media-route'
import { modelLabel } from '../../../shared/models/model-labels'
import { mediaPriceShort } from '../../../shared/models/prices'
import type { MediaModelSetting } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { joinFacts } from '../../content/texts/join-facts'
import { Button } from '../../kit/Button'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { Select, type SelectOption } from '../../kit/forms/Select'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { modelKeyOf, openSettings, patchSettings } from '../../state'
import { useSettings } from '../use-settings'

/** Which models make the pictures and videos that the user asks for in a chat, and how. */
export function MediaSettingsPane() {
  // `defaults` is taken whole because the segmented controls below write it back whole: they
  // spread it and exchange one key, so picking 720p keeps the stored ratio and duration.
  const { local, ask, background, defaults } = useSettings(settings => settings.media)
  return (
    <>
      <SettingsSection
        title={translate('在对话中生成图片和视频')}
        desc={translate(
          '你让对话模型画图或做视频时，它会把你的描述写成详细的提示词，交给下面选的模型去做，结果直接出现在对话里。',
        )}
      >
        <ModelRow kind="image" />
        <ModelRow kind="video" />
        <SettingRow
          label={translate('本地模型也可以调用')}
          hint={translate(
            '默认只有云端对话模型会调用图片和视频模型。本地模型（Ollama 等）调用工具没那么稳，可能调错或重复调用，而每次调用都按服务商的价格计费。',
          )}
        >
          <Switch checked={local} onChange={on => patchSettings('media', { local: on })} />
        </SettingRow>
      </SettingsSection>
      <SettingsSection title={translate('生成视频之前')} desc={translate('视频生成比较慢，也比较贵，最好一次就对。')}>
        <SettingRow
          label={translate('没说清楚的设置先问我')}
          hint={translate(
            '对话模型代为生成视频时，请求里没说清晰度、画面比例或时长，先列出选项问你，确认后再生成；关闭后直接用下面的默认值。直接选视频模型时，用输入框下方的设置。',
          )}
        >
          <Switch checked={ask} onChange={on => patchSettings('media', { ask: on })} />
        </SettingRow>
        {defaultRows.map(({ key, label, values }) => (
          <SettingRow key={key} label={translate(label)}>
            <SegmentedControl
              value={defaults[key]}
              options={values.map(value => ({ value, label: key === 'duration' ? translate('{0} 秒', value) : value }))}
              onChange={value => patchSettings('media', { defaults: { ...defaults, [key]: value } })}
            />
          </SettingRow>
        ))}
      </SettingsSection>
      <SettingsSection title={translate('生成视频的时候')}>
        <SettingRow
          label={translate('视频在后台生成')}
          hint={translate(
            '视频交给服务商后，这一轮回答就结束，你可以接着聊别的；做好了，卡片会自己更新。中途关掉 Tavrin 也没关系，下次打开会接着等。关闭后，回答会等视频做完再继续。',
          )}
        >
          <Switch checked={background} onChange={on => patchSettings('media', { background: on })} />
        </SettingRow>
      </SettingsSection>
      <SettingsSection
        title={translate('接入其他服务')}
        desc={translate(
          '各家的视频接口格式不一样。Tavrin 内置了火山方舟（Seedance）、阿里百炼（万相）、硅基流动、智谱、OpenRouter 和中转服务常用的格式；别的服务可以在「模型服务」里点模型旁边的「接口」，选「自定义模板」，照着对方文档填一下。',
        )}
      >
        <SettingRow label={translate('设置模型的调用方式')} hint={translate('每个图片、视频模型都可以单独选')}>
          <Button size="sm" onClick={() => openSettings('providers')}>
            {translate('去模型服务')}
          </Button>
        </SettingRow>
      </SettingsSection>
    </>
  )
}

/**
 * `key` is both the field of `media.defaults` and the React key. Values stay strings, durations
 * too: '5' is what gets stored, and the unit is added for display alone. The labels are source
 * texts, because this table is built once at import and the pane translates them when it renders.
 */
const defaultRows: { key: GenParamKey; label: string; values: string[] }[] = [
  { key: 'resolution', label: '默认清晰度', values: ['480p', '720p', '1080p'] },
  { key: 'ratio', label: '默认画面比例', values: ['16:9', '9:16', '1:1', '4:3', '3:4'] },
  { key: 'duration', label: '默认时长', values: ['5', '10', '15', '30'] },
]

/**
 * `none` stands in for the name of the automatic choice when no model of that kind can be picked,
 * so it has to tell the user what to add.
 */
const modelTexts = {
  image: {
    label: '图片模型',
    none: '还没有可用的图片模型：在「模型服务」里添加一个（比如 gpt-image、Seedream、Nano Banana）',
  },
  video: { label: '视频模型', none: '还没有可用的视频模型：在「模型服务」里添加一个（比如火山方舟的 Seedance）' },
}

/**
 * The setting for a kind is either 'auto', 'off' or the key of one model. The row compares that
 * string with the options on offer, then picks a hint that fits the case.
 */
function ModelRow({ kind }: { kind: 'image' | 'video' }) {
  const providers = useSettings(settings => settings.providers)
  const stored = useSettings(settings => settings.media[kind])
  // The two fixed choices come first, so the list is usable even without any enabled route. Model
  // values are made with modelKeyOf, because the result is stored as it is and later matched by
  // plain string comparison.
  const options: SelectOption<MediaModelSetting>[] = [
    { value: 'auto', label: translate('自动') },
    { value: 'off', label: translate('不使用') },
    ...enabledRoutes({ providers }, kind).map(route => ({
      value: modelKeyOf(route),
      label: modelLabel(route.model.id, route.provider.id),
      desc: joinFacts(route.provider.name, mediaPriceShort(route.model)),
    })),
  ]
  // False when the stored key belongs to a model that is no longer among the enabled routes, for
  // example after its provider was switched off.
  const isListed = options.some(option => option.value === stored)
  // Asks what 'auto' would take whatever is stored now. The answer serves twice: it names the
  // automatic model in the hint, and its absence means that there is nothing to choose from.
  const first = pickMediaModel({ providers }, kind, 'auto')
  const automatic = first
    ? translate('自动：{0} · {1}', first.provider.name, modelLabel(first.model.id, first.provider.id))
    : translate(modelTexts[kind].none)
  // A model that was chosen is never replaced behind the user's back, so the hint must not promise another one.
  const gone = first ? translate('之前选的模型已经停用或删除了，重新选一个才能生成') : automatic
  // Four cases: 'auto' names the model it would take; 'off' or a listed model yields false, so no
  // hint; a missing model with others available asks for a new choice; a missing model with none
  // left tells how to add one. A missing model is displayed as 'auto' because its key matches no
  // option, but showing it that way leaves the stored key untouched until the user picks
  // something.
  return (
    <SettingRow label={translate(modelTexts[kind].label)} hint={isListed ? stored === 'auto' && automatic : gone}>
      <Select
        value={isListed ? stored : 'auto'}
        options={options}
        onChange={value => patchSettings('media', { [kind]: value })}
      />
    </SettingRow>
  )
}
