/*
 * Draws a folder, open or closed, on a coloured patch. The patch outgrows the given size: 16 makes
 * a 22 pixel patch with a 14 pixel folder.
 */
import { ProjectIcon as ClosedFolder, ProjectOpenIcon as OpenFolder } from '../kit/icons'
import './ProjectIcon.css'

/** A folder on a patch of the project's colour. */
export function ProjectIcon({ color, open = false, size = 16 }: { color: string; open?: boolean; size?: number }) {
  const Folder = open ? OpenFolder : ClosedFolder
  return (
    <span className="project-icon" style={{ '--c': color, width: size + 6, height: size + 6 }} aria-hidden>
      <Folder size={size - 2} weight="fill" />
    </span>
  )
}
