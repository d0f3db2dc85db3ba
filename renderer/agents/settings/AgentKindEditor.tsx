/*
 * Shows a kind of sub-agent as a form and saves it through the main process. One form object,
 * filled by formOf and held by useKeptForm, is passed to each group of fields together with a
 * change function, and the groups send back just the fields that were altered. On saving, draftOf
 * turns the form into what is sent; the kept form is then dropped and onDone gets the saved kind.
 * A kind that isn't the user's own goes through the same layout with its controls locked and no
 * save action.
 */
import { useState } from 'react'
import type { AgentKindEntry } from '../../../shared/agents'
import { translate } from '../../../shared/texts/translate'
import { useAction } from '../../content/use-action'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { Field } from '../../kit/forms/Field'
import { FormButtons } from '../../kit/forms/FormButtons'
import { ItemDeleteButton, ItemForm } from '../../kit/forms/ItemCard'
import { Select, type SelectOption } from '../../kit/forms/Select'
import { SettingRow } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { TextArea } from '../../kit/forms/TextArea'
import { TextInput } from '../../kit/forms/TextInput'
import { useKeptForm } from '../../kit/forms/use-kept-form'
import { AddIcon, CheckIcon, FolderIcon } from '../../kit/icons'
import { ipcClient, showFailure, showToast } from '../../state'
import { useAgentModels } from './agent-settings'
import {
  agentEffortChoices,
  agentToolChoices,
  draftOf,
  formOf,
  type KindForm,
  memoryChoices,
  modelChoices,
} from './kind-form'

interface AgentKindEditorProps {
  /** None for a new one. */
  kind?: AgentKindEntry
  /** With the kind as it was saved, or with nothing when the user left. */
  onDone(saved?: AgentKindEntry): void
  /** Answers whether the user was sure. */
  onDelete?(): Promise<boolean>
}

/** Edits one of the user's own kinds. Those of a project or another program can only be read. */
export function AgentKindEditor({ kind, onDone, onDelete }: AgentKindEditorProps) {
  // The key holds the file of the kind, or 'new', so that the unsaved edits of one file don't turn
  // up in the form of another.
  const { form, change, drop } = useKeptForm(`agent ${kind?.file ?? 'new'}`, () => formOf(kind))
  const saving = useAction(showFailure)
  // A new kind has no source yet and can be edited. Among existing ones only 'tavrin' can;
  // 'builtin', 'project' and 'claude' are locked.
  const readOnly = kind !== undefined && kind.source !== 'tavrin'
  const fields = { form, readOnly, change }

  // The order matters. A rejected saveAgent leaves before drop and onDone, so the editor stays
  // open with what was typed. After success the form is dropped first, since onDone may close this
  // editor.
  const save = async () => {
    // The file tells a change to an existing kind from a new one, which passes undefined.
    const saved = await ipcClient.saveAgent(draftOf(form, kind?.file))
    showToast(translate(kind ? '已保存' : '已新建子智能体「{0}」', saved.name), 'success')
    drop()
    onDone(saved)
  }
  // The delete button drops the kept form only if onDelete answers true; after a refusal or a
  // failed deletion the edits remain.
  const aside = (
    <>
      {kind?.file && (
        <Button size="sm" onClick={() => ipcClient.revealAgent(kind.file)}>
          <FolderIcon />
          {translate('打开文件')}
        </Button>
      )}
      {onDelete && <ItemDeleteButton onClick={async () => (await onDelete()) && drop()} />}
    </>
  )
  // Name and description are required, and blanks alone don't count. The instructions may stay
  // empty.
  const complete = form.name.trim() !== '' && form.description.trim() !== ''
  // Leaving drops the edits as well, then calls onDone without a kind, by which the parent knows
  // that nothing was saved.
  const actions = (
    <FormButtons
      size="sm"
      saveText={translate(kind ? '保存' : '新建@@wanted')}
      valid={complete}
      saving={saving.busy}
      onSave={readOnly ? undefined : () => saving.run(save)}
      onCancel={() => {
        drop()
        onDone()
      }}
    />
  )
  return (
    <ItemForm aside={aside} actions={actions}>
      <TextFields {...fields} />
      <ToolField {...fields} />
      <ModelFields {...fields} />
      <HabitRows {...fields} />
    </ItemForm>
  )
}

interface FieldsProps {
  form: KindForm
  readOnly: boolean
  /**
   * Takes just the altered fields, so a group of fields needn't know about the rest of the form.
   */
  change(change: Partial<KindForm>): void
}

function TextFields({ form, readOnly, change }: FieldsProps) {
  return (
    <>
      <Field label={translate('名称')}>
        <TextInput
          value={form.name}
          readOnly={readOnly}
          autoFocus={!form.name}
          placeholder={translate('比如 code-reviewer 或 文献调研')}
          onChange={name => change({ name })}
        />
      </Field>
      <Field label={translate('什么时候用')} aside={<small>{translate('模型看这一句决定什么时候派它')}</small>}>
        <TextArea
          value={form.description}
          readOnly={readOnly}
          placeholder={translate('审查代码。改完代码后主动用它检查')}
          onChange={description => change({ description })}
        />
      </Field>
      <Field label={translate('它的指令')} aside={<small>{translate('它开始工作前读到的全部说明（Markdown）')}</small>}>
        <TextArea
          mono
          rows={5}
          value={form.prompt}
          readOnly={readOnly}
          placeholder={translate('你是一名资深的代码审查员。被派来时：\n1. 先看最近改了哪些文件\n2. 逐个检查……')}
          onChange={prompt => change({ prompt })}
        />
      </Field>
    </>
  )
}

/**
 * An empty list means that every tool may be used, not none. Unpicking the last chosen tool
 * therefore widens what the agent can do, and the text beside the label changes with it.
 */
function ToolField({ form: { tools }, readOnly, change }: FieldsProps) {
  // Names in the file that aren't among the offered choices are shown as plain tags without a
  // button. Toggling another tool removes or appends just that one name, so these stay in the list
  // and are saved again. Object.hasOwn keeps a name such as "toString" from passing as a choice
  // through the prototype.
  const others = tools.filter(name => !Object.hasOwn(agentToolChoices, name))
  return (
    <Field
      label={translate('能用的工具')}
      aside={<small>{translate(tools.length > 0 ? '只用选中的' : '都不选：和通用子智能体一样，全部都能用')}</small>}
    >
      <div className="kind-tools">
        {Object.entries(agentToolChoices).map(([name, label]) => {
          const on = tools.includes(name)
          return (
            <button
              key={name}
              type="button"
              className={classNames('kind-tool', on && 'on')}
              aria-pressed={on}
              disabled={readOnly}
              onClick={() => change({ tools: on ? tools.filter(tool => tool !== name) : [...tools, name] })}
            >
              {on ? <CheckIcon weight="bold" /> : <AddIcon weight="bold" />}
              {translate(label)}
            </button>
          )
        })}
        {others.map((name, i) => (
          <code key={i} className="kind-tool on">
            {name}
          </code>
        ))}
      </div>
    </Field>
  )
}

/**
 * The step limit is held as text with up to four digits: "1a2,345" loses its other characters to
 * become "12345", then is cut to "1234". An empty text stands for no limit.
 */
function ModelFields({ form, readOnly, change }: FieldsProps) {
  const models = useAgentModels()
  // The setter is left out on purpose: useState keeps the form of the first render, while `form`
  // moves on with each choice.
  const [first] = useState(form) // what the file named stays on offer after another choice
  return (
    <div className="item-fields">
      <Field label={translate('模型@@one')}>
        <Choice
          readOnly={readOnly}
          value={form.model}
          options={modelChoices(models, first.model)}
          onChange={model => change({ model })}
        />
      </Field>
      <Field label={translate('思考深度')}>
        <Choice
          readOnly={readOnly}
          value={form.effort}
          options={agentEffortChoices(first.effort)}
          onChange={effort => change({ effort })}
        />
      </Field>
      <Field label={translate('最多几步')}>
        <TextInput
          inputMode="numeric"
          value={form.maxTurns}
          readOnly={readOnly}
          placeholder={translate('不限')}
          onChange={typed => change({ maxTurns: typed.replace(/\D/g, '').slice(0, 4) })}
        />
      </Field>
    </div>
  )
}

/**
 * Memory goes through Choice, which turns into plain text when read only; the two switches are
 * disabled instead.
 */
function HabitRows({ form, readOnly, change }: FieldsProps) {
  return (
    <div>
      <SettingRow
        label={translate('记忆')}
        hint={translate('它自己的一份记忆（MEMORY.md），跨对话保留：每次开始时读，边做边记下以后用得上的东西')}
      >
        <Choice
          readOnly={readOnly}
          value={form.memory}
          options={memoryChoices()}
          onChange={memory => change({ memory })}
        />
      </SettingRow>
      <SettingRow
        label={translate('在单独的 git worktree 里改')}
        hint={translate(
          '打开的文件夹是 git 仓库时，它在一份单独的副本（新分支）上改，不动你的文件；没改什么就自动清理',
        )}
      >
        <Switch checked={form.worktree} disabled={readOnly} onChange={worktree => change({ worktree })} />
      </SettingRow>
      <SettingRow
        label={translate('总在后台运行')}
        hint={translate('派出后模型不等它，接着做别的；它做完了结果自动交回')}
      >
        <Switch checked={form.background} disabled={readOnly} onChange={background => change({ background })} />
      </SettingRow>
    </div>
  )
}

interface ChoiceProps<Value> {
  readOnly: boolean
  value: Value
  options: SelectOption<Value>[]
  onChange(value: Value): void
}

/**
 * Taking readOnly out first leaves Select with just the props it shares. The locked form shows the
 * label of the matching option, or the raw value where no option matches, so an unknown value in a
 * file can still be read.
 */
function Choice<Value extends string>({ readOnly, ...select }: ChoiceProps<Value>) {
  if (!readOnly) return <Select {...select} />
  return (
    <p className="kind-value ell">
      {select.options.find(({ value }) => value === select.value)?.label ?? select.value}
    </p>
  )
}
