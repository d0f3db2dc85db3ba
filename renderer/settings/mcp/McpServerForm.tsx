import { useEffect, useMemo, useRef, useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { OutsideLink } from '../../content/OutsideLink'
import { classNames } from '../../kit/class-names'
import { Field } from '../../kit/forms/Field'
import { FormButtons } from '../../kit/forms/FormButtons'
import { ItemForm } from '../../kit/forms/ItemCard'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { TextArea } from '../../kit/forms/TextArea'
import { TextInput } from '../../kit/forms/TextInput'
import { useKeptForm } from '../../kit/forms/use-kept-form'
import { RightIcon } from '../../kit/icons'
import { showToast } from '../../state'
import { PresetField, PresetIntro } from './PresetFields'
import {
  type McpFormTarget,
  parseMcpImportText,
  type ServerTexts,
  serverTextsOf,
  submitServerForm,
} from './server-form'

interface McpServerFormProps {
  target: McpFormTarget
  lacksNode: boolean
  onDone(): void
}

/** Ties a control to one of the form's texts. */
type Bind = (key: Exclude<keyof ServerTexts, 'kind'>) => { value: string; onChange(text: string): void }

const kinds = [
  { value: 'stdio', label: '本机程序' },
  { value: 'http', label: '远程地址' },
  { value: 'json', label: '粘贴配置' },
] as const

/** Adds a server or changes one. Nothing counts before its button is pressed. */
export function McpServerForm({ target, lacksNode, onDone }: McpServerFormProps) {
  const { cfg, rec } = target
  const { form: texts, change, drop } = useKeptForm(`server ${cfg?.id ?? rec?.id ?? 'new'}`, () => serverTextsOf(cfg))
  const pasted = useMemo(() => parseMcpImportText(texts.pasted).map(({ name }) => name), [texts.pasted])
  const nameField = useRef<HTMLInputElement>(null)
  useEffect(() => nameField.current?.focus({ preventScroll: true }), []) // the form scrolls into view by itself
  const { kind } = texts
  const bind: Bind = key => ({ value: texts[key], onChange: text => change({ [key]: text }) })
  const leave = () => {
    drop()
    onDone()
  }
  const submit = () => {
    const trouble = submitServerForm(target, texts)
    if (trouble) showToast(trouble, 'error')
    else leave()
  }
  const actions = (
    <FormButtons
      size="sm"
      saveText={translate(cfg ? '保存' : '添加')}
      valid={kind !== 'json' || pasted.length > 0}
      onSave={submit}
      onCancel={leave}
    />
  )
  return (
    <ItemForm aside={rec && <OutsideLink url={rec.link} text={translate('说明')} />} actions={actions}>
      {rec && <PresetIntro preset={rec} lacksNode={lacksNode} />}
      {!cfg && !rec && (
        <SegmentedControl
          className="mcp-kinds"
          value={kind}
          options={kinds.map(({ value, label }) => ({ value, label: translate(label) }))}
          onChange={chosen => change({ kind: chosen })}
        />
      )}
      {kind !== 'json' && (
        <Field label={translate('名称')}>
          <TextInput {...bind('name')} ref={nameField} placeholder={translate(rec?.name ?? '起个名字，比如 GitHub')} />
        </Field>
      )}
      {rec?.field && <PresetField field={rec.field} {...bind('value')} />}
      {!rec && kind === 'stdio' && <ProgramFields bind={bind} />}
      {kind === 'http' && <AddressFields bind={bind} />}
      {kind === 'json' && <PastedField bind={bind} names={pasted} />}
    </ItemForm>
  )
}

function ProgramFields({ bind }: { bind: Bind }) {
  const [startsOpen] = useState(() => bind('env').value !== '' || bind('cwd').value !== '')
  return (
    <>
      <Field label={translate('命令')}>
        <TextArea {...bind('line')} mono rows={1} placeholder="npx -y @playwright/mcp@latest" />
      </Field>
      <details className="mcp-fold" open={startsOpen}>
        <summary>
          <RightIcon weight="bold" />
          {translate('环境变量和工作目录')}
        </summary>
        <Field label={translate('环境变量')}>
          <TextArea {...bind('env')} mono placeholder="API_KEY=…" />
        </Field>
        <Field label={translate('工作目录')}>
          <TextInput {...bind('cwd')} spellCheck={false} placeholder={translate('不填就是用户文件夹')} />
        </Field>
      </details>
    </>
  )
}

function AddressFields({ bind }: { bind: Bind }) {
  return (
    <>
      <Field label={translate('地址')}>
        <TextInput {...bind('url')} spellCheck={false} placeholder="https://example.com/mcp" />
      </Field>
      <Field label={translate('请求头')} aside={<small>{translate('可选，一行一个')}</small>}>
        <TextArea {...bind('headers')} mono placeholder="Authorization: Bearer …" />
      </Field>
    </>
  )
}

const pastedExample = `{
  "mcpServers": {
    "playwright": { "command": "npx", "args": ["-y", "@playwright/mcp@latest"] }
  }
}`

function PastedField({ bind, names }: { bind: Bind; names: string[] }) {
  const control = bind('pasted')
  const found = names.length > 0 && translate('认出 {0} 个服务：{1}', names.length, names.join(translate('、')))
  return (
    <Field
      label={translate('配置')}
      aside={<small>{translate('Claude Desktop、Cursor 等的 mcpServers JSON')}</small>}
      hint={
        control.value.trim() && (
          <span role="status" className={classNames(!found && 'mcp-warning')}>
            {found || translate('还没认出服务')}
          </span>
        )
      }
    >
      <TextArea {...control} mono rows={6} placeholder={pastedExample} />
    </Field>
  )
}
