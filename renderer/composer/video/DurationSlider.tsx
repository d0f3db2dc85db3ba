/*
 * Lets a length be chosen by dragging, with the arrow keys or by typing seconds. Each way ends in
 * a wished number that is settled on a length the parameter allows and, if ok agrees, handed to
 * onChange as text; the caller holds the value. During a drag the raw position is kept apart from
 * it, so the knob follows the pointer smoothly while the value jumps between allowed lengths. The
 * box keeps its own draft until it loses the focus.
 */
import { type CSSProperties, type KeyboardEvent, type PointerEvent, useRef, useState } from 'react'
import type { VideoSpecParam } from '../../../shared/chat/generation'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { animateUnlessReduced } from '../../kit/motion/motion'
import { durationTrack, settledDuration, shareOnTrack, steppedDuration } from './duration-track'
import './DurationSlider.css'

interface DurationSliderProps {
  p: VideoSpecParam
  /** Seconds as text. */
  value: string
  ok(value: string): boolean
  onChange(value: string): void
}

/** A line to drag along, and a box to type in. */
export function DurationSlider({ p, value, ok, onChange }: DurationSliderProps) {
  const track = durationTrack(p)
  const seconds = Number(value)
  const line = useRef<HTMLDivElement>(null)
  const box = useRef<HTMLDivElement>(null)
  const pressedAt = useRef(0)
  /** The length under the pointer while it drags, also beyond the ends. */
  const [drag, setDrag] = useState<number | null>(null)

  // An unchanged length is skipped, so dragging within one second reports and animates nothing
  // more. With a range of 4 to 12, a wish of 7.4 becomes "7" and one of 15 becomes "12".
  const commit = (wish: number) => {
    const next = String(settledDuration(p, wish))
    if (next === value || !ok(next)) return
    onChange(next)
    animateUnlessReduced(box.current, [{ scale: 1.16 }, { scale: 1 }], { duration: 560, easing: bounce() })
  }
  // Not clamped, since stretch needs to know how far past an end the pointer is. On a track from 4
  // to 12 that is 200 pixels wide, 50 pixels in gives 6 and 250 pixels gives 14.
  const lengthAt = ({ clientX }: PointerEvent) => {
    const { left, width } = line.current?.getBoundingClientRect() ?? { left: 0, width: 1 }
    return track.start + ((clientX - left) / Math.max(1, width)) * (track.end - track.start)
  }
  const press = (event: PointerEvent<HTMLDivElement>) => {
    if (event.button !== 0) return
    event.preventDefault()
    // Keeps the moves coming when the pointer leaves the track, and is what move takes as the sign
    // of a drag. Losing the capture, however it happens, clears drag.
    event.currentTarget.setPointerCapture(event.pointerId)
    event.currentTarget.focus({ preventScroll: true })
    pressedAt.current = event.clientX
    commit(lengthAt(event))
  }
  const move = (event: PointerEvent<HTMLDivElement>) => {
    if (!event.currentTarget.hasPointerCapture(event.pointerId)) return
    // The threshold holds only until drag is set; after that, coming back close to the press is
    // followed too.
    if (drag === null && Math.abs(event.clientX - pressedAt.current) < 3) return // a press alone lands on a length
    setDrag(lengthAt(event))
    commit(lengthAt(event))
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const steps: Record<string, 1 | -1> = { ArrowRight: 1, ArrowUp: 1, ArrowLeft: -1, ArrowDown: -1 }
    const step = steps[event.key]
    // Other keys, Tab among them, keep their usual effect.
    if (!step) return
    event.preventDefault()
    commit(steppedDuration(p, seconds, step))
  }
  // The knob, the fill and the ticks follow the raw drag; aria-valuenow and the lit number stay
  // with the settled value.
  const shown = drag ?? seconds
  return (
    <div className="dur">
      <div className="dur-line">
        <div
          ref={line}
          className={classNames('dur-track', drag !== null && 'held')}
          style={{ '--at': shareOnTrack(track, shown), ...stretch(track, drag, line.current?.offsetWidth ?? 0) }}
          role="slider"
          tabIndex={0}
          aria-label={translate('视频时长')}
          aria-valuemin={track.start}
          aria-valuemax={track.end}
          aria-valuenow={seconds}
          onPointerDown={press}
          onPointerMove={move}
          onLostPointerCapture={() => setDrag(null)}
          onKeyDown={onKeyDown}
        >
          <span className="dur-fill" />
          {track.ticks.map(tick => (
            <i
              key={tick}
              className={classNames('slider-stop dur-stop', tick <= shown && 'under')}
              style={{ '--at': shareOnTrack(track, tick) }}
            />
          ))}
          <span className="slider-knob dur-thumb" />
        </div>
        <div className="dur-scale num" aria-hidden>
          {track.ticks.map(tick => (
            <span
              key={tick}
              className={classNames(tick === seconds && 'on')}
              style={{ '--at': shareOnTrack(track, tick) }}
            >
              {tick}
            </span>
          ))}
        </div>
      </div>
      <div ref={box} className="dur-box">
        <SecondsInput
          value={value}
          onCommit={typed => {
            // Typed seconds are settled as well: 99 in a range that ends at 12 gives "12".
            const next = String(settledDuration(p, typed))
            if (ok(next)) onChange(next)
          }}
        />
        S
      </div>
    </div>
  )
}

/** Holds what is typed until it is done with. */
function SecondsInput({ value, onCommit }: { value: string; onCommit(seconds: number): void }) {
  // Null means that nothing is being typed and the box shows value; a string wins over it, even
  // once it has been emptied.
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <input
      inputMode="numeric"
      aria-label={translate('秒数')}
      value={typed ?? value}
      onChange={event => setTyped(event.target.value.replace(/\D/g, '').slice(0, 3))}
      onBlur={() => {
        // Enter only blurs the box, so both ways of finishing come through here. Null and an
        // emptied box both turn into 0, which commits nothing and lets the old value show again.
        if (Number(typed) > 0) onCommit(Number(typed))
        setTyped(null)
      }}
      onKeyDown={event => event.key === 'Enter' && event.currentTarget.blur()}
    />
  )
}

/** Pulled past an end, the track gives a little, like rubber. */
function stretch({ start, end }: { start: number; end: number }, drag: number | null, width: number): CSSProperties {
  // Also keeps a track without a measured width away from the division by width below.
  if (drag === null || width === 0 || (drag >= start && drag <= end)) return {}
  // The overshoot in pixels: on a track from 4 to 12 that is 200 wide, a drag to 14 is 2 / 8 * 200
  // = 50.
  const beyond = (Math.max(start - drag, drag - end) / Math.max(1, end - start)) * width
  const most = Math.min(14, 0.06 * width)
  // Grows ever more slowly towards most and never reaches it. With 50 pixels beyond and most at
  // 12, it is 12 * 50 / 68, about 8.8 pixels, or 0.044 of the width.
  const longer = (most * beyond) / (beyond + 1.5 * most) / width
  // The end opposite the pull stays in place, and the track gets a little thinner as it gets
  // longer.
  return { scale: `${1 + longer} ${1 - 0.8 * longer}`, transformOrigin: drag < start ? 'right' : 'left' }
}

function bounce(): string {
  return getComputedStyle(document.documentElement).getPropertyValue('--spring-bounce').trim() || 'ease-out'
}
