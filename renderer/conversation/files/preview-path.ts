import { baseName } from '../../content/steps/paths'
import { togglePreview } from '../../state'

/** Shows a file of an open folder beside the chat, or takes it away again. */
export function previewPath(path: string): void {
  togglePreview({ path, name: baseName(path) })
}
