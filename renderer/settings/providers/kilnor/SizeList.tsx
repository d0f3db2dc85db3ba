/*
 * Draws the known sizes as radio buttons, with tags for the one in use, the recommended one and
 * those that are short of memory. The choice itself belongs to the caller, who passes it in and
 * hears of a new one by its model name.
 */
import { useId } from 'react'
import {
  isSameSize,
  type KilnorCheckResult,
  type KilnorQuantization,
  type KilnorState,
  kilnorQuantizations,
} from '../../../../shared/models/kilnor'
import { translate } from '../../../../shared/texts/translate'
import { quantizationFit } from './install-plan'
import { kilnorModelName, quantizationDescription } from './texts'

interface SizeListProps {
  state: KilnorState
  /** What the computer can run. Until that is known, every size fits. */
  check: KilnorCheckResult | undefined
  /**
   * Has to be the very object from the list of sizes, since the rows compare by identity; an equal
   * copy would leave all of them unchecked.
   */
  chosen: KilnorQuantization | undefined
  onChoose(model: string): void
}

export function SizeList({ state, check, chosen, onChoose }: SizeListProps) {
  // One id links the group to its heading and also names the radio buttons, so that two lists on a
  // page wouldn't share a selection.
  const heading = useId()
  return (
    <div className="s-row stack">
      <span id={heading} className="s-label">
        {state.installed ? translate('换一个大小') : translate('选一个大小')}
      </span>
      <div className="kilnor-sizes" role="radiogroup" aria-labelledby={heading}>
        {kilnorQuantizations.map(size => {
          const { model, download, ram } = size
          const fit = check ? quantizationFit(size, check.ramGB) : 'ok'
          // The size in use gets only that tag, even if it is the recommended one as well.
          const inUse = state.installed && isSameSize(size, state)
          // The label wraps the whole row, so a click on its texts also chooses the size.
          return (
            <label key={model} className="kilnor-size">
              <input
                type="radio"
                className="radio"
                name={heading}
                checked={size === chosen}
                disabled={fit === 'no'}
                onChange={() => onChoose(model)}
              />
              <span className="kilnor-size-name">
                <b>{kilnorModelName(size)}</b>
                {inUse && <span className="tag">{translate('现在用的')}</span>}
                {!inUse && model === check?.recommended && <span className="tag wait">{translate('推荐')}</span>}
                {fit === 'tight' && <span className="tag warn">{translate('内存偏紧')}</span>}
                {fit === 'no' && <span className="tag">{translate('内存不够')}</span>}
              </span>
              <span className="s-hint">{quantizationDescription(model)}</span>
              <span className="s-hint num">{translate('下载 {0} GB · 要 {1} GB 内存', Math.round(download), ram)}</span>
            </label>
          )
        })}
      </div>
    </div>
  )
}
