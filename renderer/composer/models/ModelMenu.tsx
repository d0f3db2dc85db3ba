/*
 * Draws the button that names the chosen model, and the popover with the list of models. The
 * choice comes from a hook and the state of a local model from the store. A change of choice asks
 * for that state again and warms the model. The popover opens by a click on the button or by an
 * event on the menu bus.
 */
import { memo, useEffect, useState } from 'react'
import { kilnorPresetId } from '../../../shared/models/kilnor'
import { modelLabel } from '../../../shared/models/model-labels'
import { translate } from '../../../shared/texts/translate'
import { useModelChoice } from '../../content/use-model-choice'
import { classNames } from '../../kit/class-names'
import { DownIcon } from '../../kit/icons'
import { Popover } from '../../kit/layers/Popover'
import { cachedLocalStatus, fetchLocalStatus, modelMenuBus, useStore, warmLocalModel } from '../../state'
import { KilnorStatusDot, LocalModelDot } from './LocalModelDot'
import { ModelList } from './ModelList'
import './ModelMenu.css'

/** Which model answers next, and the menu to change it. */
export const ModelMenu = memo(function ModelMenu() {
  const choice = useModelChoice()
  const [open, setOpen] = useState(false)
  // Held in state, not in a ref: storing the element renders again, so the popover gets its anchor
  // after the first mount.
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  const status = useStore(state => choice && cachedLocalStatus(choice, state))
  // What the bus returns goes back to React as the effect's cleanup.
  useEffect(() => modelMenuBus.on(() => setOpen(true)), [])
  useEffect(() => {
    // Without a choice there is nothing to ask about or warm up.
    if (!choice) return
    void fetchLocalStatus(choice)
    void warmLocalModel(choice)
  }, [choice])

  // Stays empty without a choice, so the label falls back to the prompt.
  const name = choice && modelLabel(choice.model.id, choice.provider.id)
  const label = name ?? translate('选择模型')
  return (
    <>
      <button
        ref={setButton}
        type="button"
        className={classNames('bar-choice model-btn', open && 'open')}
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={open}
        data-tip={open ? undefined : name}
        onClick={() => setOpen(!open)}
      >
        {choice?.provider.preset === kilnorPresetId ? <KilnorStatusDot /> : <LocalModelDot status={status} />}
        <span key={choice && `${choice.provider.id} ${choice.model.id}`} className="model-btn-name">
          {label}
        </span>
        <DownIcon className="model-btn-caret" weight="bold" />
      </button>
      <Popover
        anchor={button}
        open={open}
        onClose={() => setOpen(false)}
        placement="top-end"
        offset={10}
        className="model-menu"
      >
        <ModelList chosen={choice} onClose={() => setOpen(false)} />
      </Popover>
    </>
  )
})
