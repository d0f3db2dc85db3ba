/*
 * Draws a small ring whose arc shows how much of the chosen model's window is used, and opens the
 * breakdown from it. The outer component reads the store, decides whether there is anything to
 * show, and hands one usage and one resolved power to the inner one, so that ring and breakdown
 * agree. Hovering and pressing share a single timer and a pin, which the ring and its popover both
 * feed.
 */
import { memo, useEffect, useRef, useState } from 'react'
import type { ContextUsage } from '../../../shared/chat/turn-events'
import { isChatModel } from '../../../shared/models/model-kinds'
import { type ResolvedPower, resolvePowerProfile } from '../../../shared/settings/power'
import { translate } from '../../../shared/texts/translate'
import { useModelChoice } from '../../content/use-model-choice'
import { classNames } from '../../kit/class-names'
import { Popover } from '../../kit/layers/Popover'
import { currentPowerMode, lastContextInfo, useStore } from '../../state'
import { ContextBreakdown } from './ContextBreakdown'
import { formatPercent, fullness } from './format-percent'
import './ContextUsageRing.css'

/** How full the chosen model's window is. Absent for models that make media. */
export const ContextUsageRing = memo(function ContextUsageRing() {
  // All four hooks run before the early return below, because React needs the same hooks in the
  // same order on each render.
  const choice = useModelChoice()
  const settings = useStore(state => state.settings)
  const mode = useStore(currentPowerMode)
  const usage = useStore(lastContextInfo)
  if (!choice || !settings || !isChatModel(choice.model)) return null
  const power = resolvePowerProfile(settings, mode ?? undefined, choice.provider, choice.model)
  return <Ring usage={usage?.used ? usage : emptyUsage} power={power} />
})

/**
 * Stands in when there is no usage yet or its total is 0, so the ring is drawn empty instead of
 * disappearing.
 */
const emptyUsage: ContextUsage = {
  used: 0,
  window: 0,
  parts: { system: 0, tools: 0, messages: 0, media: 0 },
  estimated: false,
}

const radius = 7.25
const circumference = 2 * Math.PI * radius

function Ring({ usage, power }: { usage: ContextUsage; power: ResolvedPower }) {
  // Held in state and not in a ref, so that mounting the button renders again and the popover
  // receives its anchor.
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  const { open, close, press, hover } = useHoverOrPress()
  const share = usage.used / power.window.tokens
  // A share of 0.01 is drawn as 0.025 and one of 1.5 as 1, since more than 1 would make the dash
  // offset negative. Zero stays zero. The label still tells the real share.
  const fill = share && Math.min(1, Math.max(0.025, share)) // a little shows as soon as anything is used
  return (
    <>
      <button
        ref={setButton}
        type="button"
        className={classNames('ctx-ring', fullness(share), open && 'open')}
        aria-label={translate('上下文已用 {0}', formatPercent(share))}
        aria-expanded={open}
        onClick={press}
        {...hover}
      >
        <svg viewBox="0 0 20 20" aria-hidden>
          <circle cx="10" cy="10" r={radius} />
          <circle
            className="ctx-arc"
            cx="10"
            cy="10"
            r={radius}
            strokeDasharray={circumference}
            strokeDashoffset={circumference * (1 - fill)}
          />
        </svg>
      </button>
      <Popover anchor={button} open={open} onClose={close} placement="top-end" offset={10} className="ctx-pop">
        <div {...hover}>
          <ContextBreakdown ctx={usage} power={power} />
        </div>
      </Popover>
    </>
  )
}

const openDelay = 220
/**
 * The delay also bridges the gap between ring and popover: entering the popover within 160 ms
 * cancels the close that leaving the ring had started.
 */
const closeDelay = 160

/** Opens for as long as the pointer stays, or until the next press when it was opened by one. */
function useHoverOrPress() {
  const [open, setOpen] = useState(false)
  const pinned = useRef(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // A timer still pending at unmount is dropped here.
  useEffect(() => () => clearTimeout(timer.current), [])

  // Acts at once. Clearing the timer first keeps an earlier hover from undoing a press a moment
  // later.
  const set = (next: boolean, pin: boolean) => {
    clearTimeout(timer.current)
    pinned.current = pin
    setOpen(next)
  }
  const setSoon = (next: boolean) => {
    clearTimeout(timer.current)
    // While pinned, pointer moves start no timer, so leaving does not close what a press opened.
    if (!pinned.current) timer.current = setTimeout(() => setOpen(next), next ? openDelay : closeDelay)
  }
  const keep = !(pinned.current && open)
  return {
    open,
    close: () => set(false, false),
    press: () => set(keep, keep),
    hover: { onPointerEnter: () => setSoon(true), onPointerLeave: () => setSoon(false) },
  }
}
