/** What the form shows for a recommended server. */
import { translate } from '../../../shared/texts/translate'
import { OutsideLink } from '../../content/OutsideLink'
import { Button } from '../../kit/Button'
import { Field } from '../../kit/forms/Field'
import { TextInput } from '../../kit/forms/TextInput'
import { IconButton } from '../../kit/IconButton'
import { AddIcon, CloseIcon, FolderIcon } from '../../kit/icons'
import { pickFolders } from '../../state'
import type { McpPreset, McpPresetField } from './mcp-presets'

export function PresetIntro({ preset, lacksNode }: { preset: McpPreset; lacksNode: boolean }) {
  return (
    <>
      <p className="mcp-note mcp-intro">
        <preset.icon />
        {translate(preset.desc)}
      </p>
      {preset.needs && lacksNode && (
        <p className="mcp-note mcp-warning">
          {translate('这台电脑上还没有 Node.js，这个服务要用它来运行。')}{' '}
          <OutsideLink url="https://nodejs.org/en/download" text={translate('下载 Node.js')} />
        </p>
      )}
    </>
  )
}

interface ValueProps {
  value: string
  onChange(text: string): void
}

export function PresetField({ field, ...control }: ValueProps & { field: McpPresetField }) {
  const { label, kind, placeholder = '', optional, help } = field
  return (
    <Field
      label={
        <>
          {translate(label)} {optional && <span className="tag">{translate('可选')}</span>}
        </>
      }
      aside={help && <OutsideLink url={help.url} text={translate(help.text)} />}
    >
      {kind === 'folders' ? (
        <FolderList {...control} />
      ) : (
        <TextInput
          {...control}
          type={kind === 'secret' ? 'password' : 'text'}
          autoComplete="off"
          spellCheck={false}
          placeholder={translate(placeholder)}
        />
      )}
    </Field>
  )
}

function FolderList({ value, onChange }: ValueProps) {
  const folders = value.split('\n').filter(Boolean)
  const change = (next: string[]) => onChange([...new Set(next)].join('\n'))
  return (
    <>
      {folders.map(folder => (
        <div key={folder} className="mcp-folder">
          <FolderIcon />
          <span className="ell">{folder}</span>
          <IconButton
            size="sm"
            tip={translate('移除')}
            of={folder}
            onClick={() => change(folders.filter(other => other !== folder))}
          >
            <CloseIcon />
          </IconButton>
        </div>
      ))}
      <Button size="sm" onClick={async () => change([...folders, ...(await pickFolders())])}>
        <AddIcon />
        {translate('选择文件夹')}
      </Button>
    </>
  )
}
