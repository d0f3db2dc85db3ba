/*
 * Draws the fields of the upstream form and holds no state of its own. Values come from the form
 * prop, and an edit goes out through onChange as just the fields that changed, which the owner
 * merges into the rest. Key and currency have parts of their own because a choice there decides
 * which further input is shown. Warnings here are for the eye; whether the form may be saved is
 * decided by canSave.
 */
import type { RelayUpstream } from '../../../../shared/account/relay-catalog'
import { translate } from '../../../../shared/texts/translate'
import { Field } from '../../../kit/forms/Field'
import { SegmentedControl } from '../../../kit/forms/SegmentedControl'
import { Select } from '../../../kit/forms/Select'
import { Switch } from '../../../kit/forms/Switch'
import { TextInput } from '../../../kit/forms/TextInput'
import { NumberInput } from '../../parts/NumberInput'
import { isValidBase, isValidRate, type UpstreamForm } from './upstream-form'

/**
 * onChange gets a partial form, so the receiver has to spread it over the old one; putting it in
 * place of the form would lose the other fields.
 */
interface FieldsProps {
  form: UpstreamForm
  saved?: RelayUpstream
  envKeys: string[]
  onChange(fields: Partial<UpstreamForm>): void
}

export function UpstreamFields(props: FieldsProps) {
  const { form, onChange } = props
  const badBase = form.base.trim() !== '' && !isValidBase(form.base)
  // Serves as the text beside the switch and as its aria-label. The switch clears aria-labelledby
  // because that would win over aria-label.
  const native = translate('走 Anthropic 原生接口')
  return (
    <>
      <Field label={translate('名称')}>
        <TextInput
          autoFocus={!props.saved}
          maxLength={40}
          placeholder={translate('例如：某某中转站')}
          value={form.name}
          onChange={name => onChange({ name })}
        />
      </Field>
      <Field
        label={translate('接口地址')}
        hint={
          badBase ? (
            <span className="catalog-warn">{translate('要以 http:// 或 https:// 开头')}</span>
          ) : (
            translate('OpenAI 兼容的地址，一般以 /v1 结尾')
          )
        }
      >
        <TextInput
          className="mono"
          placeholder="https://api.example.com/v1"
          spellCheck={false}
          value={form.base}
          onChange={base => onChange({ base })}
        />
      </Field>
      <KeyField {...props} />
      <CurrencyField {...props} />
      <Field
        label={translate('Claude 模型')}
        hint={translate(
          '中转站支持 Anthropic 格式（/v1/messages）时打开：Claude 的思考过程、思考深度和提示词缓存都能完整传给模型，效果更好。只对名字里有 claude 的模型生效；打开后点「检查连接」会顺便用这种格式试一次。',
        )}
      >
        <div className="catalog-line">
          <Switch
            aria-label={native}
            aria-labelledby={undefined}
            checked={form.anthropic}
            onChange={anthropic => onChange({ anthropic })}
          />
          {native}
        </div>
      </Field>
    </>
  )
}

/**
 * Switching the source changes keySource alone, so a typed key and a chosen secret both survive
 * switching back and forth. withUpstream later takes just the one that belongs to the chosen
 * source.
 */
function KeyField({ form: { keySource, keyEnv, key }, saved, envKeys, onChange }: FieldsProps) {
  const typed = keySource === 'typed'
  // The stored key never enters the form; its tail appears in the placeholder at most. With no
  // console key this is false, and the placeholder falls back to the sample.
  const stored = saved?.key?.source === 'console' && translate('已填写（末尾 {0}），留空就不改', saved.key.tail ?? '')
  // For secrets there is a hint only when the list is empty, which is also when the select is left
  // out.
  const hint = typed
    ? translate('只存在服务器上（加密保存），这里不会再显示。')
    : envKeys.length === 0 &&
      translate('服务器上还没有这样的机密：在 GitHub 里加一个名字以 _API_KEY 结尾的机密，重新部署后就能在这里选。')
  return (
    <Field label="Key" hint={hint}>
      <div className="catalog-line">
        <SegmentedControl
          value={keySource}
          options={[
            { value: 'env', label: translate('用 GitHub 机密') },
            { value: 'typed', label: translate('直接填写') },
          ]}
          onChange={source => onChange({ keySource: source })}
        />
        {typed && (
          <TextInput
            className="mono"
            type="password"
            autoComplete="off"
            spellCheck={false}
            placeholder={stored || 'sk-…'}
            value={key}
            onChange={text => onChange({ key: text })}
          />
        )}
        {!typed && envKeys.length > 0 && (
          <Select
            value={keyEnv}
            options={envKeys.map(name => ({ value: name, label: name }))}
            onChange={name => onChange({ keyEnv: name })}
          />
        )}
      </div>
    </Field>
  )
}

/**
 * The rate is shown for dollars alone, but its text stays in the form while yuan is chosen and
 * comes back with dollars. The field is marked invalid outside the range above 0 and up to 100:
 * 0.5 and 100 pass, 0 and 101 do not.
 */
function CurrencyField({ form: { currency, rate }, onChange }: FieldsProps) {
  const dollars = currency === 'usd'
  const rateLabel = translate('1 美元 = ¥')
  return (
    <Field
      label={translate('价格单位')}
      hint={
        dollars &&
        translate('按你实际花的钱填：中转站 1 元买 1 美元额度就填 1；有分组倍率的再乘上（比如 0.5 倍就填 0.5）。')
      }
    >
      <div className="catalog-line">
        <SegmentedControl
          value={currency}
          options={[
            { value: 'cny', label: translate('人民币') },
            { value: 'usd', label: translate('美元') },
          ]}
          onChange={chosen => onChange({ currency: chosen })}
        />
        {dollars && (
          <>
            {rateLabel}
            <NumberInput
              label={rateLabel}
              aria-invalid={!isValidRate(rate)}
              value={rate}
              onChange={text => onChange({ rate: text })}
            />
          </>
        )}
      </div>
    </Field>
  )
}
