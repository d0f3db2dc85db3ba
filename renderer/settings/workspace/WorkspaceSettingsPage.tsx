/*
 * Lays out the settings of the workspace: allowed folders, approval mode, running commands,
 * checking after changes, and backups. The page reads one slice of the settings and writes single
 * fields back with `patchSettings`; it holds no copy of its own, so the controls show what the
 * settings say. The folder list goes through its own state functions, and the backup section loads
 * its own data.
 */
import { translate } from '../../../shared/texts/translate'
import { baseName } from '../../content/steps/paths'
import { Button } from '../../kit/Button'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { IconButton } from '../../kit/IconButton'
import { AddIcon, CloseIcon, FolderIcon, OpenOutsideIcon } from '../../kit/icons'
import { allowFolders, isWindows, patchSettings, pickFolders, removeWorkspaceFolder, revealFolder } from '../../state'
import { useSettings } from '../use-settings'
import { ApprovalCards } from './ApprovalCards'
import { BackupSection } from './BackupSection'
import './WorkspaceSettingsPage.css'

/** What the model may do on this computer's disk. */
export function WorkspaceSettingsPage() {
  // `commands` does two jobs: it is the state of its own switch, and it picks the hint of the
  // checking switch, so turning commands on changes both rows. `verify` is compared with false, so
  // a value that was never set shows as on, and only a stored false shows as off.
  const { folders, mode, commands, verify } = useSettings(settings => settings.workspace)
  return (
    <>
      <FolderSection folders={folders} />
      <section className="s-section">
        <h4>{translate('审批方式')}</h4>
        <p className="s-desc">
          {translate(
            '模型想要改动文件或运行命令时，要不要先问你。读取只在可能保密时会问：存着密钥的文件，和你电脑或网络里的地址。',
          )}
        </p>
        <ApprovalCards value={mode} onChange={value => patchSettings('workspace', { mode: value })} />
      </section>
      <SettingsSection title={translate('运行命令@@section')}>
        <SettingRow label={translate('允许运行命令和脚本')} hint={translate(isWindows() ? powerShellHint : shellHint)}>
          <Switch checked={commands} onChange={on => patchSettings('workspace', { commands: on })} />
        </SettingRow>
      </SettingsSection>
      <SettingsSection title={translate('自动检查')}>
        <SettingRow label={translate('改完文件后自动检查')} hint={translate(commands ? testsHint : syntaxHint)}>
          <Switch checked={verify !== false} onChange={on => patchSettings('workspace', { verify: on })} />
        </SettingRow>
      </SettingsSection>
      <BackupSection />
    </>
  )
}

/**
 * The hints are plain texts that go through `translate` while the page renders, not once when the
 * module loads. They may stand below the component because it reads them only when it is drawn.
 */
const powerShellHint =
  '模型可以在文件夹里用 PowerShell 运行命令，例如 python、pip、git、npm，用来运行和测试代码。命令能做的事比读写文件多得多，建议配合「需要审批」使用。'
const shellHint =
  '模型可以在文件夹里运行终端命令，例如 python、git、npm。命令能做的事比读写文件多得多，建议配合「需要审批」使用。'
/**
 * Shown while commands are allowed, since running the tests of a project needs them.
 */
const testsHint =
  '任务结束前，Tavrin 会运行项目的测试（package.json 里的 test、pytest，或 AGENTS.md 里写的测试命令）；没有测试就检查改过的文件有没有语法错误。检查通过不额外花 token，发现问题才让模型接着修。'
/**
 * Shown while commands are off: checking then covers syntax alone, and the text says what allowing
 * commands would add.
 */
const syntaxHint =
  '任务结束前，Tavrin 会检查改过的文件（JSON、JavaScript、Python）有没有语法错误。检查通过不额外花 token，发现问题才让模型接着修。打开「允许运行命令和脚本」后，还会运行项目的测试。'

/**
 * The path is both the key of a row and what its two buttons act on, so a path must stand in
 * `folders` only once. The last row is drawn in either case: an empty list adds its note there,
 * beside the button for adding. That button waits for `pickFolders` and gives the result to
 * `allowFolders` as it is.
 */
function FolderSection({ folders }: { folders: string[] }) {
  return (
    <SettingsSection
      title={translate('授权的文件夹')}
      desc={translate(
        '只有这些文件夹（包括里面的子文件夹）可以交给模型使用。聊天时点输入框下方的文件夹按钮，勾选这次对话要用的文件夹。',
      )}
    >
      {folders.map(folder => (
        <div key={folder} className="s-row allowed-folder">
          <FolderIcon />
          <div className="s-row-text">
            <span className="s-label">{baseName(folder)}</span>
            <span className="s-hint">{folder}</span>
          </div>
          <div className="s-control">
            <IconButton
              size="sm"
              tip={translate('在资源管理器中打开')}
              of={folder}
              onClick={() => void revealFolder(folder)}
            >
              <OpenOutsideIcon />
            </IconButton>
            <IconButton size="sm" tip={translate('取消授权')} of={folder} onClick={() => removeWorkspaceFolder(folder)}>
              <CloseIcon />
            </IconButton>
          </div>
        </div>
      ))}
      <div className="s-row">
        {folders.length === 0 && <span className="s-row-text s-hint">{translate('还没有授权任何文件夹。')}</span>}
        <Button size="sm" onClick={async () => allowFolders(await pickFolders())}>
          <AddIcon />
          {translate('添加文件夹')}
        </Button>
      </div>
    </SettingsSection>
  )
}
