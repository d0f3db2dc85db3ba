/*
 * Edits the catalogue of the relay: the price multiplier, the upstreams and the models bought from
 * them. The catalogue is loaded first and then handed to a hook, whose current copy is what the
 * parts below read and whose commit is how they change it. Three dialogs hang on three pieces of
 * state, where null means closed. An upstream just added can lead straight on to the choice of its
 * models.
 */
import { type Dispatch, type SetStateAction, useState } from 'react'
import type { RelayCatalog, RelayModel, RelayUpstream } from '../../../shared/account/relay-catalog'
import { translate } from '../../../shared/texts/translate'
import { ActionButton } from '../../content/ActionButton'
import { useAction } from '../../content/use-action'
import { useLoaded } from '../../content/use-loaded'
import { Button } from '../../kit/Button'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { AddIcon, RetryIcon } from '../../kit/icons'
import { ipcClient, showFailure, showToast } from '../../state'
import { NotLoaded } from '../parts/Notes'
import { NumberInput } from '../parts/NumberInput'
import { parseNumberText } from './costs'
import { AddModelsDialog } from './models/AddModelsDialog'
import { ModelList } from './models/ModelList'
import { RelayModelEditor } from './models/RelayModelEditor'
import { UpstreamEditor } from './upstreams/UpstreamEditor'
import { UpstreamList } from './upstreams/UpstreamList'
import { type Commit, useCatalog } from './use-catalog'
import './RelayCatalogTab.css'

/** What the relay sells, where it buys it, and at which price. */
export function RelayCatalogTab() {
  const loaded = useLoaded(ipcClient.adminCatalog)
  // The inner component is mounted only once there is a catalogue, so the hook and the parts below
  // need not deal with a missing one.
  return loaded.value ? <Catalog first={loaded.value} /> : <NotLoaded {...loaded} />
}

function Catalog({ first }: { first: RelayCatalog }) {
  const { catalog, commit, check, reset } = useCatalog(first)
  // Three cases in one value: null is closed, 'new' is an editor for an upstream that does not
  // exist yet, and an upstream is the one being edited.
  const [upstream, editUpstream] = useState<RelayUpstream | 'new' | null>(null)
  // Set from two places: the button in the list of upstreams, and the upstream editor after it has
  // added one.
  const [source, addModelsOf] = useState<RelayUpstream | null>(null)
  const [model, editModel] = useState<RelayModel | null>(null)
  const editing = { catalog, commit }
  return (
    <>
      <MultiplierCard {...editing} />
      <SettingsSection
        title={translate('上游')}
        actions={
          <>
            {catalog.upstreams.length > 0 && <CheckButton check={check} />}
            <Button variant="ghost" size="sm" onClick={() => editUpstream('new')}>
              <AddIcon />
              {translate('添加上游')}
            </Button>
          </>
        }
      >
        <UpstreamList catalog={catalog} onEdit={editUpstream} onAddModels={addModelsOf} />
      </SettingsSection>
      <ModelList {...editing} onEdit={editModel} />
      <Origin custom={catalog.custom} reset={reset} />

      <UpstreamEditor {...editing} target={upstream} onClose={closing(upstream, editUpstream)} onAdded={addModelsOf} />
      <AddModelsDialog {...editing} upstream={source} onClose={closing(source, addModelsOf)} />
      <RelayModelEditor {...editing} model={model} onClose={closing(model, editModel)} />
    </>
  )
}

/** A save that ends after its dialog was left must not close the next one. */
function closing<Item>(item: Item | null, edit: Dispatch<SetStateAction<Item | null>>): () => void {
  // The item is the one from the render that made this function, while now is what is open when it
  // is called. If model one is saved, its editor left and model two opened, the late call finds
  // two, which is not one, and leaves it open. That takes the updater form, as a plain null would
  // close whatever is there.
  return () => edit(now => (now === item ? null : now))
}

function MultiplierCard({ catalog, commit }: { catalog: RelayCatalog; commit: Commit }) {
  // What is typed holds until the service answers with another catalogue.
  const [typed, setTyped] = useState<{ text: string; over: RelayCatalog }>()
  // The typed text remembers the catalogue object it was typed over. Once commit brings another
  // object the two no longer match, and the field falls back to the multiplier of the new one,
  // with no effect needed to reset it. After a refused save the text stays only while that same
  // object is in place.
  const text = typed?.over === catalog ? typed.text : String(catalog.multiplier)
  const { busy, run } = useAction(showFailure)
  const multiplier = parseNumberText(text)
  // Both ends, 1 and 10, are allowed. NaN fails the first comparison, and a number equal to the
  // current multiplier is not saved again.
  const ready = multiplier >= 1 && multiplier <= 10 && multiplier !== catalog.multiplier
  // Enter calls this even while the button is disabled, so ready is tested here as well. The toast
  // hangs on the commit, so a refusal skips it and goes to showFailure. The commit is given a
  // function that returns just the changed field.
  const save = () =>
    ready && run(() => commit(() => ({ multiplier })).then(() => showToast(translate('已保存'), 'success')))
  return (
    <SettingsSection>
      <SettingRow label={translate('售价倍率')} hint={translate('用户付的价格 = 成本价（换算成人民币）× 倍率')}>
        <NumberInput
          before="×"
          value={text}
          onChange={next => setTyped({ text: next, over: catalog })}
          onEnter={save}
        />
        <Button disabled={!ready} loading={busy} onClick={save}>
          {translate('保存')}
        </Button>
      </SettingRow>
    </SettingsSection>
  )
}

function CheckButton({ check }: { check(): Promise<void> }) {
  return (
    <ActionButton
      variant="ghost"
      icon={<RetryIcon />}
      data-tip={translate('问一遍每个上游现在有哪些模型：没有了的自动停售，又有了的自动恢复（平时每半小时自动问一次）')}
      action={check}
    >
      {translate('检查上游')}
    </ActionButton>
  )
}

function Origin({ custom, reset }: { custom: boolean; reset(): Promise<void> }) {
  const { run } = useAction(showFailure)
  // With the defaults in use there is nothing to go back to, so the button is left out. The flag
  // comes from the current catalogue, and the note changes along with it after a save or a reset.
  if (!custom) {
    return (
      <p className="admin-note">{translate('现在用的是服务器上 models.json 的默认；在这里改过以后，以这里为准。')}</p>
    )
  }
  return (
    <p className="admin-note">
      {translate('这里的设置已经代替了服务器上 models.json 的默认。')}{' '}
      <button type="button" className="link-button" onClick={() => run(reset)}>
        {translate('恢复默认')}
      </button>
    </p>
  )
}
