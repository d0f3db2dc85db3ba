import { useEffect, useState } from 'react'
import type { OverlayRipple, OverlayState } from '../../shared/computer'
import { Button } from '../kit/Button'
import { classNames } from '../kit/class-names'
import { RollingText } from '../kit/RollingText'
import { SparkLogo } from '../kit/SparkLogo'
import { bridge } from './bridge'
import './OverlayPage.css'

/** Says what the model is doing with the computer, and how to take it back. */
export function OverlayPage({ phase, text, labels, pill }: OverlayState) {
  const [words, setWords] = useState('')
  // While it fades, the last words stay.
  const now = phase === 'hidden' ? words : phase === 'acting' ? text || labels.brand : labels[phase]
  if (now !== words) setWords(now)
  return (
    <main className={classNames('overlay', phase, pill && 'alone')}>
      {!pill && <div className="overlay-glow" />}
      {!pill && <Ripples />}
      <div className="overlay-pill" role="status">
        <SparkLogo size={20} active={phase === 'acting'} />
        <RollingText text={words} />
        {phase === 'acting' && (
          <span className="overlay-hint">
            <kbd>{labels.esc}</kbd>
            {labels.stop}
          </span>
        )}
        {phase === 'paused' && (
          <span className="overlay-buttons">
            <Button variant="ghost" size="sm" onClick={() => bridge.act('stop')}>
              {labels.stop}
            </Button>
            <Button variant="primary" size="sm" onClick={() => bridge.act('resume')}>
              {labels.resume}
            </Button>
          </span>
        )}
      </div>
    </main>
  )
}

/** One ring for each press of the last click. */
function Ripples() {
  const [click, setClick] = useState<OverlayRipple & { id: number }>()
  useEffect(() => bridge.onRipple(ripple => setClick(last => ({ ...ripple, id: (last?.id ?? 0) + 1 }))), [])
  if (!click) return null
  return Array.from({ length: Math.min(3, Math.max(1, click.count)) }, (_, i) => (
    <i key={`${click.id}.${i}`} className="overlay-ring" style={{ left: click.x, top: click.y, '--i': i }} />
  ))
}
