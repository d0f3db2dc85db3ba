/*
 * Draws the editor's top row: tools, brush size, undo, redo, clear and close. It holds no state of
 * its own; what is chosen goes back through the setters and `change`. Whether undo and redo are
 * possible is read from the layer while rendering. The layer changes in place, so the owner must
 * render again after each change or these buttons go stale.
 */
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { Slider } from '../kit/forms/Slider'
import { IconButton } from '../kit/IconButton'
import {
  BoxIcon,
  BrushIcon,
  CloseIcon,
  DeleteIcon,
  EditIcon,
  EraserIcon,
  type Icon,
  RetryIcon,
  UndoIcon,
} from '../kit/icons'
import { modKeyLabel } from '../state'
import type { MarkLayer, MarkTool } from './mark-layer'
import { brushSizes, type EditorControls } from './use-editor-keys'

/**
 * The editor passes these same controls to its keyboard hook, so buttons and keys act alike.
 */
interface EditorHeadProps extends EditorControls {
  /** Missing while the picture is loaded. */
  layer: MarkLayer | undefined
  /**
   * The editor hands in a close that keeps the marks; its cancel button is what drops them.
   */
  onClose(): void
}

/**
 * Tips are translated when rendered, as this table is built just once, when the module loads.
 */
const tools: { tool: MarkTool; tip: string; icon: Icon }[] = [
  { tool: 'brush', tip: '画笔  B', icon: BrushIcon },
  { tool: 'box', tip: '框选  R', icon: BoxIcon },
  { tool: 'eraser', tip: '橡皮  E', icon: EraserIcon },
]

/**
 * Without a layer undo, redo and clear are disabled, while tool and size can already be chosen.
 * The dot shows a quarter of the brush size but at least 6px: a brush of 48 gives 12px, one of 16
 * gives 6px instead of 4.
 */
export function EditorHead({ tool, setTool, brush, setBrush, change, layer, onClose }: EditorHeadProps) {
  return (
    <header className="editor-head">
      <h2 className="ell">
        <EditIcon />
        {translate('标记要修改的区域')}
      </h2>
      {tools.map(({ tool: own, tip, icon: ToolIcon }) => (
        <IconButton
          key={own}
          tip={translate(tip)}
          active={own === tool}
          aria-pressed={own === tool}
          onClick={() => setTool(own)}
        >
          <ToolIcon />
        </IconButton>
      ))}
      <div className={classNames('editor-size', tool === 'box' && 'idle')} data-tip={translate('笔刷大小  [ ]')}>
        <i style={{ '--dot': `${Math.max(6, brush / 4)}px` }} />
        <Slider {...brushSizes} value={brush} label={translate('笔刷大小  [ ]')} onChange={setBrush} />
      </div>
      <IconButton
        tip={translate('撤销  {0}+Z', modKeyLabel())}
        disabled={!layer?.canUndo}
        onClick={() => change('undo')}
      >
        <UndoIcon />
      </IconButton>
      <IconButton tip={translate('重做')} disabled={!layer?.canRedo} onClick={() => change('redo')}>
        <RetryIcon />
      </IconButton>
      <IconButton tip={translate('清除标记')} disabled={!layer} onClick={() => change('clear')}>
        <DeleteIcon />
      </IconButton>
      <IconButton tip={translate('关闭  Esc')} onClick={onClose}>
        <CloseIcon />
      </IconButton>
    </header>
  )
}
