/*
 * Shows a chip that names the folders the model may use here and opens a menu to change them. The
 * list comes from the store, passes through allowedOf, and then feeds the label, the tip and the
 * menu alike. The button element is kept in state and not in a ref, so that the popover gets its
 * anchor through a new render once the chip has mounted.
 */
import { memo, useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { baseName } from '../../content/steps/paths'
import { classNames } from '../../kit/class-names'
import { FolderIcon } from '../../kit/icons'
import { Popover } from '../../kit/layers/Popover'
import { allowedOf, chooseFolders, currentConversation, useStore } from '../../state'
import { ToggleChip } from '../ToggleChip'
import { FolderMenu } from './FolderMenu'

/** The folders in which the model can work here. */
export const FolderChip = memo(function FolderChip() {
  const settings = useStore(state => state.settings)
  // An empty list of the conversation's own still counts; only a missing one falls back to the
  // draft's folders.
  const chosen = useStore(state => currentConversation(state)?.folders ?? state.draftFolders)
  const folders = allowedOf(chosen, { settings })
  const [open, setOpen] = useState(false)
  const [button, setButton] = useState<HTMLButtonElement | null>(null)

  const press = async () => {
    // Before the settings have loaded this compares undefined with 0 and is false, so a press then
    // simply toggles.
    const nothingAllowed = settings?.workspace.folders.length === 0
    // With no folder to tick, the press asks for one first, and the menu opens only if something
    // was picked.
    if (nothingAllowed && !open) setOpen((await chooseFolders()).length > 0)
    else setOpen(!open)
  }
  // No folder leaves the label undefined, one gives its base name, and two give the count, "2
  // 个文件夹".
  const [only, ...more] = folders
  const tip = only ? translate('模型可以使用：{0}', folders.join(translate('、'))) : translate('让模型读写本地文件夹')
  return (
    <>
      <ToggleChip
        ref={setButton}
        className={classNames('folder-chip', open && 'open')}
        icon={<FolderIcon />}
        label={only && (more.length ? translate('{0} 个文件夹', folders.length) : baseName(only))}
        on={only !== undefined}
        tip={open ? undefined : tip}
        aria-label={tip}
        aria-expanded={open}
        onClick={press}
      />
      <Popover
        anchor={button}
        open={open}
        onClose={() => setOpen(false)}
        placement="top-start"
        offset={10}
        className="folder-pop"
      >
        <FolderMenu open={folders} onClose={() => setOpen(false)} />
      </Popover>
    </>
  )
})
