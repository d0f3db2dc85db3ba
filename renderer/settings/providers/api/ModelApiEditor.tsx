/*
 * Lets the user choose the interface that a model is called through and, for a custom one, write
 * the template of the call. The typed template is a draft in local state that
 * validateVideoTemplate checks at each render; its result feeds the problem text and the spec, and
 * the spec gives the names of the settings to confirm and the hint on lengths. An edit goes out
 * through onChange only when the draft is valid, so the model keeps the last one that was. The
 * interface and the lengths go out as patches through the same callback.
 */
import { useState } from 'react'
import { sampleVideoTemplate } from '../../../../shared/media/builtin-templates'
import { videoApiOf } from '../../../../shared/media/video-interfaces'
import { videoSpecFor } from '../../../../shared/media/video-spec'
import { isPictureModel, isVideoModel, isVideoModelEntry } from '../../../../shared/models/model-kinds'
import type { GenerationApi, ModelChoice, ModelEntry } from '../../../../shared/models/providers'
import { translate } from '../../../../shared/texts/translate'
import { mediaParamNames } from '../../../content/media/param-labels'
import { Button } from '../../../kit/Button'
import { Field } from '../../../kit/forms/Field'
import { Select } from '../../../kit/forms/Select'
import { TextArea } from '../../../kit/forms/TextArea'
import { useSettings } from '../../use-settings'
import { DurationsField } from './DurationsField'
import { templateText, validateVideoTemplate } from './validate-template'
import './ModelApiEditor.css'

/** Texts to translate. */
const videoApiLabels: Record<GenerationApi, string> = {
  auto: '自动识别',
  ark: '火山方舟（Seedance）',
  dashscope: '阿里百炼（万相）',
  openrouter: 'OpenRouter',
  siliconflow: '硅基流动',
  zhipu: '智谱',
  openai: 'OpenAI 视频接口（/videos）',
  relay: '中转统一格式（/video/generations）',
  chat: '对话接口（/chat/completions）',
  custom: '自定义模板',
}

/**
 * The menu takes its order from the labels above. The cast is needed because Object.keys answers
 * plain strings; the Record type ensures that no interface is left out.
 */
const videoApis = Object.keys(videoApiLabels) as GenerationApi[]
/**
 * The menu joins the current value to the list through a Set, so an interface outside this list
 * still shows as chosen, and one within it isn't listed twice.
 */
const pictureApis: GenerationApi[] = ['auto', 'chat', 'custom']

interface ModelApiEditorProps {
  providerId: string
  model: ModelEntry
  onChange(patch: Partial<ModelEntry>): void
}

/** How a model is asked for pictures or videos. */
export function ModelApiEditor({ providerId, model, onChange }: ModelApiEditorProps) {
  const provider = useSettings(({ providers }) => providers.find(({ id }) => id === providerId))
  // The function keeps templateText from running at each render. A model without a template begins
  // with the sample as a draft, which isn't stored by being shown.
  const [text, setText] = useState(() => templateText(model.template ?? sampleVideoTemplate))
  // Stands below the hooks, because React needs them to run in the same order at each render, even
  // when no service has this id.
  if (!provider) return null
  const { api = 'auto' } = model
  // Whatever isn't known as a picture model is offered the video interfaces, so a name that tells
  // nothing, such as ep-1, can still be set up for videos.
  const isVideo = !isPictureModel(model.id)
  // The template is null while there is a problem. Choosing custom sends this template in the same
  // patch, or the sample in place of null, so the choice doesn't arrive without one.
  const { problem, template } = validateVideoTemplate(text)
  // Worked out from the draft and not from the stored template, so the settings named on the
  // screen follow the typing.
  const spec = videoSpecFor(
    { provider, model: { ...model, template: template ?? undefined } },
    isVideo ? 'video' : 'image',
  )
  // A name that tells nothing counts once an interface is chosen: ep-1 gives false with auto and
  // true with custom, and with that the field for lengths appears.
  const makesVideos = isVideo && (isVideoModelEntry(model) || api !== 'auto')
  const asked = mediaParamNames(...(spec?.params.map(({ key }) => key) ?? []))
  // A line that doesn't apply is false or empty and is dropped when the hint is drawn. Each line
  // that is kept serves as its own React key.
  const hint = [
    api === 'auto' && automaticText({ provider, model }),
    asked && makesVideos && translate(' 生成前会确认：{0}', asked),
  ]
  const edit = (typed: string) => {
    setText(typed)
    // Checked anew, since the template above belongs to the text of the last render, not to what
    // was just typed.
    const next = validateVideoTemplate(typed).template
    // Compared as JSON because each check parses a new object. A change of mere spacing between
    // the fields thus doesn't patch the model.
    if (next && JSON.stringify(next) !== JSON.stringify(model.template)) onChange({ template: next })
  }
  return (
    <div className="api-editor">
      <Field
        label={translate('调用方式')}
        hint={api !== 'custom' && hint.flatMap(line => (line ? <span key={line}>{line}</span> : []))}
      >
        <Select
          value={api}
          options={[...new Set([...(isVideo ? videoApis : pictureApis), api])].map(value => ({
            value,
            label: translate(videoApiLabels[value]),
          }))}
          onChange={value =>
            onChange({ api: value, ...(value === 'custom' && { template: template ?? sampleVideoTemplate }) })
          }
        />
      </Field>
      {makesVideos && api !== 'chat' && <DurationsField model={model} spec={spec} onChange={onChange} />}
      {api === 'custom' && <TemplateField text={text} problem={problem} asked={asked} onChange={edit} />}
    </div>
  )
}

interface TemplateFieldProps {
  text: string
  problem: string | null
  /** The settings that the template has a place for. */
  asked: string
  onChange(text: string): void
}

/**
 * Keeps no state: the text and its problem come from the editor above. The button for the sample
 * calls the same onChange as typing does, so the sample replaces the draft and is checked and
 * stored the same way.
 */
function TemplateField({ text, problem, asked, onChange }: TemplateFieldProps) {
  return (
    <Field label={translate('自定义模板')}>
      <p className="api-help">
        {translate(
          '照着服务商的接口文档填：提交任务的地址（url）和请求体（body），返回内容里任务 ID 的位置（id），查询地址（pollUrl），状态的位置和取值（status / done / failed），结果地址的位置（result）。',
        )}
      </p>
      <p className="api-help">
        {translate(
          '可以用的占位符：{{model}} {{prompt}} {{image}}（第一张图） {{images:json}}（几张图的列表） {{image1}}…{{image4}} {{resolution}} {{ratio}} {{duration:number}} {{size}} {{width}} {{height}} {{apiKey}} {{base}} {{origin}} {{id}}；位置写成 output.task_id 或 data[0].url，用 | 可以写几个备选。',
        )}
      </p>
      <TextArea mono rows={14} value={text} aria-invalid={problem !== null} onChange={onChange} />
      <div className="api-check">
        <span role="status" className={problem ? 'api-problem' : undefined}>
          {problem ?? (asked ? translate('模板可以用 · 生成前会确认：{0}', asked) : translate('模板可以用'))}
        </span>
        <Button size="sm" variant="ghost" onClick={() => onChange(templateText(sampleVideoTemplate))}>
          {translate('换成示例')}
        </Button>
      </div>
    </Field>
  )
}

/**
 * Explains what auto means for this model. The order counts: picture models leave first, then
 * names that don't tell of videos, and only for the rest is the service asked for its interface.
 */
function automaticText({ provider, model }: ModelChoice): string {
  if (isPictureModel(model.id)) return translate('图片接口（/images）或对话接口')
  if (!isVideoModel(model.id)) {
    return translate(
      '按名字看不出是视频模型，当作对话模型用。如果它其实是视频模型（比如火山方舟的 ep-… 接入点），在这里选它的接口。',
    )
  }
  // An answer of auto means that no certain interface was recognised, so the text tells the order
  // of the attempts. Otherwise the label is translated first and then put in for {0}: zhipu gives
  // 「识别为：智谱」.
  const detected = videoApiOf(provider, model)
  return detected === 'auto'
    ? translate('先按对话接口请求，不行再试 /videos 和 /video/generations')
    : translate('识别为：{0}', translate(videoApiLabels[detected]))
}
