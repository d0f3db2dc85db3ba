/*
 * Draws the form for a chat model's context, abilities, token costs by input length, and cache
 * ratios. The form itself lives with the caller: edits go back through `onChange` as partial
 * forms, and a change to one tier sends a whole new array of tiers. The user's price in the hint
 * is worked out from the form on each render, so it follows the typing.
 */
import { knownContextWindow } from '../../../../shared/models/context-window'
import { translate } from '../../../../shared/texts/translate'
import { Field } from '../../../kit/forms/Field'
import { IconButton } from '../../../kit/IconButton'
import { CloseIcon } from '../../../kit/icons'
import { byOnePress } from '../../../kit/one-press'
import { NumberInput } from '../../parts/NumberInput'
import { formatTokensKM, type Pricing } from '../costs'
import { AbilitiesField, CacheInput, ContextField, CostInput, type FormProps } from './fields'
import { type PriceTierForm, tokenUserPrices, withAnotherTier } from './model-form'
import './ChatPriceFields.css'

/** What a chat model can do, and what its tokens cost. */
export function ChatPriceFields({ pricing, ...props }: FormProps & { pricing: Pricing }) {
  const { form, onChange } = props
  // Decides which of the two context hints shows. The name is trimmed because it may be half
  // typed; a known window of 200000 tokens reads "200K" in the hint.
  const known = knownContextWindow(form.upstreamModel.trim())
  // `factor` already holds both the exchange rate and the multiplier: at a rate of 7 and a
  // multiplier of 1.2 it is 8.4, so a cost of $2 becomes 16.8 yuan. The hint is left out when this
  // gives nothing.
  const sold = tokenUserPrices(form, pricing.factor)
  return (
    <>
      <div>
        <div className="catalog-fields">
          <ContextField {...props} />
          <AbilitiesField {...props} />
        </div>
        <p className="field-hint">
          {known
            ? translate(
                '上下文：这类模型一般是 {0}，以上游模型页写的为准。填大了，很长的对话会被上游拒绝；填小了，Tavrin 会更早整理对话。',
                formatTokensKM(known),
              )
            : translate(
                '上下文：Tavrin 不知道这个模型的上限，以上游模型页写的为准。填大了，很长的对话会被上游拒绝；填小了，Tavrin 会更早整理对话。',
              )}
        </p>
      </div>
      <Field
        label={translate('成本价（每百万 tokens，{0}）', translate(pricing.symbol === '$' ? '美元' : '人民币'))}
        hint={sold && translate('用户价：输入 {0}，输出 {1}（每百万 tokens）', ...sold)}
      >
        <div className="tiers">
          {form.tiers.map((tier, index) => (
            <Tier key={index} tier={tier} index={index} symbol={pricing.symbol} {...props} />
          ))}
          <button
            type="button"
            className="link-button"
            onClick={() => onChange({ tiers: withAnotherTier(form.tiers) })}
          >
            {translate(form.tiers.length === 1 ? '按输入长度分档定价' : '再加一档')}
          </button>
        </div>
      </Field>
      <Field
        label={translate('缓存价（输入价的百分之几）')}
        hint={translate(
          '按上游实际怎么收你填：命中缓存填它的缓存倍率（比如 10%）；写入缓存要多收的填多少（Claude 是 125%）。不确定就都填 100%，不会亏，只是用户享受不到缓存的便宜。',
        )}
      >
        <div className="catalog-line">
          {translate('命中缓存')}
          <CacheInput of="read" {...props} />
          {translate('写入缓存')}
          <CacheInput of="write" {...props} />
        </div>
      </Field>
    </>
  )
}

interface TierProps extends FormProps {
  tier: PriceTierForm
  index: number
  symbol: string
}

function Tier({ tier, index, symbol, form: { tiers, thinking }, onChange }: TierProps) {
  // Copies the tier and the list instead of changing them in place, and keeps the value as text,
  // so an unfinished number survives while it is typed.
  const set = (field: keyof PriceTierForm) => (text: string) =>
    onChange({ tiers: tiers.with(index, { ...tier, [field]: text }) })
  // The placeholder tells what an empty field shows: 0 for input and output, but the plain output
  // cost for output while thinking.
  const cost = (field: keyof PriceTierForm, label: string, placeholder = '0') => (
    <Field label={label}>
      <CostInput symbol={symbol} placeholder={placeholder} value={tier[field]} onChange={set(field)} />
    </Field>
  )
  // The last tier takes whatever is longer than the others allow, so it has no limit to fill in.
  // With three tiers, the first two show a limit and the third the label for the rest. A single
  // tier shows neither, and has no remove button either, so the list can't be emptied here.
  const several = tiers.length > 1
  return (
    <div className="tier">
      {several && index === tiers.length - 1 && <span className="tier-rest">{translate('更长的')}</span>}
      {index < tiers.length - 1 && (
        <Field label={translate('输入不超过')}>
          <NumberInput
            only="digits"
            after="K"
            aria-invalid={!(Number(tier.upTo) > 0)}
            value={tier.upTo}
            onChange={set('upTo')}
          />
        </Field>
      )}
      {cost('in', translate('输入'))}
      {cost('out', translate('输出'))}
      {thinking && cost('outThinking', translate('思考时输出'), tier.out)}
      {several && (
        <IconButton
          size="sm"
          tip={translate('去掉这一档')}
          onClick={byOnePress(() => onChange({ tiers: tiers.toSpliced(index, 1) }))} // the next one moves into its place
        >
          <CloseIcon />
        </IconButton>
      )}
    </div>
  )
}
