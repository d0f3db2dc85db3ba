import { turnedPoint } from './matrix'
import { type Point, sockRig } from './rig'

/** So long a sock lies there before it fades. */
const stayMs = 26_000

/** The sock that falls, lies and is thrown. In the beak it belongs to the duck. */
export class Sock {
  readonly width: number
  readonly height: number
  /** The sock's middle on the strip, and its speed, px per second. */
  x = 0
  y = 0
  vx = 0
  vy = 0
  /** Degrees now, and once it lies. */
  angle = 0
  rest = 90
  /** -1 is mirrored. */
  flip = 1
  landed = true
  shown = false
  opacity = 0
  /** When the sock's stay began; 0 while that doesn't count. */
  since = 0

  constructor(private readonly scale: number) {
    this.width = sockRig.width * scale
    this.height = sockRig.height * scale
  }

  /** Lets it fall from above the strip, to lie on the side named by 1 or -1. */
  drop(x: number, stageHeight: number, side: 1 | -1): void {
    const angle = Math.random() * 60 - 30
    const y = -0.2 * stageHeight - this.width
    Object.assign(this, { x, y, angle, vx: 0, vy: 0, rest: 90 * side, flip: side, since: 0 })
    this.fly()
  }

  /** Leaves the beak, in which it was held at the cuff. */
  throwFrom([x, y]: Point, angle: number, facesLeft: boolean, speed: number, now: number): void {
    const [dx, dy] = this.cuffAt(angle)
    const away = facesLeft ? -1 : 1
    Object.assign(this, { x: x - dx, y: y - dy, angle, rest: -90 * away, since: now })
    Object.assign(this, { vx: away * speed, vy: -0.35 * speed })
    this.fly()
  }

  private fly(): void {
    this.landed = false
    this.shown = true
    this.opacity = 1
  }

  hide(): void {
    this.shown = false
  }

  /** The height of its middle when it lies, a little sunk in. */
  floorY(stageHeight: number): number {
    return stageHeight - this.width / 2 + 1
  }

  /** From its middle to its cuff. */
  cuffAt(angle: number, flip = this.flip): Point {
    const [x, y] = sockRig.hold
    return turnedPoint(angle, [flip * (x * this.scale - this.width / 2), y * this.scale - this.height / 2])
  }

  step(seconds: number, now: number, stageHeight: number): void {
    if (!this.shown) return
    this.x += this.vx * seconds
    this.angle += (this.rest - this.angle) * Math.min(1, (this.landed ? 12 : 7) * seconds)
    if (this.landed) this.lie(seconds, now)
    else this.fall(seconds, now, this.floorY(stageHeight))
  }

  private fall(seconds: number, now: number, floor: number): void {
    this.vy += 1500 * seconds
    this.y += this.vy * seconds
    if (this.y < floor) return
    this.y = floor
    this.landed = this.vy <= 160
    this.vy *= this.landed ? 0 : -0.26
    if (this.landed) this.since ||= now
  }

  private lie(seconds: number, now: number): void {
    this.vx *= Math.exp(-14 * seconds)
    if (Math.abs(this.vx) < 2) this.vx = 0
    if (Math.abs(this.rest - this.angle) < 0.05) this.angle = this.rest
    if (this.since && now - this.since > stayMs) this.opacity -= seconds / 0.8
    if (this.opacity <= 0) this.hide()
  }

  /** The sock's time is over. */
  fadeSoon(now: number): void {
    this.since = Math.min(this.since || now, now - stayMs)
  }

  get transform(): string {
    const [left, top] = [this.x - this.width / 2, this.y - this.height / 2]
    return `translate(${left.toFixed(2)}px,${top.toFixed(2)}px) rotate(${this.angle.toFixed(2)}deg) scaleX(${this.flip})`
  }
}
