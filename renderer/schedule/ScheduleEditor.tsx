/*
 * Edits a scheduled task or creates one, all in a single draft that `draftOf` builds from the task
 * or from empty values. The fields report partial changes to that draft; on saving, its `when`
 * part is turned into a schedule and sent with the rest through `changeTask`. Only a successful
 * save shows the toast, drops the draft and returns to the list, in this order. Deleting goes past
 * the draft and asks for confirmation first.
 */
import { useEffect } from 'react'
import type { ScheduledTask } from '../../shared/schedule'
import type { ApprovalMode } from '../../shared/settings/settings'
import { translate } from '../../shared/texts/translate'
import { ModelSelect } from '../content/ModelSelect'
import { baseName } from '../content/steps/paths'
import { useAction } from '../content/use-action'
import { Button } from '../kit/Button'
import { Field } from '../kit/forms/Field'
import { FormButtons } from '../kit/forms/FormButtons'
import { Select, type SelectOption } from '../kit/forms/Select'
import { TextArea } from '../kit/forms/TextArea'
import { TextInput } from '../kit/forms/TextInput'
import { useKeptForm } from '../kit/forms/use-kept-form'
import { IconButton } from '../kit/IconButton'
import { BackIcon, FolderIcon } from '../kit/icons'
import { ModalHead } from '../kit/layers/ModalHead'
import { askConfirm, ipcClient, openSchedules, showFailure, showToast, useStore } from '../state'
import { changeTask } from './change-task'
import { fieldsOf, neverRuns, scheduleOf } from './schedule-fields'
import { WhenField } from './WhenField'
import './ScheduleEditor.css'

/**
 * Without an argument `openSchedules` shows the list; with `null`, as for the close button, it
 * closes the whole dialog.
 */
const backToList = () => openSchedules()

/**
 * Text fields fall back to an empty string so that the inputs have a value, while `folder`,
 * `model` and `mode` keep `null` for "nothing chosen". The current time is handed to `fieldsOf`
 * along with the schedule, which is undefined for a new task.
 */
function draftOf(task: ScheduledTask | undefined) {
  return {
    name: task?.name ?? '',
    prompt: task?.prompt ?? '',
    description: task?.description ?? '',
    when: fieldsOf(task?.schedule, Date.now()),
    folder: task?.folder ?? null,
    model: task?.model ?? null,
    mode: task?.mode ?? null,
  }
}

type Draft = ReturnType<typeof draftOf>

/** Changes a task, or makes a new one. */
export function ScheduleEditor({ task }: { task?: ScheduledTask }) {
  // The key contains the task's id, or 'new', so the drafts of two tasks are not mixed up.
  const { form: draft, change, fill, drop } = useKeptForm(`task ${task?.id ?? 'new'}`, () => draftOf(task))
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list has been read again
  useEffect(() => {
    // A new task has nothing to read again, so its draft is left as it is.
    if (task) fill(draftOf(task))
  }, [task])
  const saving = useAction(showFailure)
  // `when` holds form fields, not a schedule. It is taken out here so that `save` sends the rest
  // together with the computed `schedule`.
  const { when, ...fields } = draft
  const name = draft.name.trim()
  const schedule = scheduleOf(when, Date.now())
  // A paused task may be saved with a time that never comes, since it would not run anyway. A new
  // task has no `enabled` yet, so like an active one it needs a schedule with a run ahead.
  const canRun = schedule && (task?.enabled === false || !neverRuns(schedule, Date.now()))

  const save = async () => {
    if (!schedule) return
    // The `id` is undefined for a new task. A description of nothing but spaces is sent as `null`.
    const changes = { ...fields, id: task?.id, schedule, description: draft.description.trim() || null }
    // When the change fails, the editor stays open and the draft is kept for another try.
    if (!(await changeTask(ipcClient.scheduleSave(changes)))) return
    showToast(task ? translate('已保存') : translate('已新建定时任务「{0}」', name), 'success')
    drop()
    backToList()
  }
  return (
    <>
      <ModalHead
        icon={
          <IconButton autoFocus={Boolean(task)} tip={translate('返回')} onClick={backToList}>
            <BackIcon />
          </IconButton>
        }
        title={translate(task ? '编辑定时任务' : '新建定时任务')}
        closeTip={translate('关闭  Esc')}
        onClose={() => openSchedules(null)}
      />
      <div className="modal-body task-form">
        <Field label={translate('名称')}>
          <TextInput
            autoFocus={!task}
            maxLength={60}
            placeholder={translate('例如：早间简报')}
            value={draft.name}
            onChange={text => change({ name: text })}
          />
        </Field>
        <Field label={translate('要做什么')}>
          <TextArea
            rows={5}
            placeholder={translate(
              '像平常发消息那样写清楚。每次运行都是一个新对话，看不到别的对话，所以要把要求写全。例如：总结这个文件夹里昨天的 Git 提交，按功能分组，列出还没解决的问题。',
            )}
            value={draft.prompt}
            onChange={prompt => change({ prompt })}
          />
        </Field>
        <WhenField fields={when} onChange={chosen => change({ when: chosen })} />
        <RunChoices draft={draft} onChange={change} />
        <Field label={translate('说明（可选）')}>
          <TextInput
            placeholder={translate('列表里显示的一句话')}
            value={draft.description}
            onChange={description => change({ description })}
          />
        </Field>
      </div>
      <footer className="modal-foot ruled">
        {task && (
          <Button variant="ghost" className="modal-delete" onClick={() => void deleteTask(task)}>
            {translate('删除')}
          </Button>
        )}
        <FormButtons
          saveText={translate(task ? '保存' : '新建@@wanted')}
          valid={Boolean(name && draft.prompt.trim() && canRun)}
          saving={saving.busy}
          onSave={() => saving.run(save)}
          onCancel={() => {
            // Cancelling gives the draft up. The back and close buttons leave without calling
            // `drop`.
            drop()
            backToList()
          }}
        />
      </footer>
    </>
  )
}

/** Where a run works, with which model, and when it asks. */
function RunChoices({
  draft: { folder, model, mode },
  onChange,
}: {
  draft: Draft
  /**
   * Gets only the field that was changed; the rest of the draft stays.
   */
  onChange(fields: Partial<Draft>): void
}) {
  // Undefined until the settings are there; then "no folder" is the only option.
  const allowed = useStore(state => state.settings?.workspace.folders)
  // Two folders can end in the same name, so the full path goes along as the description.
  const folders = (allowed ?? []).map(path => ({ value: path, label: baseName(path), desc: path }))
  // The selects use an empty string where the draft has `null`: `mode ?? ''` on the way in,
  // `chosen || null` on the way out. A mode of `null` means the same as in the settings.
  const modes: SelectOption<ApprovalMode | ''>[] = [
    { value: '', label: translate('跟设置一样') },
    { value: 'ask', label: translate('每次先问我'), desc: translate('没人确认时，这一次会停在那一步等你') },
    { value: 'auto', label: translate('改文件不问'), desc: translate('删除和有风险的命令仍会问') },
    { value: 'full', label: translate('都不问') },
  ]
  return (
    <div className="run-choices">
      <Field label={translate('文件夹')}>
        <Select
          value={folder ?? ''}
          options={[{ value: '', label: translate('不用文件夹') }, ...folders]}
          onChange={path => onChange({ folder: path || null })}
        />
      </Field>
      <Field label={translate('模型@@one')}>
        <ModelSelect value={model} usual={translate('默认模型')} onChange={chosen => onChange({ model: chosen })} />
      </Field>
      <Field label={translate('改文件、运行命令时')}>
        <Select value={mode ?? ''} options={modes} onChange={chosen => onChange({ mode: chosen || null })} />
      </Field>
      {folder && (
        <p className="run-folder">
          <FolderIcon />
          <span className="ell">{folder}</span>
        </p>
      )}
    </div>
  )
}

/**
 * Takes the saved task, not the draft, so the question shows the stored name even when the field
 * has been edited.
 */
async function deleteTask({ id, name }: ScheduledTask): Promise<void> {
  const confirmed = await askConfirm({
    title: translate('删除定时任务「{0}」？', name),
    message: translate('它不会再运行；它跑出来的对话会留着。'),
    okText: translate('删除'),
    danger: true,
  })
  // Without a yes the second half is not evaluated, so nothing is sent. A failed deletion leaves
  // the editor open.
  if (!confirmed || !(await changeTask(ipcClient.scheduleDelete(id)))) return
  showToast(translate('已删除'), 'success')
  backToList()
}
