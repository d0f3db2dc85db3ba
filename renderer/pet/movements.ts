/*
 * Builds the tweens for head movements and jumps, which add to the shared offsets and so can
 * overlap.
 */
import type { Joints } from './springs'
import { type Tween, wave } from './tweens'

export function moveHead(duration: number, by: (progress: number) => number): Tween {
  return {
    duration,
    add(offsets, progress) {
      offsets.head += by(progress)
    },
  }
}

/**
 * Two full swings that shrink to nothing, so the head ends where the pose has it.
 */
export const fadingShake = (progress: number) => 7 * Math.sin(4 * Math.PI * progress) * (1 - progress)

/** Squats, flies and lands with a wobble. */
export function jump(height: number, duration: number, { sx, sy }: Joints): Tween[] {
  const squat: Tween = {
    duration: 90,
    add(offsets, progress) {
      offsets.sy -= 0.07 * wave(progress)
      offsets.sx += 0.05 * wave(progress)
    },
  }
  const flight: Tween = {
    delay: 80,
    duration,
    add(offsets, progress) {
      const stretch = 0.06 * Math.max(0, 1 - Math.abs(progress - 0.25) / 0.25)
      // A parabola that peaks at `height` halfway through.
      offsets.y -= 4 * height * progress * (1 - progress)
      offsets.sy += stretch
      offsets.sx -= 0.6 * stretch
    },
    end() {
      // The landing pushes the joints themselves, so the wobble outlasts the tween.
      sy.speed -= 1.6
      sx.speed += 1.1
    },
  }
  return [squat, flight]
}
