/*
 * Lists in a popover where a conversation can be moved. The entries are made on each render from
 * the projects in the store's settings. A choice of a project, or of none, goes through `move`,
 * which waits for `moveToProject` before it shows a toast.
 */
import { translate } from '../../shared/texts/translate'
import { AddIcon, LeaveProjectIcon } from '../kit/icons'
import { Menu, type MenuEntry } from '../kit/layers/Menu'
import { Popover } from '../kit/layers/Popover'
import { moveToProject, openProjectEditor, showToast, useStore } from '../state'
import { ProjectIcon } from './ProjectIcon'
import './MoveToProjectMenu.css'

interface MoveToProjectMenuProps {
  anchor: Element | null
  open: boolean
  onClose(): void
  convId: string
  /** The project that the conversation is in. */
  current?: string
}

/** Where a conversation could go: into each project, a new one, or out of its own. */
export function MoveToProjectMenu({ anchor, open, onClose, convId, current }: MoveToProjectMenuProps) {
  const projects = useStore(({ settings }) => settings?.projects) ?? []
  // A null `projectId` takes the conversation out of its project. `done` is shown only if the
  // answer is truthy.
  const move = async (projectId: string | null, done: string) => {
    if (await moveToProject([convId], projectId)) showToast(done, 'success')
  }
  // The project that it is in has a check mark and no `onClick`, so choosing it moves nothing.
  const choices = projects.map(
    ({ id, name, color }): MenuEntry => ({
      label: name,
      icon: <ProjectIcon color={color} size={14} />,
      checked: id === current,
      onClick: id === current ? undefined : () => void move(id, translate('已移到「{0}」', name)),
    }),
  )
  const items: MenuEntry[] = [
    ...(choices.length > 0 ? choices : [{ label: translate('还没有项目'), disabled: true }]),
    { divider: true },
    { label: translate('新建项目…'), icon: <AddIcon />, onClick: () => openProjectEditor() },
  ]
  // Looks for the project itself, so a `current` that is no longer in the list gives no entry for
  // leaving.
  if (projects.some(({ id }) => id === current)) {
    items.push({
      label: translate('移出项目'),
      icon: <LeaveProjectIcon />,
      onClick: () => void move(null, translate('已移出项目')),
    })
  }
  return (
    <Popover className="move-menu" anchor={anchor} open={open} onClose={onClose}>
      <h3>{translate('移到项目')}</h3>
      <Menu items={items} onClose={onClose} />
    </Popover>
  )
}
