/*
 * Lets an administrator edit, test, save or delete one model of the relay catalog in a dialog. The
 * saved model is turned into a form of texts once, when the inner editor mounts; the fields then
 * send partial changes back to that one form state. Prices shown to users are worked out anew on
 * each render from the chosen upstream and the catalog's multiplier. The catalog is touched by
 * saving and deleting alone, both through `commit`, and closing drops whatever was typed.
 */
import { useState } from 'react'
import type { RelayCatalog, RelayModel } from '../../../../shared/account/relay-catalog'
import { translate } from '../../../../shared/texts/translate'
import { Field } from '../../../kit/forms/Field'
import { Select } from '../../../kit/forms/Select'
import { TextInput } from '../../../kit/forms/TextInput'
import { Modal } from '../../../kit/layers/Modal'
import { ModalHead } from '../../../kit/layers/ModalHead'
import { useLingerValue } from '../../../kit/motion/use-linger'
import { askConfirm, showToast } from '../../../state'
import { type Pricing, pricingOf } from '../costs'
import { EditorFoot } from '../EditorFoot'
import { isValidCatalogName } from '../names'
import type { Commit } from '../use-catalog'
import { ChatPriceFields } from './ChatPriceFields'
import { type FormProps, KindAndName } from './fields'
import { MediaPriceFields } from './MediaPriceFields'
import { ModelTests } from './ModelTests'
import { mediaPriceList, mediaUserPrice } from './media-form'
import { isValidModelForm, modelFormOf, modelOf } from './model-form'

interface EditorProps {
  catalog: RelayCatalog
  commit: Commit
  onClose(): void
}

/**
 * `open` follows `model`, but the contents follow `shown`, so the two may differ while the dialog
 * closes. The key makes a model with another id mount a new `Editor`, which is what resets the
 * form.
 */
export function RelayModelEditor({ model, ...props }: EditorProps & { model: RelayModel | null }) {
  const shown = useLingerValue(model)
  return (
    <Modal className="catalog-dialog" open={model !== null} onClose={props.onClose}>
      {shown && <Editor key={shown.id} model={shown} {...props} />}
    </Modal>
  )
}

function Editor({ model, catalog, commit, onClose }: EditorProps & { model: RelayModel }) {
  // The initializer runs once per mount. A changed `model` with the same id therefore doesn't
  // overwrite what is being typed.
  const [form, setForm] = useState(() => modelFormOf(model))
  // Kept beside the form because `ModelForm` has no upstream; `save` joins the two again through
  // `modelOf`.
  const [upstreamId, setUpstreamId] = useState(model.upstream)
  // Undefined when no upstream has this id. The dialog still renders then, but the foot is told
  // that the form isn't valid.
  const upstream = catalog.upstreams.find(({ id }) => id === upstreamId)
  const pricing = pricingOf(upstream, catalog.multiplier)
  // Merges into the latest state, so several changes in one event all count. The merge is shallow:
  // whoever changes `media` has to pass the whole of it.
  const props: FormProps = { form, onChange: fields => setForm(old => ({ ...old, ...fields })) }
  const name = form.upstreamModel.trim()
  const { id } = model

  async function save(): Promise<void> {
    // Works on the models that `commit` hands over and takes `enabled` from there, so the switch
    // isn't set back to what it was when the dialog opened. If the id is gone, nothing changes.
    await commit(({ models }) => ({
      models: models.map(old =>
        old.id === id ? modelOf(form, { id, upstream: upstreamId, enabled: old.enabled }) : old,
      ),
    }))
    // Reached once `commit` has resolved. If it rejects, there is no message of success and the
    // dialog stays open with its input.
    showToast(translate('已保存'), 'success')
    onClose()
  }
  async function remove(): Promise<void> {
    const sure = await askConfirm({
      title: translate('删除模型「{0}」？', model.name),
      message: translate('删除后用户就用不了它了；只是暂时不卖的话，用列表里的开关下架就行。'),
      okText: translate('删除'),
      danger: true,
    })
    // Declining leaves the dialog and the typed values as they are.
    if (!sure) return
    await commit(({ models }) => ({ models: models.filter(other => other.id !== id) }))
    showToast(translate('已删除'), 'success')
    onClose()
  }

  return (
    <>
      <ModalHead title={model.name} onClose={onClose} />
      <div className="modal-body catalog-form">
        <div className="catalog-fields">
          <Field label={translate('上游@@one')}>
            <Select
              value={upstreamId}
              options={catalog.upstreams.map(one => ({ value: one.id, label: one.name }))}
              onChange={setUpstreamId}
            />
          </Field>
          <Field label={translate('模型名（上游里的）')}>
            <TextInput
              className="mono"
              spellCheck={false}
              aria-invalid={!isValidCatalogName(name)}
              value={form.upstreamModel}
              onChange={upstreamModel => props.onChange({ upstreamModel })}
            />
          </Field>
        </div>
        <KindAndName {...props} />
        {form.kind === 'chat' ? (
          <>
            <ChatPriceFields {...props} pricing={pricing} />
            <ModelTests upstream={upstream} name={name} />
          </>
        ) : (
          <MediaPrices {...props} kind={form.kind} pricing={pricing} />
        )}
      </div>
      <EditorFoot
        valid={upstream !== undefined && isValidCatalogName(name) && isValidModelForm(form)}
        onSave={save}
        onDelete={remove}
        onClose={onClose}
      />
    </>
  )
}

/**
 * The user price appears only for a valid form, since `mediaUserPrice` multiplies the costs
 * without checking them. The note on charging and durations is for videos alone.
 */
function MediaPrices({ kind, pricing, ...props }: FormProps & { kind: 'image' | 'video'; pricing: Pricing }) {
  const { form } = props
  return (
    <>
      <MediaPriceFields {...props} symbol={pricing.symbol} />
      <div className="catalog-facts">
        {isValidModelForm(form) && (
          <p>{translate('用户价：{0}', mediaPriceList(mediaUserPrice(kind, form.media, pricing.factor)))}</p>
        )}
        {kind === 'video' && (
          <p>
            {translate(
              '视频交给上游时就向用户扣费；服务器一直等到上游做好（不设时限），上游说失败的全额退回。没选的分辨率、没写的时长用户选不到。',
            )}
          </p>
        )}
      </div>
    </>
  )
}
