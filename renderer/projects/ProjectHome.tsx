/*
 * Draws the head of a project's page: its name, its folders, the instruction files found in them,
 * its default model and its instructions. Most of it is a shortcut, as the settings button, the
 * instructions and the empty folder place all open the project editor. Folders are compared with
 * the current settings, and that result decides both which instruction files are looked up and
 * what a click on a folder does.
 */
import { resolveModelChoice } from '../../shared/models/model-choice'
import { modelLabel } from '../../shared/models/model-labels'
import type { Project } from '../../shared/project'
import { translate } from '../../shared/texts/translate'
import { baseName } from '../content/steps/paths'
import { classNames } from '../kit/class-names'
import { IconButton } from '../kit/IconButton'
import { DoneIcon, FolderIcon, SettingsIcon } from '../kit/icons'
import { allowDroppedFolders, allowedOf, openProjectEditor, revealFolder, useStore } from '../state'
import { useInstructionFiles } from './instruction-files'
import { ProjectIcon } from './ProjectIcon'
import './ProjectHome.css'

/** What every chat of a project begins with. */
export function ProjectHome({ project }: { project: Project }) {
  const { id, name, color, folders, instructions, modelRef } = project
  const settings = useStore(state => state.settings)
  // The project's folders that the settings still leave open to models. The project itself keeps
  // the others, so they can be shown as closed.
  const allowed = allowedOf(folders, { settings })
  // Asks about allowed folders only. A file in a closed folder must not be announced as read.
  const instructionFiles = useInstructionFiles(allowed)
  // Gives a label only when settings are loaded, the project names a model and that choice can be
  // resolved; otherwise no model is shown.
  const model = useStore(({ settings }) => {
    const choice = settings && modelRef && resolveModelChoice(settings, modelRef)
    return choice && modelLabel(choice.model.id, choice.provider.id)
  })
  // Instructions of nothing but spaces count as empty and bring up the invitation.
  const words = instructions.trim()
  const edit = () => openProjectEditor(id)
  return (
    <div className="project-home">
      <h1>
        <ProjectIcon color={color} open size={26} />
        <span className="ell title">{name}</span>
        <IconButton tip={translate('项目设置')} onClick={edit}>
          <SettingsIcon />
        </IconButton>
      </h1>
      <div className="project-facts">
        {folders.map(folder => (
          <FolderButton key={folder} folder={folder} allowed={allowed.includes(folder)} />
        ))}
        {folders.length === 0 && (
          <button type="button" onClick={edit}>
            <FolderIcon />
            {translate('绑定一个文件夹')}
          </button>
        )}
        {instructionFiles.map(({ file }) => (
          <span key={file} data-tip={translate('{0}：每次对话都会读取，模型会按里面的要求工作', file)}>
            <DoneIcon className="project-read" weight="fill" />
            {translate('已读取 {0}', baseName(file))}
          </span>
        ))}
        {model && <span>{model}</span>}
      </div>
      <button type="button" className={classNames('project-words', !words && 'empty')} onClick={edit}>
        {words || translate('添加项目说明：写下背景、要求和习惯，这个项目里的每次对话都会带上它。')}
      </button>
    </div>
  )
}

/** One that the user has closed to models in the settings can be opened to them again. */
function FolderButton({ folder, allowed }: { folder: string; allowed: boolean }) {
  // The label uses the last part of the path, while the tip and the click use the full one.
  const name = baseName(folder)
  return (
    <button
      type="button"
      data-tip={translate(allowed ? '{0} · 点击打开' : '{0} · 点击重新授权', folder)}
      onClick={() => void (allowed ? revealFolder(folder) : allowDroppedFolders([folder]))}
    >
      <FolderIcon />
      <span className="ell">{allowed ? name : translate('{0}（已取消授权）', name)}</span>
    </button>
  )
}
