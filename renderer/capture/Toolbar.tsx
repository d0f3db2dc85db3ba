/*
 * Offers cancel, copy and send beside the selection, all through one callback that differs just in
 * the mode. Placed measures the bar, and toolbarPlace turns that size into a position.
 */
import type { CaptureMode, Region } from '../../shared/capture'
import { translate } from '../../shared/texts/translate'
import { Button } from '../kit/Button'
import { IconButton } from '../kit/IconButton'
import { CheckIcon, CloseIcon, CopyIcon } from '../kit/icons'
import { Placed } from './Placed'
import { toolbarPlace } from './places'
import type { Size } from './selection'

interface ToolbarProps {
  selection: Region
  page: Size
  onMac: boolean
  /** Ends the capture; without a mode it is cancelled. */
  onFinish(mode?: CaptureMode): void
}

/**
 * The keys named in the tips are handled in useChoosing, so both must change together. That hook
 * also knows the bar by its class name, to leave presses on it alone.
 */
export function Toolbar({ selection, page, onMac, onFinish }: ToolbarProps) {
  return (
    <Placed className="capture-toolbar" place={size => toolbarPlace(selection, size, page)}>
      <IconButton tip={translate('取消  Esc')} onClick={() => onFinish()}>
        <CloseIcon />
      </IconButton>
      <IconButton tip={translate('复制到剪贴板  {0}+C', onMac ? '⌘' : 'Ctrl')} onClick={() => onFinish('copy')}>
        <CopyIcon />
      </IconButton>
      <hr />
      <Button variant="primary" size="sm" data-tip={translate('放进输入框  Enter')} onClick={() => onFinish('send')}>
        <CheckIcon weight="bold" />
        {translate('完成')}
      </Button>
    </Placed>
  )
}
