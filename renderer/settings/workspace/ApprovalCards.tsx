/*
 * Draws one radio card for each entry of `approvalModes` and hands the mode of a clicked card to
 * `onChange`. It keeps no state: the chosen card is the one whose mode equals `value`, so the mark
 * moves only once the parent passes the new mode back.
 */
import type { ApprovalMode } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { approvalModes } from '../../content/approval-modes'
import { chooseByKey } from '../../kit/arrow-keys'
import { classNames } from '../../kit/class-names'

interface ApprovalCardsProps {
  value: ApprovalMode
  onChange(mode: ApprovalMode): void
}

/** How much the model may do without asking. */
export function ApprovalCards({ value, onChange }: ApprovalCardsProps) {
  // The chosen card alone has tabIndex 0, so Tab enters the group there, and `chooseByKey` sits on
  // the group to take keys from whichever card has the focus.
  return (
    <div role="radiogroup" aria-label={translate('审批方式')} className="approval-cards" onKeyDown={chooseByKey}>
      {approvalModes.map(({ value: mode, label, desc, icon: ModeIcon }) => (
        // biome-ignore lint/a11y/useSemanticElements: a native radio button has no room for a text
        <button
          key={mode}
          type="button"
          role="radio"
          aria-checked={mode === value}
          tabIndex={mode === value ? 0 : -1}
          className={classNames('approval-card', mode, mode === value && 'on')}
          onClick={() => onChange(mode)}
        >
          <ModeIcon />
          <span>
            <b>{translate(label)}</b>
            {translate(desc)}
          </span>
          <i className={classNames('radio', mode === value && 'on')} />
        </button>
      ))}
    </div>
  )
}
