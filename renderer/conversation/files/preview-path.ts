import { baseName } from '../../content/steps/paths'
import { byOnePress } from '../../kit/one-press'
import { togglePreview } from '../../state'

/** What a button does that shows a file of an open folder beside the chat, or takes it away again. */
export function previewPath(path: string) {
  return byOnePress(() => togglePreview({ path, name: baseName(path) }))
}
