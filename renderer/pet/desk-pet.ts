import { ActPlayer } from './act-player'
import * as acts from './acts'
import { PetBody } from './body'
import { PetDrawing, type PetParts } from './drawing'
import { gazeAt, gazeFor } from './gaze'
import { Kinematics } from './kinematics'
import { fadingShake, jump, moveHead } from './movements'
import { newPose } from './pose'
import { type Point, petRig, sockRig } from './rig'
import { Sock } from './sock'
import { wave } from './tweens'

/** What the chat does. */
type PetMood = 'idle' | 'typing' | 'think' | 'talk'

const moodActs = { idle: acts.idle, typing: acts.attend, think: acts.think, talk: acts.talk }

interface PetOptions {
  /** Pixels. */
  height: number
  /** The user wants less motion: it only looks, sleeps and makes happy eyes. */
  calm: boolean
  /** Milliseconds without anything happening. */
  sleepAfter?: number
}

/**
 * A small robot duck on the edge of the message box. It plays one act at a time and draws itself once per frame;
 * `frame` is to be called with the time stamps of animation frames, which all times here go by.
 */
export class DeskPet {
  readonly pose = newPose()
  readonly sock: Sock
  readonly body: PetBody
  private readonly kinematics: Kinematics
  private readonly drawing: PetDrawing

  now = performance.now()
  actName = ''
  /** It only breathes, and nothing has come that wakes it. */
  asleep = false
  calm: boolean
  readonly sleepAfter: number
  lastActive = this.now
  lastSock = this.now - 40_000
  /** Left edge on the strip; where it walks to; px per second. */
  x = 0
  goal: number | null = null
  speed = acts.strollSpeed

  private mood: PetMood = 'idle'
  private readonly player = new ActPlayer(() => this.moodAct())
  private holding = false
  private hasContent = false
  private pointer: { x: number; y: number; at: number } | null = null
  private stage = { left: 0, top: 0, width: 300, height: 140 }

  constructor(
    private readonly parts: PetParts,
    { height, calm, sleepAfter = 240_000 }: PetOptions,
  ) {
    const scale = height / petRig.height
    this.calm = calm
    this.sleepAfter = sleepAfter
    this.kinematics = new Kinematics(scale)
    this.sock = new Sock(scale * sockRig.scale)
    this.body = new PetBody(this.kinematics)
    this.drawing = new PetDrawing(parts, this.kinematics)
    this.measure()
    this.x = this.home
    this.playMood()
  }

  setMood(mood: PetMood): void {
    if (mood === this.mood) return
    this.mood = mood
    this.lastActive = this.now
    this.playMood()
  }

  /** A key was typed. */
  key(): void {
    this.lastActive = this.now
    if (this.mood === 'typing' && !this.calm) this.nod(-3.5, 160)
  }

  /** An answer has ended, well or not. */
  done(ok: boolean): void {
    this.react(ok ? acts.cheer(this) : acts.oops(this))
  }

  pat(): void {
    this.react(acts.pat(this))
  }

  setCalm(calm: boolean): void {
    if (calm === this.calm) return
    this.calm = calm
    if (calm) this.playMood()
  }

  setPointer(x: number, y: number): void {
    this.pointer = { x, y, at: this.now }
  }

  /** Something stands in the message box, over which a sitting duck would sink. */
  setContent(hasContent: boolean): void {
    this.hasContent = hasContent
    this.asleep = false
  }

  get canSit(): boolean {
    return !this.hasContent
  }

  /** The place at the right end, from which it sets out. */
  get home(): number {
    return Math.max(0, this.stage.width - this.kinematics.width - 2)
  }

  /** Reads the strip anew. Its right end stays where it was on the screen, and so does the duck. */
  measure(): void {
    const { left, top, width, height } = this.parts.stage.getBoundingClientRect()
    const wider = width ? width - this.stage.width : 0
    this.stage = { left, top, width: width || this.stage.width, height: height || this.stage.height }
    if (wider === 0) return
    this.asleep = false
    this.x += wider
    this.sock.x += wider
    if (this.goal !== null) this.goal = Math.min(this.home, Math.max(0, this.goal + wider))
    if (this.sock.x < 0 || this.sock.x > this.stage.width) this.sock.fadeSoon(this.now)
  }

  frame(time: number): void {
    const seconds = Math.min(0.05, Math.max(0, (time - this.now) / 1000))
    this.now = time
    this.keepInside()
    this.player.goOn(time)
    const way = this.walkOn(seconds)
    const { pose, calm, x, holding, now, stage, sock } = this
    this.body.follow(pose, { seconds, now, way, calm, holding, gaze: this.gaze() })
    this.drawing.draw(this.body, { x, stageHeight: stage.height, sock: holding ? sock : null })
    sock.step(seconds, now, stage.height)
    this.drawing.drawSock(sock)
    this.asleep = this.pose.zz && this.body.isStill
  }

  /**
   * Milliseconds until another frame is worth its while: every second one shows a slow movement, every third that it
   * breathes. After four its time would slow down, as a frame counts for 50 at most.
   */
  get pause(): number {
    const falls = this.sock.shown && !this.sock.landed
    const hurries = this.goal !== null && this.speed > acts.strollSpeed
    if (falls || hurries || this.pose.talk || this.body.tweens.any) return 0
    return this.body.isStill && !this.pose.swinging && this.goal === null ? 36 : 20
  }

  /** What the duck is up to, for a look from outside. */
  state() {
    const { pose, sock, body, stage } = this
    const round = (value: number) => Math.round(value * 10) / 10
    const [cuffX, cuffY] = sock.cuffAt(sock.rest)
    return {
      mood: this.mood,
      act: this.actName,
      x: Math.round(this.x),
      home: Math.round(this.home),
      sitting: pose.sit,
      holding: this.holding,
      sock: sock.shown ? (sock.landed ? 'down' : 'falling') : null,
      asleep: this.actName === 'sleep',
      calm: this.calm,
      face: pose.face === 1 ? 'left' : 'right',
      joints: {
        upper: Math.round(body.joints.upper.value),
        head: Math.round(body.joints.head.value),
        jaw: Math.round(body.joints.jaw.value * 100) / 100,
      },
      wide: this.drawing.wide,
      tip: this.onHead(petRig.tip).map(round),
      cuff: sock.shown ? [sock.x + cuffX, sock.floorY(stage.height) + cuffY].map(round) : null,
    }
  }

  /** Plays something on demand. */
  start(name: 'sock' | 'sit' | 'dream' | 'sleep' | 'walk'): void {
    this.lastActive = this.now
    const act = {
      sock: () => acts.fetchSock(this),
      sit: () => acts.sit(this, 8000, false),
      dream: () => acts.sit(this, 10_000, true),
      sleep: () => acts.sleep(this),
      walk: () => acts.walk(this, this.spot()),
    }[name]
    if (this.calm && (name === 'sock' || name === 'walk')) return
    this.run(acts.sequence(act(), acts.idle(this)))
  }

  // What acts use.

  /** Somewhere else on the strip. */
  spot(): number {
    const { home, x } = this
    const far = Math.min(60, home / 3)
    const tries = Array.from({ length: 8 }, () => Math.random() * home)
    return tries.find(place => Math.abs(place - x) > far) ?? (home - x > home / 2 ? home : 0)
  }

  isPointerNear(): boolean {
    if (!this.pointer || this.now - this.pointer.at > 4000) return false
    const [eyeX, eyeY] = this.kinematics.sized(petRig.eye)
    const { left, top, height } = this.stage
    const x = left + this.x + eyeX
    const y = top + height - this.kinematics.ground + eyeY
    return Math.hypot(this.pointer.x - x, this.pointer.y - y) < 260
  }

  /** Lets a sock fall so that a duck which sits at `place` reaches its cuff. */
  dropSock(side: 1 | -1, distance: number) {
    const { sock, stage, home } = this
    const [cuffX, cuffY] = sock.cuffAt(90 * side, side)
    const reach = this.kinematics.reach(sock.floorY(stage.height) + cuffY - 0.6, side, stage.height)
    const place = Math.min(home, Math.max(0, this.x - side * distance))
    sock.drop(place + reach.dx - cuffX, stage.height, side)
    return { place, reach }
  }

  /** Takes the sock into the beak; it swings down from lying to hanging. */
  grab(): void {
    const { swing } = this.body.joints
    this.holding = true
    this.sock.hide()
    swing.value = this.sock.rest
    swing.speed = 0
  }

  release(speed = 0): void {
    if (!this.holding) return
    this.holding = false
    const { swing, face } = this.body.joints
    this.sock.throwFrom(this.onHead(petRig.tip), swing.value, face.value >= 0, speed, this.now)
  }

  nod(by: number, duration: number): void {
    this.body.tweens.play(
      this.now,
      moveHead(duration, progress => by * wave(progress)),
    )
  }

  shakeHead(): void {
    this.body.tweens.play(this.now, moveHead(760, fadingShake))
  }

  hop(height: number, duration: number): void {
    if (!this.calm) this.body.tweens.play(this.now, ...jump(height, duration, this.body.joints))
  }

  private react(act: acts.Act): void {
    this.lastActive = this.now
    this.run(act) // with the mood's own act after it
  }

  private playMood(): void {
    this.run(this.moodAct())
  }

  private moodAct(): acts.Act {
    return moodActs[this.mood](this)
  }

  private run(act: acts.Act): void {
    this.player.play(act)
    this.asleep = false
    this.goal = null
    this.speed = acts.strollSpeed
  }

  private keepInside(): void {
    const { x, home, goal } = this
    const outside = x < -0.5 || x > home + 0.5
    if (outside && goal === null && this.calm) this.x = Math.min(home, Math.max(0, x))
    else if (outside && goal === null && this.actName !== 'room') this.run(acts.makeRoom(this))
    else if (outside && goal !== null) this.speed = acts.hurrySpeed
    else if (!outside && this.actName !== 'room') this.speed = acts.strollSpeed
  }

  /** Answers which way it walked: -1 left, 1 right, 0 not at all. */
  private walkOn(seconds: number): -1 | 0 | 1 {
    if (this.goal === null) return 0
    const step = this.speed * seconds
    const left = this.goal - this.x
    if (Math.abs(left) <= step) {
      this.x = this.goal
      this.goal = null
      return 0
    }
    const way = left > 0 ? 1 : -1
    this.x += way * step
    this.body.stride(step)
    return way
  }

  private onHead(point: Point) {
    return this.kinematics.onHead(point, this.body.posture(this.x), this.stage.height)
  }

  private gaze(): Point {
    const { pose, now, sock, stage, pointer, holding } = this
    const idles = this.actName === 'idle' || this.actName === 'sit'
    const looksUp = pose.look === 'pointer' || (idles && pose.look !== 'sock' && this.isPointerNear())
    const look = looksUp && pointer ? 'pointer' : pose.look
    const at: Record<string, Point | undefined> = {
      pointer: pointer ? [pointer.x - stage.left, pointer.y - stage.top] : undefined,
      sock: holding ? undefined : [sock.x, sock.shown ? sock.y : stage.height],
    }
    const target = typeof look === 'string' ? at[look] : undefined
    if (!target) return gazeFor(look, now)
    return gazeAt(target, this.onHead(petRig.eye), look === 'pointer', this.body.joints.face.value < 0)
  }
}
