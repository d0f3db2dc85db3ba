/*
 * Animates the petals, core and rotor of a drawn logo through the Web Animations API. Endless work
 * and the way back to rest are kept in two lists, so that each can cancel the other; opening,
 * waving and blooming run out by themselves. All of them go through `play`, which marks the logo
 * with `data-moving` until no animation of its kind is left in it.
 */
import { isReducedMotion } from '../motion/motion'
import { makeSpringEasing } from '../motion/spring-easing'
import { petalTransform, sparkPetals } from './spark-petals'

const stepEasing = makeSpringEasing(0.62)
const settleEasing = makeSpringEasing(0.72)
const bloomEasing = makeSpringEasing(0.5)
const inOut = 'cubic-bezier(0.37, 0, 0.63, 1)'

const breathMs = 1500
/**
 * Eight steps make one turn, so a step takes 1180 ms: about 732 ms of springing (0.62 of it), then
 * rest.
 */
const turnMs = 9440
const forever = Number.POSITIVE_INFINITY

/** Moves the slices of one drawn logo. */
export class SparkMotion {
  /**
   * An empty list means that the logo is not working; `work`, `settle` and `wave` decide by that.
   */
  private working: Animation[] = []
  private settling: Animation[] = []

  constructor(private readonly logo: HTMLElement) {}

  /** Petals breathe in a wave round the flower, and the flower turns on step by step, until `settle`. */
  work(): void {
    cancel(this.settling)
    if (this.working.length > 0) return
    const { rotor, core, petals } = slicesOf(this.logo)
    // With reduced motion nothing turns or swells; only the opacity pulses.
    if (isReducedMotion()) {
      const pulse = { duration: 1600, easing: 'ease-in-out', iterations: forever }
      this.working = play(this.logo, [
        [core, [{ opacity: 1 }, { opacity: 0.55 }, { opacity: 1 }], pulse],
        [this.logo, [{ opacity: 1 }, { opacity: 0.7 }, { opacity: 1 }], pulse],
      ])
      return
    }
    const breath = { duration: breathMs, iterations: forever }
    // The negative delay starts a petal in the middle of its breath: at 90 degrees it is 375 of
    // 1500 ms in. The wave is thus complete from the first frame, with no petal waiting for its
    // turn.
    this.working = play(this.logo, [
      [
        this.logo,
        [{ transform: 'scale(0.62) rotate(-35deg)', opacity: 0.35 }, {}],
        { duration: 720, easing: bloomEasing },
      ],
      [rotor, eightSteps, { duration: turnMs, iterations: forever, delay: 260 }],
      [core, scales(0.93, 1.06, 0.93), breath],
      ...petals.map(
        ({ slice, axis }): Move => [slice, swells(axis, 0.87, 1.15, 0.87), { ...breath, delay: -lag(axis, breathMs) }],
      ),
    ])
  }

  /** Comes to rest from the pose it has, by the shorter way round. */
  settle(): void {
    // A logo drawn at rest calls this too, and has no pose to come back from.
    if (this.working.length === 0) return
    const { rotor, core, petals } = slicesOf(this.logo)
    const rest = 'rotate(0deg)'
    // The current pose is read here, before the cancelling below. Once the animations are gone,
    // the computed transforms are those of rest and the logo would jump.
    const moves: Move[] = [
      [rotor, [{ transform: `rotate(${shorterWay(rotationOf(rotor))}deg)` }, { transform: rest }], { duration: 900 }],
      [core, [{ transform: transformOf(core) }, { transform: 'scale(1)' }], { duration: 700 }],
      ...petals.map(
        ({ slice, axis }): Move => [
          slice,
          [{ transform: transformOf(slice) }, { transform: petalTransform(axis, 1) }],
          { duration: 760 },
        ],
      ),
    ]
    cancel(this.working)
    if (isReducedMotion()) return
    for (const [, , options] of moves) options.easing = settleEasing
    this.settling = play(this.logo, moves)
  }

  /** Opens out of nothing, once. */
  open(): void {
    if (isReducedMotion()) return
    // Petals start one after another: the one at 180 degrees waits 80 + 210 = 290 ms. The
    // backwards fill holds it small and transparent until then.
    const { rotor, core, petals } = slicesOf(this.logo)
    play(this.logo, [
      [core, [{ transform: 'scale(0)' }, {}], { duration: 700, easing: bloomEasing }],
      [rotor, [{ transform: 'rotate(-50deg)' }, {}], { duration: 1300, easing: settleEasing }],
      ...petals.map(
        ({ slice, axis }): Move => [
          slice,
          [{ transform: petalTransform(axis, 0.05), opacity: 0 }, { transform: petalTransform(axis, 1) }],
          { duration: 900, easing: bloomEasing, delay: 80 + lag(axis, 420) },
        ],
      ),
    ])
  }

  /** A small wave, when the pointer comes. */
  wave(): void {
    const { rotor, petals } = slicesOf(this.logo)
    // The first petal speaks for the whole logo, as opening, settling and waving each animate it.
    // A logo without petals gives undefined here, which also counts as busy.
    const busy = this.working.length > 0 || petals[0]?.slice.getAnimations().length !== 0
    if (busy || isReducedMotion()) return
    play(this.logo, [
      [rotor, [0, 18, 0].map(angle => ({ transform: `rotate(${angle}deg)`, easing: inOut })), { duration: 900 }],
      ...petals.map(
        ({ slice, axis }): Move => [slice, swells(axis, 1, 1.14, 1), { duration: 620, delay: lag(axis, 380) }],
      ),
    ])
  }

  close(): void {
    // Working animations repeat forever and end only by being cancelled.
    cancel(this.working)
    cancel(this.settling)
  }
}

/** Lets a drawn logo (the element with the class `spark`) bloom. Answers what it started. */
export function playLogoBloom(logo: HTMLElement, delay = 0): Animation[] {
  const { rotor, core, petals } = slicesOf(logo)
  return play(logo, [
    [rotor, [{ transform: 'rotate(-45deg)' }, {}], { duration: 1300, easing: settleEasing, delay }],
    [core, scales(0.9, 1.1, 1), { duration: 1000, delay: delay + 60 }],
    ...petals.map(
      ({ slice, axis }): Move => [
        slice,
        swells(axis, 0.9, 1.2, 1),
        { duration: 950, delay: delay + 100 + lag(axis, 520) },
      ],
    ),
  ])
}

type Move = [slice: Element | null, keyframes: Keyframe[], options: KeyframeAnimationOptions]

/** The picture is cut into its slices only while they move: at rest it is drawn whole, without seams. */
function play(logo: HTMLElement, moves: Move[]): Animation[] {
  // A slice that was not found is skipped. The options come last, so a move can override the id
  // and the fill.
  const started = moves.flatMap(
    ([slice, keyframes, options]) => slice?.animate(keyframes, { id: 'spark', fill: 'backwards', ...options }) ?? [],
  )
  logo.toggleAttribute('data-moving', true)
  // Cancelling rejects `finished`, hence allSettled. Another batch may have started by then, as
  // when `settle` follows `work`, so the mark goes only if no 'spark' animation is left.
  void Promise.allSettled(started.map(animation => animation.finished)).then(() => {
    const moving = logo.getAnimations({ subtree: true }).some(animation => animation.id === 'spark')
    logo.toggleAttribute('data-moving', moving)
  })
  return started
}

function cancel(animations: Animation[]) {
  // The splice empties the caller's own array, so its length is zero again right after this.
  for (const animation of animations.splice(0)) animation.cancel()
}

function slicesOf(logo: HTMLElement) {
  // Petals are matched to their axes by position, so they must be drawn in the order of
  // `sparkPetals`.
  const slices = [...logo.querySelectorAll('.spark-petal')]
  return {
    rotor: logo.querySelector('.spark-rot'),
    core: logo.querySelector('.spark-core'),
    petals: sparkPetals.flatMap(({ axis }, i) => (slices[i] ? { slice: slices[i], axis } : [])),
  }
}

/** A wave runs clockwise round the flower, from the top. */
const lag = (axis: number, wholeWay: number) => (axis / 360) * wholeWay

/**
 * The sizes are spread evenly over the duration: of three, the middle one is reached halfway. The
 * easing applies to each stretch between two of them.
 */
const swells = (axis: number, ...sizes: number[]): Keyframe[] =>
  sizes.map(size => ({ transform: petalTransform(axis, size), easing: inOut }))

const scales = (...sizes: number[]): Keyframe[] => sizes.map(size => ({ transform: `scale(${size})`, easing: inOut }))

/** Springs on by 45 degrees, rests, and so on. */
const eightSteps: Keyframe[] = [
  ...Array.from({ length: 8 }, (_, step) => [
    { offset: step / 8, transform: `rotate(${step * 45}deg)`, easing: stepEasing },
    { offset: (step + 0.62) / 8, transform: `rotate(${(step + 1) * 45}deg)` },
  ]).flat(),
  { offset: 1, transform: 'rotate(360deg)' },
]

const transformOf = (slice: Element | null) => (slice ? getComputedStyle(slice).transform : 'none')

function rotationOf(slice: Element | null) {
  // In the matrix of a rotation, a is the cosine and b the sine. A rotor at 270 degrees gives 0
  // and -1, thus -90, and settles by turning on 90 degrees instead of back 270. Without a
  // transform the angle is 0.
  const { a, b } = new DOMMatrix(transformOf(slice))
  return (Math.atan2(b, a) * 180) / Math.PI
}

/** An angle as one between -180 and 180 degrees. */
const shorterWay = (angle: number) => (((angle % 360) + 540) % 360) - 180
