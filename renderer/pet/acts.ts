/*
 * Holds the pet's behaviour as generators that change `pet.pose`, call on the pet to move, hop or
 * handle the sock, and yield what to wait for. A player resumes them frame by frame, and small
 * acts are built into larger ones with `yield*`. When another act takes over, the old one is
 * simply dropped: nothing after its current `yield` runs, not even a `finally`. That is why an act
 * can't count on the one before it having tidied up, and many begin with `comeToRest`.
 */
import type { DeskPet } from './desk-pet'
import { atRest } from './pose'
import { type Point, petRig } from './rig'

/** An act sets the pose, then waits so many milliseconds or until something is true. */
export type Act = Generator<number | (() => boolean), void>

export const strollSpeed = 34
export const hurrySpeed = 84

const between = (low: number, high: number) => low + Math.random() * (high - low)
/** A gaze as shares of how far the pupil goes. */
const towards = (x: number, y: number): Point => [x * petRig.travel, y * petRig.travel]

/** Whatever it was doing ends. */
function* comeToRest(pet: DeskPet): Act {
  pet.release()
  Object.assign(pet.pose, atRest)
  yield* standUp(pet)
}

/**
 * Waits only if there is something to change, like `sitDown` and `faceTo`, so callers can use it
 * without asking first.
 */
function* standUp({ pose }: DeskPet): Act {
  if (!pose.sit) return
  Object.assign(pose, { sit: false, swinging: false })
  yield 420
}

function* sitDown({ pose }: DeskPet): Act {
  if (pose.sit) return
  pose.sit = true
  yield 560
}

function* faceTo({ pose }: DeskPet, face: 1 | -1): Act {
  if (pose.face === face) return
  pose.face = face
  yield 200
}

/** Nothing to do: it looks about, walks, sits, sleeps, and now and then fetches a sock. */
export function* idle(pet: DeskPet): Act {
  pet.actName = 'idle'
  yield* comeToRest(pet)
  for (;;) {
    // The pastimes put their own name and pose in place, so both are set back on each round.
    pet.actName = 'idle'
    Object.assign(pet.pose, atRest)
    yield* loiter(pet, between(2600, 6000))
    if (pet.now - pet.lastActive > pet.sleepAfter && pet.canSit) yield* sleep(pet)
    else if (!pet.calm) yield* pastime(pet)
  }
}

function* pastime(pet: DeskPet): Act {
  // One draw serves all branches, and a branch whose condition fails passes it on: 0.1 soon after
  // the last sock means a walk, or sitting if the strip is too short for that. From 0.82 up
  // nothing happens, and `idle` loiters again.
  const chance = Math.random()
  if (chance < 0.2 && pet.now - pet.lastSock > 75_000 && pet.home > 90) yield* fetchSock(pet)
  else if (chance < 0.55 && pet.home > 40) yield* walk(pet, pet.spot())
  else if (chance < 0.82 && pet.canSit) yield* sit(pet, between(8000, 16_000), Math.random() < 0.6)
}

function* loiter(pet: DeskPet, duration: number): Act {
  const end = pet.now + duration
  while (pet.now < end) {
    const chance = Math.random()
    const aside = chance < 0.35 ? null : towards(between(-1, 0.6), between(-0.7, 0.6))
    pet.pose.look = pet.isPointerNear() ? 'pointer' : aside
    pet.pose.head = chance > 0.8 ? between(-4, 4) : 0
    // The last wait is cut to what is left: with 700 ms to go it is 700, not 1200 or more.
    yield Math.min(end - pet.now, between(1200, 3000))
  }
}

export function* walk(pet: DeskPet, to: number, name = 'walk'): Act {
  pet.actName = name
  yield* standUp(pet)
  const goal = Math.min(pet.home, Math.max(0, to))
  if (Math.abs(goal - pet.x) < 1) return
  // Face 1 looks towards 0, face -1 towards `home`, the far end of the strip.
  yield* faceTo(pet, goal < pet.x ? 1 : -1)
  pet.goal = goal
  // The act only sets the goal; the pet does the walking and clears it on arrival.
  yield () => pet.goal === null
}

/** The strip has become too short for where it stands. */
export function* makeRoom(pet: DeskPet): Act {
  pet.actName = 'room'
  const { happy, talk } = pet.pose
  // `happy` and `talk` come last, so a duck that cheers or talks goes on doing so while it moves
  // over.
  Object.assign(pet.pose, atRest, { happy, talk })
  yield* standUp(pet)
  const place = Math.min(pet.home, Math.max(0, pet.x))
  yield* faceTo(pet, place < pet.x ? 1 : -1)
  pet.speed = hurrySpeed
  pet.goal = place
  yield () => pet.goal === null
  pet.speed = strollSpeed
}

export function* sit(pet: DeskPet, duration: number, dreams: boolean): Act {
  pet.actName = dreams ? 'dream' : 'sit'
  if (!pet.canSit) return
  yield* sitDown(pet)
  pet.pose.swinging = true
  if (dreams) Object.assign(pet.pose, { lid: 0.42, look: 'drift', head: -6 })
  const end = pet.now + duration
  // Looks every 400 ms whether the seat is still there, so it may get up that much late.
  while (pet.now < end && pet.canSit) yield 400
  Object.assign(pet.pose, atRest)
  yield* standUp(pet)
}

export function* sleep(pet: DeskPet): Act {
  pet.actName = 'sleep'
  pet.release()
  Object.assign(pet.pose, atRest)
  if (pet.canSit) yield* sitDown(pet)
  Object.assign(pet.pose, { head: -13, lid: 1, zz: true })
  // No time limit: it sleeps until it loses its seat or another act takes over.
  yield () => !pet.canSit
  Object.assign(pet.pose, atRest)
}

/** The duck reads along while the user types. */
export function* attend(pet: DeskPet): Act {
  pet.actName = 'watch'
  yield* comeToRest(pet)
  yield* faceTo(pet, 1)
  Object.assign(pet.pose, { head: -7, look: towards(-0.8, 0.55) })
  // Never true, so the gaze holds until another act is played. `talk` ends the same way.
  yield () => false
}

export function* think(pet: DeskPet): Act {
  pet.actName = 'think'
  yield* comeToRest(pet)
  yield* faceTo(pet, 1)
  pet.pose.look = 'scan'
  for (;;) {
    pet.pose.head = between(5, 10)
    yield between(1600, 2600)
    // The wait above has to come before this, or a calm pet would loop without ever yielding.
    if (pet.calm) continue
    pet.nod(5, 520)
    yield between(900, 1400)
  }
}

export function* talk(pet: DeskPet): Act {
  pet.actName = 'talk'
  yield* comeToRest(pet)
  yield* faceTo(pet, 1)
  Object.assign(pet.pose, { head: 4, look: towards(-0.5, -0.6), talk: !pet.calm })
  yield () => false
}

export function* cheer(pet: DeskPet): Act {
  pet.actName = 'cheer'
  yield* comeToRest(pet)
  yield* faceTo(pet, 1)
  pet.pose.happy = 1
  if (!pet.calm) {
    pet.hop(13, 440)
    // Open for 520 ms, shut for 160, nearly open for 170, then shut. The final wait of 0 goes
    // straight on to the next step.
    yield* quack(pet, [1, 520], [0, 160], [0.85, 170], [0, 0])
  }
  yield 900
  pet.pose.happy = 0
}

export function* oops(pet: DeskPet): Act {
  pet.actName = 'oops'
  yield* comeToRest(pet)
  yield* faceTo(pet, 1)
  if (!pet.calm) pet.shakeHead()
  pet.pose.look = towards(0, 0.4)
  yield 1300
}

/** The user has touched it. */
export function* pat(pet: DeskPet): Act {
  // Has to be read before the name is overwritten. There is no `comeToRest` here, so a sitting
  // duck stays seated, and the eyes are opened by hand.
  const slept = pet.actName === 'sleep'
  pet.actName = 'pat'
  Object.assign(pet.pose, { happy: 1, lid: 0, zz: false })
  if (!pet.calm) {
    if (!pet.pose.sit) pet.hop(7, 300)
    yield* quack(pet, [1, 240], [0, 0])
  }
  yield 750
  pet.pose.happy = 0
  // Otherwise `idle` would find it inactive for too long and send it back to sleep after the next
  // loitering.
  if (slept) pet.lastActive = pet.now
}

function* quack({ pose }: DeskPet, ...beats: [jaw: number, wait: number][]): Act {
  for (const [jaw, wait] of beats) {
    pose.jaw = jaw
    yield wait
  }
}

/** A sock drops, the duck picks it up, carries it home and throws it down there. */
export function* fetchSock(pet: DeskPet): Act {
  const { pose } = pet
  pet.actName = 'fetch'
  // Noted at the start, so a fetch that is cut short also counts for the 75 seconds.
  pet.lastSock = pet.now
  yield* comeToRest(pet)
  // The sock falls on the roomier side: with `home` 200 and the duck at 150, `side` is 1, towards
  // 0.
  const side = pet.x >= pet.home - pet.x ? 1 : -1
  const { place, reach } = pet.dropSock(side, between(55, 110))
  pose.look = 'sock'
  yield () => pet.sock.landed
  pet.hop(5, 240)
  yield 560
  yield* walk(pet, place)
  // `walk` has put its own name there and may have turned the duck, so name and face are set
  // again.
  pet.actName = 'fetch'
  yield* faceTo(pet, side)
  yield* sitDown(pet)
  yield* pickUp(pet, reach)
  yield* walk(pet, pet.home, 'carry')
  pet.actName = 'fetch'
  yield* faceTo(pet, 1)
  yield 250
  yield* throwDown(pet)
  yield* sit(pet, between(7000, 11_000), false)
}

function* pickUp(pet: DeskPet, { lean, head }: { lean: number; head: number }): Act {
  const { pose } = pet
  Object.assign(pose, { look: 'sock', lean, head, jaw: 0.42 })
  yield 700
  // The beak closes before the grab and stays at 0.03 on the way home, until `throwDown` opens it.
  pose.jaw = 0.03
  yield 110
  pet.grab()
  yield 200
  Object.assign(pose, { lean: 0, head: 4, look: null })
  yield 380
  pose.head = 0
  yield 420
  yield* standUp(pet)
}

function* throwDown(pet: DeskPet): Act {
  const { pose } = pet
  Object.assign(pose, { lean: -8, head: -14 })
  yield 320
  pose.jaw = 0.5
  yield 90
  // Let go only after the beak has had 90 ms to open.
  pet.release(70)
  yield 300
  pose.lean = 0
  yield 160
  Object.assign(pose, { jaw: 0, head: 0, look: 'sock', happy: 1 })
  yield 900
  Object.assign(pose, { happy: 0, look: null })
  pet.sock.since = pet.now
}

/** One act after the other. */
export function* sequence(...acts: Act[]): Act {
  // A generator runs nothing before its turn, so the acts can be created together, but each can be
  // played only once.
  for (const act of acts) yield* act
}
