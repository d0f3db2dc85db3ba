import { memo, useLayoutEffect, useRef } from 'react'
import { classNames } from '../class-names'
import { SparkMotion } from './spark-motion'
import { petalMask, sparkPetals } from './spark-petals'
import './SparkLogo.css'

interface SparkLogoProps {
  size?: number
  /** Something is being worked on. */
  active?: boolean
  /** The flower opens when it is first drawn. */
  intro?: boolean
  /** The flower greets the pointer. */
  hover?: boolean
  className?: string
}

/** The flower: one picture in eight petals and a disc, so that each can move on its own. */
export const SparkLogo = memo(function SparkLogo({
  size = 20,
  active = false,
  intro = false,
  hover = false,
  className,
}: SparkLogoProps) {
  const box = useRef<HTMLSpanElement>(null)
  const motion = useRef<SparkMotion>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: it opens once, however it is drawn later
  useLayoutEffect(() => {
    if (!box.current) return
    const drawn = new SparkMotion(box.current)
    motion.current = drawn
    if (intro) drawn.open()
    return () => drawn.close()
  }, [])

  useLayoutEffect(() => {
    if (active) motion.current?.work()
    else motion.current?.settle()
  }, [active])

  return (
    <span
      ref={box}
      className={classNames('spark', active && 'active', className)}
      style={{ width: size, height: size }}
      onPointerEnter={() => hover && !active && motion.current?.wave()}
      aria-hidden
    >
      <span className="spark-rot">
        {sparkPetals.map(petal => (
          <span key={petal.axis} className="spark-layer spark-petal" style={{ maskImage: petalMask(petal) }} />
        ))}
        <span className="spark-layer spark-core" />
      </span>
    </span>
  )
})

/** The flower as the sign that something is loading or being written. */
export function LogoIcon({ size, spin = false, className }: { size?: number; spin?: boolean; className?: string }) {
  return <SparkLogo size={size} active={spin} className={classNames('logo', className)} />
}
