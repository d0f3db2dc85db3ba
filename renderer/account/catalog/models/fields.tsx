/** The small fields that the editor of a model and the dialog for new ones have in common. */
import type { ComponentProps } from 'react'
import { translate } from '../../../../shared/texts/translate'
import { Field } from '../../../kit/forms/Field'
import { SegmentedControl } from '../../../kit/forms/SegmentedControl'
import { TextInput } from '../../../kit/forms/TextInput'
import { Chip, Chips } from '../../parts/Chips'
import { NumberInput } from '../../parts/NumberInput'
import type { Source } from './media-form'
import { isCost, isPercentWithin, type ModelForm } from './model-form'

/**
 * `onChange` takes just the fields that change; the owner of the form must merge them into the
 * rest.
 */
export interface FormProps {
  form: ModelForm
  onChange(fields: Partial<ModelForm>): void
}

/**
 * Switching the kind sends nothing but `kind`. Prices and tiers typed for another kind stay in the
 * form and are there again after switching back.
 */
export function KindAndName({ form, onChange }: FormProps) {
  return (
    <div className="catalog-fields">
      <Field label={translate('类型')}>
        <SegmentedControl
          value={form.kind}
          options={[
            { value: 'chat', label: translate('对话') },
            { value: 'image', label: translate('图片') },
            { value: 'video', label: translate('视频') },
          ]}
          onChange={kind => onChange({ kind })}
        />
      </Field>
      <Field label={translate('显示名称')}>
        <TextInput maxLength={60} value={form.name} onChange={name => onChange({ name })} />
      </Field>
    </div>
  )
}

export const contextTips: Record<Source, string> = {
  upstream: '上游列表里写的上下文',
  known: '这类模型常见的上下文，以上游为准',
  guess: 'Tavrin 不知道这个模型的上限，先按 128K，以上游为准',
}

/**
 * Typing clears `ctxFrom`, and with it the badge. The key has to be passed as undefined, because a
 * merge by spreading would keep the old source if it were left out. `ctxExact` stays, so `modelOf`
 * can still restore the exact window when the text ends up the same.
 */
export function ContextField({ form: { ctx, ctxFrom }, onChange }: FormProps) {
  return (
    <Field label={translate('上下文')} aside={<SourceBadge from={ctxFrom} tips={contextTips} />}>
      <NumberInput
        only="digits"
        after="K"
        aria-invalid={!(Number(ctx) > 0)}
        value={ctx}
        onChange={text => onChange({ ctx: text, ctxFrom: undefined })}
      />
    </Field>
  )
}

export function AbilitiesField({ form: { vision, thinking }, onChange }: FormProps) {
  return (
    <Field label={translate('能力')}>
      <Chips>
        <Chip on={vision} onClick={() => onChange({ vision: !vision })}>
          {translate('看图')}
        </Chip>
        <Chip on={thinking} onClick={() => onChange({ thinking: !thinking })}>
          {translate('思考')}
        </Chip>
      </Chips>
    </Field>
  )
}

/**
 * The keys are also the names of the form's fields. The bounds must match those in
 * `isValidModelForm`, or a field could look fine while the form can't be saved.
 */
const cachePercents = { read: { label: '命中缓存', bound: 100 }, write: { label: '写入缓存', bound: 1000 } }

export function CacheInput({ of, form, onChange }: FormProps & { of: keyof typeof cachePercents }) {
  const { label, bound } = cachePercents[of]
  return (
    <NumberInput
      label={translate(label)}
      only="decimals"
      after="%"
      aria-invalid={!isPercentWithin(form[of], bound)}
      value={form[of]}
      onChange={text => onChange({ [of]: text })}
    />
  )
}

/** An amount in the upstream's currency. What is no number is marked; "0." is one in the making. */
export function CostInput({ symbol, ...rest }: { symbol: string } & ComponentProps<typeof NumberInput>) {
  // An empty field isn't marked here, although `isValidModelForm` may still refuse it. One dot at
  // the end is dropped first, so "0." is judged as "0".
  const wrong = rest.value.trim() !== '' && !isCost(rest.value.replace(/\.$/, ''))
  // `rest` comes last, so a caller can replace the placeholder and the mark.
  return <NumberInput before={symbol} placeholder="0" aria-invalid={wrong} {...rest} />
}

const sourceLabels: Record<Source, string> = { upstream: '上游给的', known: '常见值', guess: '不确定' }

/** Says how far a value that was filled in can be trusted. */
export function SourceBadge({ from, tips }: { from?: Source; tips: Record<Source, string> }) {
  // No source means that the value was saved before or has been typed over, so there is nothing to
  // say.
  if (!from) return null
  return (
    <span className={from === 'guess' ? 'tag warn' : 'tag'} data-tip={translate(tips[from])}>
      {translate(sourceLabels[from])}
    </span>
  )
}
