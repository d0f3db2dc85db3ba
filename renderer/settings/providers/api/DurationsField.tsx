/*
 * Takes the lengths of a video model as text. The typed text is local state, while the model
 * changes only when the text can be read, so half-typed input stays visible without reaching the
 * settings. The hint below is either the complaint or what the spec allows.
 */
import { useState } from 'react'
import type { VideoSpec } from '../../../../shared/media/video-interfaces'
import { parseDurations } from '../../../../shared/media/video-spec'
import type { ModelEntry } from '../../../../shared/models/providers'
import { translate } from '../../../../shared/texts/translate'
import { Field } from '../../../kit/forms/Field'
import { TextInput } from '../../../kit/forms/TextInput'

interface DurationsFieldProps {
  model: ModelEntry
  spec: VideoSpec | undefined
  onChange(patch: Partial<ModelEntry>): void
}

/** The lengths that a video model can make, where its service doesn't tell. */
export function DurationsField({ model, spec, onChange }: DurationsFieldProps) {
  // Read from the model at mount only. From then on this text leads and the stored value follows.
  const [text, setText] = useState(model.durations ?? '')
  const isBad = !isReadable(text)
  return (
    <Field
      label={translate('时长（秒）')}
      hint={
        isBad ? (
          <span className="api-problem">{translate('看不懂这个写法：用逗号隔开秒数，或者写一个范围，比如 4-30')}</span>
        ) : (
          allowedText(spec)
        )
      }
    >
      <TextInput
        value={text}
        aria-invalid={isBad}
        placeholder={translate('留空按接口默认；比如 5, 10, 15, 30 或 4-30')}
        onChange={typed => {
          // Set before the check, as the input is controlled: otherwise text that can't be read
          // would vanish while it is typed.
          setText(typed)
          // Blank text is stored as undefined, so that the model has no lengths of its own. After
          // 4-8 the word long can't be read, so 4-8 stays stored.
          if (isReadable(typed)) onChange({ durations: typed.trim() || undefined })
        }}
      />
    </Field>
  )
}

/**
 * Decides both the complaint and the storing, so the two can't disagree. Blank is accepted before
 * parseDurations is asked.
 */
function isReadable(text: string): boolean {
  return text.trim() === '' || parseDurations(text) !== undefined
}

function allowedText(spec: VideoSpec | undefined): string {
  // A fixed length comes first, since there is nothing to choose then.
  if (spec?.fixed.duration) return translate('固定 {0} 秒', spec.fixed.duration)
  const param = spec?.params.find(({ key }) => key === 'duration')
  if (!param) return ''
  const options = param.options.join(' / ')
  // Without a range only the listed options are told. With one, its two ends fill {1} and {2}:
  // options 5 and 10 with a range of 4 to 30 give 「5 / 10」, 4 and 30.
  if (!param.range) return translate('可选 {0} 秒', options)
  return param.loose
    ? translate('可选 {0} 秒；也可以要 {1}–{2} 秒之间的任意时长，以服务商为准', options, ...param.range)
    : translate('可选 {0} 秒，或 {1}–{2} 秒之间的任意时长', options, ...param.range)
}
