import type { EditText, TextAnimation } from '../../../shared/studio/edit-spec'
import { easeOutBack, easeOutCubic, progressOf } from '../picture/easing'

/** A text at one moment of its coming and going. */
export interface TextMotion {
  /** As much of the text as is there. */
  text: string
  opacity: number
  /** How far it has come in, from 0 to 1. */
  arrived: number
  /** Downwards, in pixels of a 1080p frame. */
  shift: number
  scale: number
}

interface Moment {
  text: string
  /** Seconds. */
  age: number
  length: number
  /** From 0 to 1 while it comes: evenly, and eased. */
  coming: number
  arrived: number
  /** From 1 to 0 while it goes. */
  staying: number
}

export function textMotion({ text, start, end, animate = 'fade' }: EditText, time: number): TextMotion {
  const [age, length] = [time - start, Math.max(0.1, end - start)]
  const coming = progressOf(age, Math.min(0.55, length / 3))
  const arrived = easeOutCubic(coming)
  const staying = easeOutCubic(progressOf(length - age, Math.min(0.4, length / 3)))
  const faded = { text, opacity: arrived * staying, arrived, shift: 0, scale: 1 }
  return { ...faded, ...animations[animate]({ text, age, length, coming, arrived, staying }) }
}

/** What each does otherwise than fading. */
const animations: Record<TextAnimation, (moment: Moment) => Partial<TextMotion>> = {
  fade: () => ({}),
  rise: ({ arrived, staying }) => ({ shift: 26 * (1 - arrived) - 10 * (1 - staying) }),
  pop: ({ coming }) => ({ scale: 0.9 + 0.1 * easeOutBack(coming) }),
  typewriter: ({ text, age, length, staying }) => {
    const characters = [...text]
    const typing = Math.max(0.05, Math.min(1.6, length / 2, 0.07 * characters.length))
    return {
      text: characters.slice(0, Math.ceil(characters.length * progressOf(age, typing))).join(''),
      opacity: staying,
    }
  },
  none: () => ({ opacity: 1, arrived: 1 }),
}
