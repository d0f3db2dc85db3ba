/*
 * Draws the overlay's pill: a logo, a line of words and, depending on the phase, a key hint or the
 * stop and resume buttons. A press only sends a message through the bridge; the phase itself
 * changes when new props arrive.
 */
import { useState } from 'react'
import type { OverlayState } from '../../shared/tools/computer'
import { Button } from '../kit/Button'
import { classNames } from '../kit/class-names'
import { SparkLogo } from '../kit/logo/SparkLogo'
import { RollingText } from '../kit/motion/RollingText'
import { bridge } from './bridge'
import './OverlayPage.css'

/** Says what the model is doing with the computer, and how to take it back. */
export function OverlayPage({ phase, text, labels }: OverlayState) {
  const [words, setWords] = useState('')
  // While it fades, the last words stay.
  const now = phase === 'hidden' ? words : phase === 'acting' ? text || labels.brand : labels[phase]
  // Setting state while rendering makes React render again at once, before painting. The test ends
  // this after one round, since now then equals words. Acting with an empty text, for example,
  // stores labels.brand.
  if (now !== words) setWords(now)
  return (
    <main className={classNames('overlay', phase)}>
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
