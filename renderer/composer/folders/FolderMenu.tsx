/*
 * Draws the folder menu: a row with a tick for each folder in the workspace settings, a button
 * that adds more, the approval mode and the switch for commands. Ticks go through
 * setCurrentFolders and concern the conversation at hand, whereas mode and commands are written to
 * the workspace settings with patchSettings. No choice is held in local state: a press changes the
 * store, and the result comes back through `workspace` and the `open` prop.
 */
import type { WorkspaceSettings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { approvalModes } from '../../content/approval-modes'
import { baseName, parentPath, truncateStart } from '../../content/steps/paths'
import { classNames } from '../../kit/class-names'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { Switch } from '../../kit/forms/Switch'
import { AddIcon, FolderIcon, SettingsIcon } from '../../kit/icons'
import { walkMenu } from '../../kit/layers/Menu'
import { GlideHighlight } from '../../kit/motion/GlideHighlight'
import { chooseFolders, isWindows, openSettings, patchSettings, setCurrentFolders, useStore } from '../../state'
import './FolderMenu.css'

interface FolderMenuProps {
  /** The folders open in this conversation. */
  open: string[]
  /**
   * Called on the way to the settings page. Ticking a folder does not call it, so several can be
   * changed in one go.
   */
  onClose(): void
}

/** Opens and closes folders for the conversation, and says how freely the model may work in them. */
export function FolderMenu({ open, onClose }: FolderMenuProps) {
  const workspace = useStore(({ settings }) => settings?.workspace)
  if (!workspace) return null
  // Builds a new array in both cases and leaves the prop untouched. A newly ticked folder goes to
  // the end: with a and b open, pressing a gives [b], and pressing it again gives [b, a].
  const flip = (folder: string) =>
    setCurrentFolders(open.includes(folder) ? open.filter(other => other !== folder) : [...open, folder])
  return (
    <>
      <header className="folder-head">
        <h3>{translate('本地文件夹')}</h3>
        <p>{translate('勾选的文件夹，模型可以在里面读写文件')}</p>
      </header>
      <div className="menu folder-list" role="menu" onKeyDown={walkMenu}>
        {workspace.folders.map(folder => (
          <FolderRow key={folder} folder={folder} checked={open.includes(folder)} onClick={() => flip(folder)} />
        ))}
        <button type="button" role="menuitem" className="menu-item" onClick={() => void chooseFolders()}>
          <span className="menu-icon">
            <AddIcon />
          </span>
          {translate('添加文件夹…')}
        </button>
        <GlideHighlight item=".menu-item" />
      </div>
      <footer className="folder-foot">
        <hr className="menu-divider" />
        <Freedom workspace={workspace} />
        <hr className="menu-divider" />
        <button
          type="button"
          className="menu-item folder-manage"
          onClick={() => {
            // The menu closes first, so that it doesn't stay open once the settings appear.
            onClose()
            openSettings('workspace')
          }}
        >
          <span className="menu-icon">
            <SettingsIcon />
          </span>
          {translate('管理文件夹和备份')}
        </button>
      </footer>
    </>
  )
}

/**
 * Shows the folder's base name and under it the parent's path with a limit of 44, since two
 * folders in different places may share a name. The tooltip has the path in full.
 */
function FolderRow({ folder, checked, onClick }: { folder: string; checked: boolean; onClick(): void }) {
  return (
    <button
      type="button"
      role="menuitemcheckbox"
      aria-checked={checked}
      className="menu-item"
      data-tip={folder}
      onClick={onClick}
    >
      <span className="menu-icon">
        <FolderIcon />
      </span>
      <span className="menu-label">
        {baseName(folder)}
        <small>{truncateStart(parentPath(folder), 44)}</small>
      </span>
      <span className={classNames('check', checked && 'on')} />
    </button>
  )
}

/** When the model asks, and whether it may run commands. It holds for every conversation. */
function Freedom({ workspace }: { workspace: WorkspaceSettings }) {
  const { commands } = workspace
  // A stored mode that matches no entry is shown as the first one, but nothing is written until
  // the user picks. The lookup may also yield undefined as far as the types know, hence the checks
  // of `mode` below.
  const mode = approvalModes.find(({ value }) => value === workspace.mode) ?? approvalModes[0]

  // Still the source text, not a translation: translate gets it below, and only while commands are
  // allowed.
  const shell = isWindows() ? '通过 PowerShell 运行，例如 python main.py' : '通过终端运行'
  return (
    <div className="folder-freedom">
      <h3>{translate('审批方式')}</h3>
      <SegmentedControl
        value={mode?.value ?? ''}
        options={approvalModes.map(({ value, label }) => ({ value, label: translate(label) }))}
        onChange={value =>
          patchSettings('workspace', { mode: approvalModes.find(entry => entry.value === value)?.value })
        }
      />
      {mode && (
        <p key={mode.value} className={classNames('folder-mode', mode.value === 'full' && 'warns')}>
          {translate(mode.desc)}
        </p>
      )}
      <div className="folder-commands">
        <span>
          {translate('允许运行命令和脚本')}
          <small>{translate(commands ? shell : '关闭时模型只能读写文件')}</small>
        </span>
        <Switch
          size="sm"
          checked={commands}
          aria-label={translate('允许运行命令和脚本')}
          onChange={checked => patchSettings('workspace', { commands: checked })}
        />
      </div>
    </div>
  )
}
