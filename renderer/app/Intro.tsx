/*
 * Plays the opening animation over the window and reports its end. The elements are handed to
 * `playIntro`, which calls back twice: once for the landing, which only sets a class, and once for
 * the end, which tells the parent and then the rest of the window by an event. Skipping merely
 * speeds the animations up and does not call `done` itself.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { SparkLogo } from '../kit/logo/SparkLogo'
import { introDoneEvent } from '../state'
import { playIntro, speedUpAnimations } from './intro-motion'
import './Intro.css'

/** What the very first start begins with. */
export function Intro({ onDone }: { onDone(): void }) {
  const halo = useRef<HTMLDivElement>(null)
  const logo = useRef<HTMLDivElement>(null)
  const flower = useRef<HTMLDivElement>(null)
  const word = useRef<HTMLDivElement>(null)
  const [landed, setLanded] = useState(false)
  // An effect event, so that the animation starts only once and still calls the latest `onDone`,
  // which the parent creates anew with each render.
  const done = useEffectEvent(() => {
    onDone()
    window.dispatchEvent(new Event(introDoneEvent))
  })

  // Before the first paint, or the pieces could flash up in their resting places. What `playIntro`
  // returns serves as the cleanup.
  useLayoutEffect(() => {
    if (!halo.current || !logo.current || !flower.current || !word.current) return
    const pieces = { halo: halo.current, logo: logo.current, flower: flower.current, word: word.current }
    return playIntro(
      pieces,
      () => setLanded(true),
      () => done(),
    )
  }, [])
  useEffect(() => {
    const onKeyDown = ({ key }: KeyboardEvent) => key === 'Escape' && speedUpAnimations()
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [])

  return (
    <div className={classNames('intro', landed && 'landed')} aria-hidden>
      <div ref={halo} className="intro-halo" />
      <div ref={logo} className="intro-logo">
        <div ref={flower}>
          <SparkLogo size={88} />
        </div>
      </div>
      <div ref={word} className="intro-word">
        Tavrin
      </div>
      <button type="button" className="intro-skip" tabIndex={-1} onClick={speedUpAnimations}>
        {translate('跳过')}
      </button>
    </div>
  )
}
