/*
 * Lets the user pick the API style in which a service is called. The choice isn't kept here: it is
 * derived from the provider and written back with patchProvider. The hint follows the format in
 * use and, when the last probe found that the address speaks the other one too, offers a link to
 * switch.
 */
import { apiFormatOf } from '../../../shared/models/api-format'
import type { ApiFormat, ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { Field } from '../../kit/forms/Field'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { patchProvider } from '../../state'

interface FormatTexts {
  label: string
  hint: string
  /** Said under this format when the address speaks the other one too. */
  alsoOther: string
}

/** Texts to translate. */
export const formatTexts: Record<ApiFormat, FormatTexts> = {
  openai: {
    label: 'OpenAI 兼容',
    hint: '大多数服务和中转站都用这种。请求发到「/chat/completions」，模型需要时发到「/responses」',
    alsoOther: '检测发现这个地址也支持 Anthropic 原生接口：用 Claude 时切过去，缓存和思考更完整。',
  },
  anthropic: {
    label: 'Anthropic 原生',
    hint: '请求发到「/v1/messages」。Claude 的工具调用、思考、提示词缓存都按官方格式走，能力最完整',
    alsoOther: '检测发现这个地址也支持 OpenAI 兼容接口。',
  },
}

export function ApiFormatField({ provider }: { provider: ProviderEntry }) {
  const format = apiFormatOf(provider)
  const { hint, alsoOther } = formatTexts[format]
  // The note needs a probe made in the format now in use. After a switch, the old probe's 'other'
  // would mean the very format just chosen, so the note disappears until a new probe has run.
  const { probe } = provider
  // Serves both the segmented control and the link in the hint. It changes the format alone and
  // leaves the stored probe as it is.
  const change = (value: ApiFormat) => patchProvider(provider.id, { format: value })
  return (
    <Field
      label={translate('接口格式')}
      hint={
        <>
          {translate(hint)}
          {probe?.format === format && probe.other === 'ok' && (
            <span className="format-other">
              {translate(alsoOther)}
              <button
                type="button"
                className="link-button"
                onClick={() => change(format === 'openai' ? 'anthropic' : 'openai')}
              >
                {translate('切换')}
              </button>
            </span>
          )}
        </>
      }
    >
      <SegmentedControl
        value={format}
        options={(['openai', 'anthropic'] as const).map(value => ({
          value,
          label: translate(formatTexts[value].label),
        }))}
        onChange={change}
      />
    </Field>
  )
}
