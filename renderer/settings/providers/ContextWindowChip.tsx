/*
 * Draws a button with a model's context window in short form and the exact number with its source
 * in the tooltip. It has no state: the parent says whether it is open and decides what a click
 * does.
 */
import { formatInteger } from '../../../shared/format'
import { formatTokenCount, resolveContextWindow } from '../../../shared/models/context-window'
import type { ModelEntry } from '../../../shared/providers'
import { translate } from '../../../shared/texts/translate'
import { contextSourceLabels } from '../../content/power/labels'
import { classNames } from '../../kit/class-names'

interface ContextWindowChipProps {
  model: ModelEntry
  local: boolean
  open: boolean
  onClick(): void
}

/** How much a model reads at once. A guess looks like one. */
export function ContextWindowChip({ model, local, open, onClick }: ContextWindowChipProps) {
  // The source serves as a CSS class, which lets a guess look different, and as the key of its
  // label in the tooltip.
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
