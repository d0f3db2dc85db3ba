import { displayPath, useWorkspaceFolders } from './paths'
import './steps.css'

/** A path from its open folder on. Where room is short its folders give way; the name of the file stays. */
export function PathText({ path }: { path: string }) {
  const shown = displayPath(path, useWorkspaceFolders())
  const name = shown.search(/[^\\/]*[\\/]?$/)
  return (
    <span className="path">
      <span className="ell">{shown.slice(0, name)}</span>
      <span className="ell">{shown.slice(name)}</span>
    </span>
  )
}
