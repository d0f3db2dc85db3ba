import { memo } from 'react'
import type { ModelEntry } from '../../../shared/providers'
import { translate } from '../../../shared/texts/translate'
import { Collapse } from '../../kit/Collapse'
import { IconButton } from '../../kit/IconButton'
import { CloseIcon, ImageIcon } from '../../kit/icons'
import { Switch } from '../../kit/Switch'
import { useLinger } from '../../kit/use-linger'
import { ContextWindowChip } from './ContextWindowChip'
import { ContextWindowEditor } from './ContextWindowEditor'
import { patchModel, patchProvider } from './edit-providers'
import { isChatModel } from './model-list'

interface ModelRowProps {
  providerId: string
  /** Its service runs on this computer. */
  local: boolean
  model: ModelEntry
  /** What is known of it can be changed below the row. */
  open: boolean
  onOpen(modelId: string | null): void
}

export const ModelRow = memo(function ModelRow({ providerId, local, model, open, onOpen }: ModelRowProps) {
  const { id, enabled, vision } = model
  const drawn = useLinger(open, 420)
  const patch = (changes: Partial<ModelEntry>) => patchModel(providerId, id, changes)
  return (
    <div className="provider-model">
      <div className="provider-model-line">
        <Switch size="sm" checked={enabled} aria-label={id} onChange={on => patch({ enabled: on })} />
        <code className="ell" title={id}>
          {id}
        </code>
        {isChatModel(model) && (
          <ContextWindowChip model={model} local={local} open={open} onClick={() => onOpen(open ? null : id)} />
        )}
        <IconButton
          size="sm"
          active={vision}
          aria-pressed={vision}
          tip={vision ? translate('支持图片（点击关闭）') : translate('不支持图片（点击开启）')}
          onClick={() => patch({ vision: !vision })}
        >
          <ImageIcon />
        </IconButton>
        <IconButton
          size="sm"
          tip={translate('移除')}
          onClick={() =>
            patchProvider(providerId, ({ models }) => ({ models: models.filter(other => other.id !== id) }))
          }
        >
          <CloseIcon />
        </IconButton>
      </div>
      <Collapse open={open}>{drawn && <ContextWindowEditor model={model} local={local} onChange={patch} />}</Collapse>
    </div>
  )
})
