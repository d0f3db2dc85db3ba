/*
 * Draws one model of a service as a line of controls, with room below for the editor of its
 * context window or its API. Which panel is open belongs to the parent: the row gets it as a prop
 * and asks for changes through onOpen. Edits from the line and from both editors go to the store
 * as partial patches, and come back to the row in its model prop.
 */
import { memo } from 'react'
import { formatInteger } from '../../../shared/basics/format'
import { formatTokenCount, resolveContextWindow } from '../../../shared/models/context-window'
import { isChatModel } from '../../../shared/models/model-kinds'
import type { ModelEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { ModelEnd } from '../../content/ModelEnd'
import { contextSourceLabels } from '../../content/power/labels'
import { classNames } from '../../kit/class-names'
import { Switch } from '../../kit/forms/Switch'
import { IconButton } from '../../kit/IconButton'
import { ApiIcon, CloseIcon, ImageIcon } from '../../kit/icons'
import { Collapse } from '../../kit/motion/Collapse'
import { useLingerValue } from '../../kit/motion/use-linger'
import { useScrollIntoView } from '../../kit/use-scroll-into-view'
import { patchModel, patchProvider } from '../../state'
import { ModelApiEditor } from './api/ModelApiEditor'
import { ContextWindowEditor } from './ContextWindowEditor'

/** What is known of a model can be changed below its row, one thing at a time. */
export interface OpenPanel {
  /**
   * With the panel, this forms a single value for the whole list, so opening a panel in one row
   * closes the one in another.
   */
  modelId: string
  panel: 'context' | 'api'
}

interface ModelRowProps {
  providerId: string
  /** The model's service runs on this computer. */
  local: boolean
  model: ModelEntry
  /**
   * Null when this row has nothing open, even if another row has.
   */
  open: OpenPanel['panel'] | null
  onOpen(open: OpenPanel | null): void
}

/**
 * The memo compares props one by one, so in a long list a change to one model needn't redraw the
 * other rows. That works only while the parent passes a stable onOpen and unchanged model objects;
 * an inline callback would undo it.
 */
export const ModelRow = memo(function ModelRow({ providerId, local, model, open, onOpen }: ModelRowProps) {
  // An api other than 'auto' keeps its button lit with the panel closed, so a model with its own
  // setting can be spotted in the list.
  const { id, enabled, vision, api = 'auto' } = model
  // When the panel closes, open is null at once. The lingering value still names the last panel
  // for a while, so Collapse has content to show as it shuts.
  const drawn = useLingerValue(open, 420)
  // Clicking the button of the open panel closes it; with 'context' open, a click for 'api' swaps
  // the panels without closing in between.
  const toggle = (panel: OpenPanel['panel']) => onOpen(open === panel ? null : { modelId: id, panel })
  // Also handed to both editors as onChange. The picture button sends visionSet along with vision,
  // just as the findings of a probe do.
  const patch = (changes: Partial<ModelEntry>) => patchModel(providerId, id, changes)
  return (
    <div ref={useScrollIntoView(open !== null)} className="provider-model">
      <div className="provider-model-line">
        <Switch size="sm" checked={enabled} aria-label={id} onChange={on => patch({ enabled: on })} />
        <code className="ell" title={id}>
          {id}
        </code>
        <ModelEnd model={model} />
        {isChatModel(model) && (
          <ContextWindowChip model={model} local={local} open={open === 'context'} onClick={() => toggle('context')} />
        )}
        <IconButton
          size="sm"
          active={open === 'api' || api !== 'auto'}
          aria-expanded={open === 'api'}
          tip={translate('接口：怎么调用这个模型')}
          onClick={() => toggle('api')}
        >
          <ApiIcon />
        </IconButton>
        <IconButton
          size="sm"
          active={vision}
          aria-pressed={vision}
          tip={vision ? translate('支持图片（点击关闭）') : translate('不支持图片（点击开启）')}
          onClick={() => patch({ vision: !vision, visionSet: true })}
        >
          <ImageIcon />
        </IconButton>
        <IconButton
          size="sm"
          tip={translate('移除')}
          of={id}
          onClick={() =>
            patchProvider(providerId, ({ models }) => ({ models: models.filter(other => other.id !== id) }))
          }
        >
          <CloseIcon />
        </IconButton>
      </div>
      <Collapse open={open !== null}>
        {drawn === 'context' && <ContextWindowEditor model={model} local={local} onChange={patch} />}
        {drawn === 'api' && <ModelApiEditor providerId={providerId} model={model} onChange={patch} />}
      </Collapse>
    </div>
  )
})

interface ContextWindowChipProps {
  model: ModelEntry
  local: boolean
  open: boolean
  onClick(): void
}

/** How much a model reads at once. A guess looks like one. */
function ContextWindowChip({ model, local, open, onClick }: ContextWindowChipProps) {
  // Worked out from the model prop on each draw, so a value entered in the editor below appears
  // here as soon as the patched model arrives. The source is both a CSS class and the key of the
  // tooltip's label.
  const { tokens, from } = resolveContextWindow(model, local)
  return (
    <button
      type="button"
      aria-expanded={open}
      className={classNames('context-chip', from, open && 'open')}
      data-tip={translate('上下文窗口：{0} tokens（{1}）', formatInteger(tokens), translate(contextSourceLabels[from]))}
      onClick={onClick}
    >
      {formatTokenCount(tokens)}
    </button>
  )
}
