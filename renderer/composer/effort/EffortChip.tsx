/*
 * Shows the thinking effort of the chosen model as a button in the composer, and opens a panel to
 * change it. The outer component settles whether there is something to show, and the inner one
 * turns the model's effort profile, the settings and the power mode into a level, a label and a
 * tip. A pick in the panel is written to the settings, from which the chip is drawn again.
 */
import { memo, useState } from 'react'
import { isChatModel } from '../../../shared/models/model-kinds'
import type { ModelChoice } from '../../../shared/models/providers'
import { effectivePowerMode } from '../../../shared/settings/power'
import type { Settings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { EffortMeter } from '../../content/EffortTag'
import { PowerMark } from '../../content/power/PowerMark'
import { useModelChoice } from '../../content/use-model-choice'
import { classNames } from '../../kit/class-names'
import { Popover } from '../../kit/layers/Popover'
import {
  cachedLocalStatus,
  currentPowerMode,
  effortLabels,
  effortProfileOfChoice,
  hasWorkflows,
  isEffortRejected,
  isUltracodeOn,
  modelEffort,
  setModelEffort,
  updateSettings,
  useStore,
} from '../../state'
import { EffortPanel } from './EffortPanel'
import './EffortChip.css'

/** How deep the next answer will think. Absent for models that make media, and until a local model is known. */
export const EffortChip = memo(function EffortChip() {
  const choice = useModelChoice()
  const settings = useStore(state => state.settings)
  const status = useStore(state => choice && cachedLocalStatus(choice, state))
  if (!choice || !settings || !isChatModel(choice.model)) return null
  // Only a strict null hides the chip, and a model whose own caps declare thinking is shown even
  // then.
  if (status === null && !choice.model.caps?.thinking) return null
  return <Chip choice={choice} settings={settings} />
})

/**
 * Kept apart from EffortChip so that its hooks run only once choice and settings exist. Its open
 * state is lost whenever the chip is absent.
 */
function Chip({ choice, settings }: { choice: ModelChoice; settings: Settings }) {
  const [open, setOpen] = useState(false)
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  const mode = useStore(currentPowerMode)
  // Needs both: the mode switched on and workflows available.
  const ultracode = useStore(state => isUltracodeOn(state) && hasWorkflows(state))
  const profile = effortProfileOfChoice(choice)
  const rejected = isEffortRejected(settings, choice)
  const effort = modelEffort(settings, choice, profile)
  // A rejection by the provider outranks the profile: a model of kind 'always' that is rejected
  // counts as off and gets the level 'none'.
  const off = profile.kind === 'none' || rejected
  const always = profile.kind === 'always' && !off
  // For display only; the panel still receives the stored effort. A model that always thinks fills
  // the meter as 'max', but has its own label and goes without the 'max' class.
  const level = off ? 'none' : always ? 'max' : effort
  const label = translate(always ? '总会思考' : effortLabels[level])
  const full = effectivePowerMode(settings, mode ?? undefined, choice.provider) === 'full'
  // The parts that do not apply are false and fall out before joining, so no stray separator is
  // left. The tip is withheld while the panel is open.
  const tip = [tipFor(rejected, profile.kind, label), full && translate('全力')].filter(Boolean).join(' · ')
  /** What stands on it. Voice control finds a button by these, so its name begins with them. */
  const words = [label, full && translate('全力'), ultracode && 'Ultracode'].filter(Boolean)
  return (
    <>
      <button
        ref={setButton}
        type="button"
        className={classNames(
          'bar-choice effort-chip',
          open && 'open',
          off && 'off',
          level === 'max' && !always && 'max',
        )}
        aria-label={`${words.join(' · ')} · ${tipFor(rejected, profile.kind, label)}`}
        aria-expanded={open}
        data-tip={open ? undefined : tip}
        onClick={() => setOpen(!open)}
      >
        <EffortMeter effort={level} />
        <span key={label} className="effort-label">
          {label}
        </span>
        <PowerMark on={full} />
        <PowerMark on={ultracode} text="Ultracode" />
      </button>
      <Popover
        anchor={button}
        open={open}
        onClose={() => setOpen(false)}
        placement="top-end"
        offset={10}
        className="effort-pop"
      >
        <EffortPanel
          choice={choice}
          profile={profile}
          effort={effort}
          onPick={picked => updateSettings(now => setModelEffort(now, choice, profile, picked))}
        />
      </Popover>
    </>
  )
}

/**
 * The order decides: rejection first, then the kinds that leave no choice. The level arrives
 * already translated and is used only in the last case.
 */
function tipFor(rejected: boolean, kind: string, level: string): string {
  if (rejected) return translate('服务商不接受思考设置')
  if (kind === 'none') return translate('这个模型不会深度思考')
  if (kind === 'always') return translate('这个模型每次都会先思考')
  return translate('思考强度：{0}', level)
}
