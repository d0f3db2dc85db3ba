/*
 * Turns a pose and the facts of the moment into targets for the joints, and then steps each joint
 * by the time passed. Tweens are kept apart as offsets, so a blink adds to the lid without
 * touching its target. Breathing, stepping and the sleep mark run on phases that grow with time or
 * with the distance walked. `stride` has to come before `follow` in a frame, or legs and bobbing
 * lag one frame behind the place.
 */
import type { Kinematics, Posture } from './kinematics'
import type { Pose } from './pose'
import type { Point } from './rig'
import { createJoints } from './springs'
import { type Offsets, Tweens, wave } from './tweens'

interface Moment {
  seconds: number
  now: number
  /** -1 while it walks to the left, 1 to the right. */
  way: -1 | 0 | 1
  calm: boolean
  holding: boolean
  gaze: Point
}

const circle = 2 * Math.PI
const between = (low: number, high: number) => low + Math.random() * (high - low)

/** The joints of the duck: they follow the pose, and never keep quite still. */
export class PetBody {
  readonly joints = createJoints()
  readonly tweens = new Tweens()
  offsets: Offsets = this.tweens.at(0)
  /** Px that breathing lifts the upper body, and walking the whole. */
  breathing = 0
  bobbing = 0
  /** How far the sleep mark is on its way up, from 0 to 1. */
  markPhase = 0

  private stridePhase = 0
  private swingPhase = 0
  private breathPhase = between(0, circle)
  private beak = { open: false, till: 0 }
  private nextBlink = 0

  constructor(private readonly kinematics: Kinematics) {}

  posture(x: number): Posture {
    const { drop, face, upper, head, sx, sy } = this.joints
    return {
      x,
      drop: drop.value,
      face: face.value,
      lean: upper.value,
      head: head.value,
      sx: sx.value,
      sy: sy.value,
    }
  }

  get isStill(): boolean {
    return Object.values(this.joints).every(joint => joint.isStill)
  }

  /** One stride is 30 px long. */
  stride(px: number): void {
    this.stridePhase += (Math.PI * px) / 15
  }

  follow(pose: Pose, moment: Moment): void {
    const { seconds, now, calm, way } = moment
    this.swingPhase += circle * seconds * (pose.zz ? 0.25 : 0.62)
    this.aimLegs(pose, moment)
    this.aimHead(pose, moment)
    // A blink that starts now has to be played before `tweens.at` below reads the offsets for this
    // frame.
    this.blink(pose, now)
    for (const joint of Object.values(this.joints)) joint.step(seconds)
    this.offsets = this.tweens.at(now)

    this.breathPhase += (circle * seconds) / (pose.zz ? 4.6 : 3.4)
    // With less motion the mark stands still halfway up, where `PetDrawing` shows it at its full
    // strength.
    this.markPhase = calm ? 0.5 : (this.markPhase + seconds / 2.6) % 1
    this.breathing = calm ? 0 : Math.sin(this.breathPhase) * (pose.zz ? 0.9 : 0.55)
    // The absolute sine lifts twice per stride: from phase 0, 7.5 px of walking give 1.6 px
    // upwards, 15 px give 0 again.
    this.bobbing = way === 0 ? 0 : -1.6 * Math.abs(Math.sin(this.stridePhase))
  }

  private aimLegs({ sit, swinging }: Pose, { way, calm }: Moment): void {
    const { drop, legL, legR } = this.joints
    const swing = sit && swinging && !calm ? 9 * Math.sin(this.swingPhase) : 0
    const stride = way === 0 ? 0 : 15 * Math.sin(this.stridePhase)
    drop.target = sit ? this.kinematics.sitDrop : 0
    legL.target = (sit ? 24 : 0) + 2 + stride + swing
    // Mirrors `legL`, so the legs part: 7.5 px into a stride they aim at 17 and -17 degrees.
    legR.target = (sit ? 24 : 0) - 2 - stride - swing
  }

  private aimHead(pose: Pose, { now, way, holding, gaze }: Moment): void {
    const { face, upper, head, jaw, lid, happy, zz, px, py, swing } = this.joints
    face.target = pose.face
    upper.target = pose.lean + (way === 0 ? 0 : 2.2 * Math.sin(2 * this.stridePhase))
    head.target = pose.head
    // `flap` runs only while the pose talks. The width is drawn anew each frame, so an open beak
    // trembles.
    jaw.target = pose.jaw + (pose.talk && this.flap(now) ? between(0.2, 0.42) : 0)
    lid.target = pose.lid
    happy.target = pose.happy
    zz.target = pose.zz ? 1 : 0
    px.target = gaze[0]
    py.target = gaze[1]
    if (holding) swing.target = 12 * way
  }

  /** Whether a talking beak is open now. */
  private flap(now: number): boolean {
    const { beak } = this
    if (now > beak.till) {
      // An open beak always closes next; a closed one opens in four of five cases, or else stays
      // shut for another spell.
      beak.open = !beak.open && Math.random() < 0.8
      const pauses = Math.random() < 0.18
      beak.till = now + (beak.open ? between(90, 170) : pauses ? between(500, 1100) : between(60, 220))
    }
    return beak.open
  }

  private blink({ lid }: Pose, now: number): void {
    // Zero means that no blink is planned yet, so the first call only sets a time.
    this.nextBlink ||= now + between(1800, 4000)
    if (now < this.nextBlink) return
    // Planned before the lid is looked at: a blink that falls on nearly closed eyes is dropped,
    // not put off.
    this.nextBlink = now + between(2400, 6000)
    if (lid >= 0.9) return
    const once = {
      duration: 150,
      add(offsets: Offsets, progress: number) {
        offsets.lid += wave(progress)
      },
    }
    this.tweens.play(now, once, ...(Math.random() < 0.18 ? [{ ...once, delay: 230 }] : []))
  }
}
