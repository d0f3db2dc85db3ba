import { type EffortLevel, effortLevels } from '../../../shared/models/effort'
import { parseCssColor } from '../../kit/color-under-point'
import { animateUnlessReduced, isReducedMotion } from '../../kit/motion/motion'
import { paintGlow, smoothstep } from './glow'
import { glowColor, type Rgb } from './glow-color'
import { knobWidth, lastStop, levelAt, magneticPlace, placeOfLevel, placeOfStop } from './slider-places'

/** What the slider is about now. */
export interface SliderSituation {
  value: EffortLevel
  lit: readonly EffortLevel[]
  disabled: boolean
  onLive(level: EffortLevel): void
}

const springs = {
  intro: { stiffness: 260, damping: 25 },
  free: { stiffness: 520, damping: 28 },
  dragged: { stiffness: 2600, damping: 92 },
}

const bloomSeconds = { opening: 1.7, closing: 0.35 }

/**
 * Moves the knob. It writes straight to its elements, in a loop that runs only while something moves, and is asked for
 * the situation whenever it needs it.
 */
export class SliderMotion {
  private readonly fill: HTMLElement
  private readonly canvas: HTMLCanvasElement
  private readonly knob: HTMLElement
  private readonly dots: HTMLElement[]
  private readonly colors: { accent: Rgb; second: Rgb }
  private readonly resizing = new ResizeObserver(() => this.measure())

  private width = 0
  private height = 0
  /** Middle of the knob, px from the track's left edge; its speed in px per second; where it is going. */
  private place = 0
  private speed = 0
  private target = 0
  /** Where the knob was going when the pointer was pressed. */
  private pressed = 0
  private spring: keyof typeof springs = 'intro'
  /** The level last reported. */
  private live: EffortLevel
  private bloom = 0
  private frame = 0
  private lastFrame = 0

  constructor(
    private readonly track: HTMLElement,
    private readonly situation: () => SliderSituation,
  ) {
    const find = <E extends HTMLElement>(selector: string) => track.querySelector<E>(selector) as E
    this.fill = find('.ep-fill')
    this.canvas = find<HTMLCanvasElement>('canvas')
    this.knob = find('.ep-thumb')
    this.dots = [...track.querySelectorAll<HTMLElement>('.ep-dot')]
    this.live = situation().value
    const [red, green, blue] = parseCssColor(getComputedStyle(track).getPropertyValue('--accent').trim())
    const accent: Rgb = [red, green, blue]
    this.colors = { accent, second: glowColor(accent) }
    this.measure()
    this.resizing.observe(track)
  }

  close(): void {
    this.resizing.disconnect()
    cancelAnimationFrame(this.frame)
  }

  /** From the track's left edge, also while the panel is still growing. */
  placeOf({ clientX }: { clientX: number }): number {
    const { left, width } = this.track.getBoundingClientRect()
    return (clientX - left) / (width / this.width || 1)
  }

  get trackWidth(): number {
    return this.width
  }

  get dragging(): boolean {
    return this.spring === 'dragged'
  }

  /** For a level that was chosen in another way than by dragging. */
  moveTo(level: EffortLevel): void {
    if (!this.dragging && level !== this.live) this.goTo(level)
  }

  dragTo(pointer: number): void {
    this.target = magneticPlace(pointer, this.situation().lit, this.width)
    if (!this.dragging) this.pressed = this.target
    this.spring = 'dragged'
    this.wake()
  }

  /** Lets the knob go, which carries on a little, and answers the level where it will rest. */
  release(): EffortLevel {
    const throwBy = Math.min(60, Math.max(-60, this.speed * 0.07))
    const clicked = Math.abs(this.target - this.pressed) < 3 // then the knob may still be far from the pointer
    const level = levelAt(clicked ? this.target : this.place + throwBy, this.situation().lit, this.width)
    this.goTo(level)
    return level
  }

  /** Draws again what only the situation has changed. */
  wake(): void {
    if (this.frame) return
    this.lastFrame = performance.now()
    this.frame = requestAnimationFrame(time => this.tick(time))
  }

  private goTo(level: EffortLevel): void {
    this.live = level
    this.spring = 'free'
    this.target = placeOfLevel(level, this.width)
    this.wake()
  }

  private measure(): void {
    const { clientWidth, clientHeight } = this.track
    if (clientWidth === 0 || clientWidth === this.width) return
    const first = this.width === 0
    this.width = clientWidth
    this.height = clientHeight
    this.canvas.width = Math.round(clientWidth * devicePixelRatio)
    this.canvas.height = Math.round(clientHeight * devicePixelRatio)
    this.target = placeOfLevel(this.situation().value, clientWidth)
    if (!first || isReducedMotion()) this.place = this.target
    else this.place = placeOfStop(0, clientWidth)
    this.paint(0)
    this.wake()
  }

  private tick(time: number): void {
    this.frame = 0
    const seconds = Math.min(1 / 30, Math.max(0.001, (time - this.lastFrame) / 1000))
    this.lastFrame = time
    const rests = this.move(seconds)
    this.openGlow(seconds)
    this.paint(isReducedMotion() ? 0 : time / 1000)
    this.reportLevel()
    const glows = !isReducedMotion() && !this.situation().disabled && (this.maxness > 0.01 || this.bloom > 0)
    if (!rests || glows) this.frame = requestAnimationFrame(next => this.tick(next))
  }

  /** True once the knob has come to rest. */
  private move(seconds: number): boolean {
    const { stiffness, damping } = springs[this.spring]
    const steps = Math.ceil(seconds / 0.004)
    for (let i = 0; i < steps; i++) {
      this.speed += ((-stiffness * (this.place - this.target) - damping * this.speed) * seconds) / steps
      this.place += (this.speed * seconds) / steps
    }
    this.stopAtEnds()
    if (this.dragging || Math.abs(this.place - this.target) >= 0.15 || Math.abs(this.speed) >= 2) return false
    this.place = this.target
    this.speed = 0
    this.spring = 'free'
    return true
  }

  private stopAtEnds(): void {
    const [start, end] = [placeOfStop(0, this.width), placeOfStop(lastStop, this.width)]
    const beyond = this.place < start ? -1 : this.place > end ? 1 : 0
    if (beyond === 0) return
    this.place = beyond < 0 ? start : end
    if (this.speed * beyond <= 0) return
    const hit = Math.abs(this.speed)
    this.speed = 0
    if (hit > 60 && !this.dragging) this.squash(Math.min(0.12, hit / 4000), beyond < 0 ? 'left' : 'right')
  }

  private squash(by: number, side: 'left' | 'right'): void {
    this.knob.style.transformOrigin = `${side} center`
    animateUnlessReduced(this.knob, [{ scale: `${1 - by} 1` }, { scale: '1 1' }], {
      duration: 300,
      easing: 'cubic-bezier(0.3, 1.6, 0.5, 1)',
    })
  }

  private get progress(): number {
    const [start, end] = [placeOfStop(0, this.width), placeOfStop(lastStop, this.width)]
    return Math.min(1, Math.max(0, (this.place - start) / (end - start)))
  }

  /** 0 up to the last stop but one, 1 at the last. */
  private get maxness(): number {
    return this.situation().disabled ? 0 : smoothstep(0.8, 1, this.progress)
  }

  private openGlow(seconds: number): void {
    const opens = this.maxness > 0.98
    const change = opens ? seconds / bloomSeconds.opening : -seconds / bloomSeconds.closing
    this.bloom = isReducedMotion() ? Number(opens) : Math.min(1, Math.max(0, this.bloom + change))
  }

  private paint(time: number): void {
    const { maxness, bloom, progress, place, width } = this
    this.knob.style.translate = `${place - knobWidth / 2}px`
    this.fill.style.scale = `${place / width} 1`
    this.fill.style.opacity = String(1 - maxness * smoothstep(0, 0.55, bloom))
    this.canvas.style.opacity = String(maxness)
    for (const [stop, dot] of this.dots.entries()) {
      dot.classList.toggle('under', stop > 0 && placeOfStop(stop, width) <= place + 3)
    }
    this.track.classList.toggle('max', maxness > 0 && place > placeOfStop(lastStop - 0.4, width))
    const context = this.canvas.getContext('2d')
    if (context) paintGlow(context, width, this.height, { maxness, bloom, progress, place, time, ...this.colors })
  }

  private reportLevel(): void {
    const { lit, disabled, onLive } = this.situation()
    const level = levelAt(this.place, lit, this.width)
    this.knob.classList.toggle('max', level === 'max' && !disabled)
    if (!this.dragging || level === this.live) return // wherever else it goes was told when it set out
    this.live = level
    onLive(level)
    animateUnlessReduced(this.dots[effortLevels.indexOf(level)], [{ scale: 1 }, { scale: 2.4 }, { scale: 1 }], {
      duration: 420,
      easing: 'cubic-bezier(0.2, 1.4, 0.4, 1)',
    })
  }
}
