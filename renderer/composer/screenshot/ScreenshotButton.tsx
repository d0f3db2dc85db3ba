/*
 * Draws a split button: the wide part takes a screenshot, the narrow one opens a menu with the
 * same action and a switch for hiding the window. The switch is kept in the settings, and the tip,
 * the tick and the note under the menu all follow it. The capture reads the setting again from the
 * store, so nothing is passed to it.
 */
import { useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { IconButton } from '../../kit/IconButton'
import { CameraIcon, DownIcon, HideIcon } from '../../kit/icons'
import { Menu, type MenuEntry } from '../../kit/layers/Menu'
import { Popover } from '../../kit/layers/Popover'
import { isMac, patchSettings, useStore } from '../../state'
import { captureScreenshot, prepareCaptureOnHover } from './capture-screenshot'
import './ScreenshotButton.css'

/** Takes a screenshot; its narrow part asks whether the window steps aside for it. */
export function ScreenshotButton() {
  const possible = useStore(state => state.info?.canCapture)
  // Anything but an explicit false counts as hiding, also while the settings are not loaded.
  // captureScreenshot applies the same rule.
  const hideWindow = useStore(state => state.settings?.capture.hideWindow !== false)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [open, setOpen] = useState(false)
  // Stands after the hooks, since React needs them in the same order at every render.
  if (!possible) return null
  const keys = isMac() ? '⌘ ⇧ S' : 'Ctrl Shift S'
  const tip = translate(hideWindow ? '截图（隐藏 Tavrin 窗口）' : '截图（带上 Tavrin 窗口）')
  const capture = () => void captureScreenshot()
  const close = () => setOpen(false)
  const items: MenuEntry[] = [
    { label: translate('截图'), icon: <CameraIcon />, hint: keys, onClick: capture },
    { divider: true },
    {
      label: translate('截图时隐藏 Tavrin 窗口'),
      icon: <HideIcon />,
      checked: hideWindow,
      staysOpen: true,
      // The menu stays open, so the new tick and note show at once.
      onClick: () => patchSettings('capture', { hideWindow: !hideWindow }),
    },
  ]
  // The popover is anchored to the whole control, not to its narrow part. Entering it with the
  // pointer prepares the capture before the click.
  return (
    <div ref={setAnchor} className={classNames('shot-button', open && 'open')} onPointerEnter={prepareCaptureOnHover}>
      <IconButton tip={`${tip}  ${keys}`} aria-label={translate('截图')} onClick={capture}>
        <CameraIcon />
      </IconButton>
      <IconButton
        className="shot-options"
        tip={translate('截图选项')}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <DownIcon weight="bold" />
      </IconButton>
      <Popover anchor={anchor} open={open} onClose={close} placement="top-start" className="shot-menu">
        <Menu items={items} onClose={close} />
        <p>{translate(hideWindow ? '截图前 Tavrin 会先让开，截完再回来' : 'Tavrin 窗口也会出现在截图里')}</p>
      </Popover>
    </div>
  )
}
