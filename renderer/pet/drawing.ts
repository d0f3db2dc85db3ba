/*
 * Takes the joints and offsets of a `PetBody` once per frame and turns them into CSS transforms,
 * opacities and visibilities. `draw` handles the duck, the sock in its beak and the sleep mark,
 * while `drawSock` handles the sock that is not held. Both end in `write`, which compares each
 * value with the last one written for that part and property. The texts are rounded first, so a
 * joint that moves by less than the last digit causes no write.
 */
import type { PetBody } from './body'
import type { Kinematics } from './kinematics'
import { petRig } from './rig'
import type { Sock } from './sock'

/** The elements that make up the duck. `stage` is the strip on which it lives. */
export const petPartNames = [
  'stage',
  'bot',
  'body',
  'legL',
  'legR',
  'upper',
  'head',
  'front',
  'low',
  'strip',
  'mouth',
  'open',
  'pupil',
  'lidTop',
  'lidBot',
  'lidHappy',
  'held',
  'sock',
  'zz',
] as const

export type PetPartName = (typeof petPartNames)[number]
export type PetParts = Record<PetPartName, HTMLElement | SVGElement>

interface Place {
  x: number
  stageHeight: number
  /** The sock in the beak. */
  sock: Sock | null
}

/** Writes the joints to the page, and only what has changed. */
export class PetDrawing {
  /** The beak is so far open that it has another picture. */
  wide = false
  /**
   * Keyed by part and property, such as `head transform`. It holds only while nothing else sets
   * these properties on the elements, since a change from elsewhere would go unnoticed here.
   */
  private readonly written = new Map<string, string>()

  constructor(
    private readonly parts: PetParts,
    private readonly kinematics: Kinematics,
  ) {}

  draw(body: PetBody, { x, stageHeight, sock }: Place): void {
    const { joints, offsets, breathing, bobbing } = body
    const { face, drop, sx, sy, legL, legR, upper, head, px, py } = joints
    // In the middle of a turn it would vanish for a frame.
    const flip = Math.sign(face.value || 1) * Math.max(0.04, Math.abs(face.value))
    const { scale } = this.kinematics
    this.move('bot', `translate(${px2(x)},${px2(drop.value + offsets.y + bobbing)})`)
    this.move('body', `scale(${fixed(flip * (sx.value + offsets.sx))},${fixed(sy.value + offsets.sy)})`)
    this.move('legL', turn(legL.value))
    this.move('legR', turn(legR.value))
    this.move('upper', `translate(0,${breathing.toFixed(1)}px) ${turn(upper.value)}`)
    this.move('head', turn(head.value + offsets.head))
    this.move('front', turn(head.value + offsets.head))
    this.move('pupil', `translate(${px2(px.value * scale)},${px2(py.value * scale)})`)
    this.drawBeak(joints.jaw.value)
    this.drawLids(joints.happy.value, joints.lid.value + offsets.lid)
    this.drawMark(body, x, stageHeight)
    this.show('held', sock !== null)
    if (!sock) return
    // The head's own turn is taken out: the sock hangs straight down, whatever holds it.
    const side = flip < 0 ? -1 : 1
    // With `side` 1, a swing of 12, a lean of -30 and a head at -32, the sock is turned by 74
    // degrees, which leaves 12 on the screen.
    const angle = joints.swing.value * side - (upper.value + head.value + offsets.head)
    this.move('held', `${turn(angle)} scaleX(${side * sock.flip})`)
  }

  drawSock(sock: Sock): void {
    this.show('sock', sock.shown)
    if (!sock.shown) return
    this.move('sock', sock.transform)
    this.fade('sock', sock.opacity)
  }

  private drawBeak(jaw: number): void {
    const open = Math.max(0, jaw)
    // Two thresholds keep the picture from flickering: at 0.55 a wide beak stays wide and a narrow
    // one stays narrow.
    this.wide = open > (this.wide ? 0.48 : 0.62)
    // The lower beak reaches its full turn at a jaw of 0.5, before the other picture takes over at
    // 0.62.
    this.move('low', turn(-petRig.wedge * Math.min(1, open / 0.5)))
    this.show('open', this.wide)
    this.show('strip', !this.wide)
    this.show('low', !this.wide)
    this.show('mouth', !this.wide && open > 0.004)
  }

  private drawLids(happy: number, lid: number): void {
    const smile = Math.min(1, Math.max(0, happy))
    // The blink is added to the lid's joint, so the sum can exceed 1 and is cut. Happy eyes push
    // the lids away: a shut lid moves 54 px, at half a smile only 27.
    const closed = Math.min(1, Math.max(0, lid)) * (1 - smile) * 54
    this.move('lidTop', `translate(0,${px2(closed)})`)
    this.move('lidBot', `translate(0,${px2(-closed)})`)
    this.fade('lidHappy', smile < 0.01 ? 0 : smile)
  }

  private drawMark(body: PetBody, x: number, stageHeight: number): void {
    const shown = body.joints.zz.value
    const rise = body.markPhase
    // Fades in over the first fifth of the way and out over the last three tenths: at 0.1 and at
    // 0.85 it has half its strength.
    this.fade('zz', shown > 0.01 ? Math.min(1, rise / 0.2) * Math.min(1, (1 - rise) / 0.3) * shown : 0)
    if (shown <= 0.01) return
    const [left, top] = this.kinematics.onHead(petRig.crown, body.posture(x), stageHeight)
    this.move('zz', `translate(${px2(left + 6 * rise)},${px2(top - 14 * rise)})`)
  }

  private move(part: PetPartName, transform: string): void {
    this.write(part, 'transform', transform)
  }

  private fade(part: PetPartName, opacity: number): void {
    this.write(part, 'opacity', opacity.toFixed(3))
  }

  private show(part: PetPartName, shown: boolean): void {
    this.write(part, 'visibility', shown ? 'visible' : 'hidden')
  }

  private write(part: PetPartName, property: string, value: string): void {
    const key = `${part} ${property}`
    if (this.written.get(key) === value) return
    this.written.set(key, value)
    this.parts[part].style.setProperty(property, value)
  }
}

const fixed = (value: number) => value.toFixed(4)
const px2 = (value: number) => `${value.toFixed(2)}px`
const turn = (angle: number) => `rotate(${angle.toFixed(2)}deg)`
