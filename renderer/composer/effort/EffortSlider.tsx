/*
 * Turns pointer, keyboard and button input into a chosen level, while a `SliderMotion` moves the
 * knob outside of React's rendering. A drag goes from `press` through `move` to `release`: the
 * motion reports levels on the way through `onLive`, and only `release` commits. Keys and the
 * default button go through `choose`, which commits at once. The motion reads the current props
 * through `situation`, so it lives as long as the mounted slider.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { type EffortLevel, effortLevels } from '../../../shared/models/effort'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { effortLabels } from '../../state'
import { SliderMotion } from './slider-motion'
import { lastStop, unlitLevelAt } from './slider-places'
import './EffortSlider.css'

interface EffortSliderProps {
  value: EffortLevel
  /** The levels that can be chosen. */
  lit: readonly EffortLevel[]
  disabled: boolean
  /** Marked under the track. */
  def?: EffortLevel
  /** The level under the knob, while it is dragged. */
  onLive(level: EffortLevel): void
  /** The user settled on a level. */
  onCommit(level: EffortLevel): void
  /** The pointer is over a level that can't be chosen; null when no longer. */
  onHint(level: EffortLevel | null): void
}

export function EffortSlider({ value, lit, disabled, def, onLive, onCommit, onHint }: EffortSliderProps) {
  const track = useRef<HTMLDivElement>(null)
  const motion = useRef<SliderMotion>(null)
  // The last level passed to `onHint`. It is a ref because changing it needs no render.
  const hinted = useRef<EffortLevel>(null)
  // An effect event sees the latest props, so the motion created on mount doesn't keep working
  // with the first `lit` or `disabled`.
  const situation = useEffectEvent(() => ({ value, lit, disabled, onLive }))

  // The motion looks up its elements inside the track, so it can be created only once they are
  // mounted. Closing it stops its resize observer and its pending frame.
  useLayoutEffect(() => {
    if (!track.current) return
    motion.current = new SliderMotion(track.current, () => situation())
    return () => motion.current?.close()
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is drawn depends on both
  useEffect(() => {
    // `moveTo` does nothing during a drag or when the knob is already bound for this level. `wake`
    // is still needed, because a change of `disabled` alone must be drawn too.
    motion.current?.moveTo(value)
    motion.current?.wake()
  }, [value, disabled])

  // Pointer moves come in quick succession; the parent hears only about a changed hint.
  const hint = (level: EffortLevel | null) => {
    if (hinted.current === level) return
    hinted.current = level
    onHint(level)
  }
  const choose = (level: EffortLevel | undefined) => {
    if (!level || level === value) return
    // This makes the level the motion's own live one, so the effect that follows the new `value`
    // doesn't start the move again.
    motion.current?.moveTo(level)
    onLive(level)
    onCommit(level)
  }
  const press = (event: PointerEvent<HTMLDivElement>) => {
    if (event.button !== 0 || disabled || !motion.current) return
    event.preventDefault()
    event.currentTarget.focus({ preventScroll: true })
    // With the pointer captured, moves and the release still reach the track when the pointer has
    // left it, so a drag can't get stuck.
    event.currentTarget.setPointerCapture(event.pointerId)
    motion.current.dragTo(motion.current.placeOf(event))
  }
  const move = (event: PointerEvent<HTMLDivElement>) => {
    const { current } = motion
    if (!current || disabled) return
    const place = current.placeOf(event)
    // Hints also appear while merely hovering, so this comes before the check for a drag.
    hint(unlitLevelAt(place, lit, current.trackWidth))
    if (current.dragging) current.dragTo(place)
  }
  // Also runs when the pointer is cancelled, which therefore commits as well. The level is the one
  // where the knob will rest after its throw, so it may differ from the last one reported; hence
  // `onLive` once more.
  const release = () => {
    if (!motion.current?.dragging) return
    const level = motion.current.release()
    hint(null)
    onLive(level)
    onCommit(level)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const at = lit.indexOf(value)
    const steps: Record<string, number> = { ArrowRight: 1, ArrowUp: 1, ArrowLeft: -1, ArrowDown: -1 }
    const step = steps[event.key]
    // With low, medium and max lit and medium chosen, ArrowRight gives min(2, 1 + 1) = 2, max;
    // pressed again it stays at 2, and `choose` ignores the unchanged level. Other keys give
    // undefined and keep their normal effect. A `value` that isn't lit counts as -1, so any arrow
    // leads to the first lit level.
    const next =
      { Home: 0, End: lit.length - 1 }[event.key] ?? (step && Math.min(lit.length - 1, Math.max(0, at + step)))
    if (next === undefined || disabled) return
    event.preventDefault()
    choose(lit[next])
  }
  // `SliderMotion` finds the fill, canvas, knob and dots by their selectors and indexes the dots
  // by `effortLevels`, so classes and order must stay in step with it. Leaving the track during a
  // drag keeps the hint; `release` clears it.
  return (
    <div className="ep-slider">
      <div
        ref={track}
        className={classNames('ep-track', disabled && 'off')}
        role="slider"
        tabIndex={disabled ? -1 : 0}
        aria-label={translate('思考强度')}
        aria-valuemin={0}
        aria-valuemax={lastStop}
        aria-valuenow={effortLevels.indexOf(value)}
        aria-valuetext={translate(effortLabels[value])}
        aria-disabled={disabled}
        onPointerDown={press}
        onPointerMove={move}
        onPointerUp={release}
        onPointerCancel={release}
        onPointerLeave={() => !motion.current?.dragging && hint(null)}
        onKeyDown={onKeyDown}
      >
        <span className="ep-fill" />
        <canvas />
        {effortLevels.map((level, stop) => (
          <i
            key={level}
            className={classNames('slider-stop ep-dot', !lit.includes(level) && 'dim', level === def && 'def')}
            style={{ '--stop': stop / lastStop }}
          />
        ))}
        <span className={classNames('slider-knob ep-thumb', disabled && 'off')} />
      </div>
      {def && (
        <button
          type="button"
          className={classNames('ep-default', value === def && 'here')}
          style={{ '--stop': effortLevels.indexOf(def) / lastStop }}
          disabled={disabled}
          onClick={() => choose(def)}
        >
          {translate('默认')}
        </button>
      )}
    </div>
  )
}
