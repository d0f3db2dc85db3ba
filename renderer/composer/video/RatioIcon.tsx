/*
 * Draws a small frame in the proportions of a ratio text, its longer side filling the given size.
 */
import { classNames } from '../../kit/class-names'
import './RatioIcon.css'

/** A frame of the ratio "16:9", or the broken one of "adaptive". */
export function RatioIcon({ ratio, size = 14 }: { ratio: string; size?: number }) {
  const [width, height] = ratio.split(':').map(Number)
  // "9:16" at size 14 gives 0.5625, so 8 wide and 14 high. Text without two such numbers gives a
  // square.
  const shape = width && height ? width / height : 1
  return (
    <span className={classNames('ratio', ratio === 'adaptive' && 'adaptive')} style={{ width: size, height: size }}>
      <i
        style={{
          width: Math.max(5, Math.round(size * Math.min(1, shape))),
          height: Math.max(5, Math.round(size / Math.max(1, shape))),
        }}
      />
    </span>
  )
}
