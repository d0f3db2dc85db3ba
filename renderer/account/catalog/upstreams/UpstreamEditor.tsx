/*
 * Shows a dialog that adds, changes or deletes one upstream. The outer component settles which
 * upstream it is about, and the inner one keeps the typed form in its own state. Saving and
 * deleting both go through commit, with change functions that work on the catalogue handed to
 * them, not on the one last drawn. The connection check sends the form as it stands, so nothing
 * has to be saved first.
 */
import { useState } from 'react'
import type { RelayCatalog, RelayUpstream, UpstreamTarget } from '../../../../shared/account/relay-catalog'
import { isClaude } from '../../../../shared/models/effort-profiles'
import { translate } from '../../../../shared/texts/translate'
import { useTrial } from '../../../content/use-action'
import { Button } from '../../../kit/Button'
import { Modal } from '../../../kit/layers/Modal'
import { ModalHead } from '../../../kit/layers/ModalHead'
import { useLingerValue } from '../../../kit/motion/use-linger'
import { askConfirm, ipcClient, showToast } from '../../../state'
import { EditorFoot } from '../EditorFoot'
import { newUpstreamId } from '../names'
import type { Commit } from '../use-catalog'
import { failureText, type Verdict, VerdictLine } from '../Verdict'
import { UpstreamFields } from './UpstreamFields'
import { canSave, targetOf, upstreamFormOf, withUpstream } from './upstream-form'

interface EditorProps {
  catalog: RelayCatalog
  commit: Commit
  onClose(): void
  /** Gets a new upstream as the service saved it. */
  onAdded(upstream: RelayUpstream): void
}

/**
 * A null target closes the dialog, 'new' gives a blank form and an upstream gives a form filled
 * from it.
 */
export function UpstreamEditor({ target, ...props }: EditorProps & { target: RelayUpstream | 'new' | null }) {
  const shown = useLingerValue(target)
  const saved = shown === 'new' || shown === null ? undefined : shown
  // The key gives a different upstream a fresh Editor. Without it useState would go on holding the
  // fields of the one before.
  return (
    <Modal className="catalog-dialog" open={target !== null} onClose={props.onClose}>
      <Editor key={saved?.id} saved={saved} {...props} />
    </Modal>
  )
}

function Editor({ saved, catalog, commit, onClose, onAdded }: EditorProps & { saved?: RelayUpstream }) {
  // The initializer runs once per mount, so a newer catalogue prop does not overwrite what is
  // being typed.
  const [form, setForm] = useState(() => upstreamFormOf(catalog, saved))
  // Worked out anew on each render. Null disables the check button; for a saved upstream whose
  // typed key was left blank it carries the id and no key.
  const target = targetOf(form, saved)
  const connection = useTrial(async () => (target ? checkConnection(target, form.anthropic) : undefined))

  async function save(): Promise<void> {
    let id = saved?.id
    // The id is set inside the change but declared outside it, so the lookup after the await can
    // use it. If commit rejects, the toast and onClose are skipped.
    const { upstreams } = await commit(now => {
      id ??= newUpstreamId(now.upstreams, form.name, form.base.trim()) // another may have been saved meanwhile
      return withUpstream(now, id, form)
    })
    showToast(translate('已保存'), 'success')
    onClose()
    // Looks in the service's answer, not in the form, and stays false for an edit, so onAdded runs
    // for new upstreams alone and after onClose.
    const added = !saved && upstreams.find(upstream => upstream.id === id)
    if (added) onAdded(added)
  }
  async function remove({ id, name }: RelayUpstream): Promise<void> {
    // Counted from the drawn catalogue for the question's wording; the deletion below filters the
    // current lists again.
    const count = catalog.models.filter(({ upstream }) => upstream === id).length
    const message =
      count > 0
        ? translate('它的 {0} 个模型会一起删掉，用户就用不了了。', count)
        : translate('删除后不能恢复，直接填写的 Key 也会一起删掉。')
    const title = translate('删除上游「{0}」？', name)
    if (!(await askConfirm({ title, message, okText: translate('删除'), danger: true }))) return
    // Models name their upstream by id, so both lists are filtered in one change and no model is
    // left pointing at a deleted upstream.
    await commit(({ upstreams, models }) => ({
      upstreams: upstreams.filter(upstream => upstream.id !== id),
      models: models.filter(({ upstream }) => upstream !== id),
    }))
    showToast(translate('已删除'), 'success')
    onClose()
  }

  return (
    <>
      <ModalHead title={translate(saved ? '编辑上游' : '添加上游')} onClose={onClose} />
      <div className="modal-body catalog-form">
        <UpstreamFields
          form={form}
          saved={saved}
          envKeys={catalog.envKeys}
          onChange={fields => setForm(old => ({ ...old, ...fields }))}
        />
        <div className="catalog-line">
          <Button size="sm" disabled={!target} loading={connection.busy} onClick={connection.start}>
            {translate('检查连接')}
          </Button>
          <VerdictLine verdict={connection.result} error={connection.error} />
        </div>
      </div>
      <EditorFoot
        valid={canSave(form)}
        saveText={translate(saved ? '保存' : '保存，去选模型')}
        onSave={save}
        onDelete={saved && (() => remove(saved))}
        onClose={onClose}
      />
    </>
  )
}

const good = (text: string): Verdict => ({ tone: 'good', text })
const bad = (text: string): Verdict => ({ tone: 'bad', text })

/** Whether an upstream lists its models and, where it is to take the Messages format, answers in that too. */
async function checkConnection(target: UpstreamTarget, anthropic: boolean): Promise<Verdict> {
  const listing = await ipcClient.upstreamModels(target)
  if (!listing.ok) return bad(translate('连不上：{0}', failureText(listing, translate('等了 15 秒没有回应'))))
  // Reused in the later verdicts, so a bad one still says that the listing itself worked.
  const found = translate('能连上，它有 {0} 个模型', listing.models.length)
  if (!anthropic) return good(found)

  const model = listing.models.find(isClaude)
  if (!model) return bad(translate('{0}，但列表里没有 Claude 模型，Anthropic 原生接口用不上', found))
  const test = await ipcClient.upstreamTest(target, model, 'anthropic')
  if (test.ok) return good(translate('{0}；Anthropic 原生接口也能用（试的是 {1}）', found, model))
  const why = failureText(test, translate('等了 45 秒没有回应'))
  return bad(translate('{0}，但 Anthropic 原生接口不通（试的是 {1}）：{2}', found, model, why))
}
