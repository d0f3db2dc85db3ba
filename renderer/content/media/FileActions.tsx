/*
 * Renders two small icon buttons that hand the same `src` and `name` to `openFile` or `saveFile`.
 */
import { translate } from '../../../shared/texts/translate'
import { IconButton } from '../../kit/IconButton'
import { DownloadIcon, OpenOutsideIcon } from '../../kit/icons'
import { openFile } from './open-file'
import { saveFile } from './save-file'

/** The two ways to take a file out of the window. */
export function FileActions({ src, name }: { src: string; name: string }) {
  // A fragment adds no element of its own, so the parent lays out both buttons directly.
  return (
    <>
      <IconButton tip={translate('用系统程序打开')} size="sm" onClick={() => openFile(src, name)}>
        <OpenOutsideIcon />
      </IconButton>
      <IconButton tip={translate('另存为')} size="sm" onClick={() => saveFile(src, name)}>
        <DownloadIcon />
      </IconButton>
    </>
  )
}
