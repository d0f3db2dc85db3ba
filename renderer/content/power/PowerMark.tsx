import { useEffect, useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { useLinger } from '../../kit/motion/use-linger'
import { powerModeLabels } from './labels'
import './PowerMark.css'

/** A word after a chip's label that comes and goes with something being on: full power, unless another text is given. */
export function PowerMark({ on, text = translate(powerModeLabels.full) }: { on: boolean; text?: string }) {
  const drawn = useLinger(on, 700)
  const entered = useLate(on)
  return (
    drawn && (
      <span className={classNames('power-mark', on && entered && 'on')} aria-hidden={!on}>
        <span>· {text}</span>
      </span>
    )
  )
}

/** The flag a moment later, once what it draws was painted: only then can that move from there. */
function useLate(flag: boolean): boolean {
  const [late, setLate] = useState(false)
  useEffect(() => {
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setLate(flag))
    })
    return () => cancelAnimationFrame(frame)
  }, [flag])
  return late
}
