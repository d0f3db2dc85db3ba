/*
 * Shows one model name as a row to tick, and folds out a short price form while it is picked. The
 * row has no picked state of its own: `form` being there is what makes it picked, and clicks and
 * edits go up through `onToggle` and `onChange`. Once the form is valid, the head also shows the
 * user's price, worked out from the typed costs and the pricing factor.
 */
import { mediaPriceText } from '../../../../shared/models/prices'
import { translate } from '../../../../shared/texts/translate'
import { classNames } from '../../../kit/class-names'
import { Field } from '../../../kit/forms/Field'
import { Collapse } from '../../../kit/motion/Collapse'
import { useLingerValue } from '../../../kit/motion/use-linger'
import { formatTokensKM, type Pricing } from '../costs'
import { AbilitiesField, CacheInput, ContextField, CostInput, contextTips, type FormProps, KindAndName } from './fields'
import { MediaPriceFields } from './MediaPriceFields'
import { mediaUserPrice } from './media-form'
import {
  catalogContextWindow,
  isValidModelForm,
  type Listing,
  type ModelForm,
  modelKindOf,
  tokenUserPrices,
} from './model-form'

interface PickRowProps {
  name: string
  listing: Listing
  pricing: Pricing
  /** This upstream's model of that name is in the catalogue already. */
  sold: boolean
  /** There while the model is picked. */
  form?: ModelForm
  onToggle(): void
  onChange: FormProps['onChange']
}

/** One model of an upstream's list; picked, it opens its form. */
export function PickRow({ name, listing, pricing, sold, form, onToggle, onChange }: PickRowProps) {
  // `form` is gone the moment the model is unpicked. The fields are drawn from the lingering value
  // instead, so there is still something to show while `Collapse` folds them away.
  const shown = useLingerValue(form)
  const picked = form !== undefined
  // The tags come from the listing, not from the form, so they stay as they are when the user
  // changes the kind or the context below.
  const kind = modelKindOf(name, listing)
  const context = catalogContextWindow(name, listing)
  // A model on sale can't be picked by its row. One that is picked all the same, by typing its
  // name, keeps a working button so that it can be unpicked.
  return (
    <div className={classNames('pick', picked && 'on')}>
      <button type="button" aria-pressed={picked} disabled={sold && !picked} onClick={onToggle}>
        <span className={classNames('check', picked && 'on')} />
        <code className="ell">{name}</code>
        {kind !== 'chat' && <span className="tag">{translate(kind === 'video' ? '视频' : '图片')}</span>}
        {kind === 'chat' && context.from !== 'guess' && (
          <span className="tag" data-tip={translate(contextTips[context.from])}>
            {translate('{0} 上下文', formatTokensKM(context.n))}
          </span>
        )}
        {sold && <span className="tag">{translate('已上架')}</span>}
        {form && isValidModelForm(form) && <span className="pick-price num">{userPriceText(form, pricing)}</span>}
      </button>
      <Collapse open={picked}>
        {shown && <PickFields form={shown} symbol={pricing.symbol} onChange={onChange} />}
      </Collapse>
    </div>
  )
}

/**
 * Called only for a form that `isValidModelForm` accepts. The empty array is there because
 * spreading undefined into the arguments would throw.
 */
function userPriceText(form: ModelForm, { factor }: Pricing): string {
  return form.kind === 'chat'
    ? translate('售价 {0} / {1}', ...(tokenUserPrices(form, factor) ?? []))
    : translate('售价 {0}', mediaPriceText(mediaUserPrice(form.kind, form.media, factor)) ?? '')
}

function PickFields({ symbol, ...props }: FormProps & { symbol: string }) {
  const { form, onChange } = props
  // The short form has one input and one output cost: it shows those of the first tier and writes
  // to all of them. With two tiers, typing 3 as the input cost sets both to 3.
  const cost = (field: 'in' | 'out', label: string) => (
    <Field label={label}>
      <CostInput
        symbol={symbol}
        value={form.tiers[0]?.[field] ?? ''}
        onChange={text => onChange({ tiers: form.tiers.map(tier => ({ ...tier, [field]: text })) })}
      />
    </Field>
  )
  return (
    <div className="catalog-form">
      <KindAndName {...props} />
      {form.kind === 'chat' ? (
        <div className="catalog-fields">
          {cost('in', translate('输入成本'))}
          {cost('out', translate('输出成本'))}
          <ContextField {...props} />
          <AbilitiesField {...props} />
          <Field label={translate('缓存：命中 / 写入')}>
            <div className="catalog-line">
              <CacheInput of="read" {...props} />/<CacheInput of="write" {...props} />
            </div>
          </Field>
        </div>
      ) : (
        <MediaPriceFields {...props} symbol={symbol} />
      )}
    </div>
  )
}
