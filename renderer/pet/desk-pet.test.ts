/*
 * Drives a whole `DeskPet` through simulated time and checks what `state()` tells about it.
 * `petOn` fixes chance, clock and strip size, so that each run takes the same course. `pass` then
 * feeds frames to the duck, either for a set time or until a condition holds.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { DeskPet } from './desk-pet'
import { type PetParts, petPartNames } from './drawing'

afterEach(() => vi.restoreAllMocks())

/** A pet on a strip of this width, and the time that passes for it. */
function petOn(width: number, { calm = false, chance = 0.9 } = {}) {
  // With 0.9 each random choice has a known end. In the walk below all eight tries of `spot` land
  // at 0.9 of `home`, too close to a duck standing at `home`, so it falls back to 0.
  vi.spyOn(Math, 'random').mockReturnValue(chance)
  // The duck takes its first `now` from here, and it has to agree with the 0 at which `pass`
  // starts counting.
  vi.spyOn(performance, 'now').mockReturnValue(0)
  const strip = { left: 0, top: 0, width, height: 150 }
  const elements = petPartNames.map(name => [name, document.createElement('div')])
  const parts: PetParts = Object.fromEntries(elements)
  parts.stage.getBoundingClientRect = () => ({ ...strip }) as DOMRect
  const pet = new DeskPet(parts, { height: 68, calm, sleepAfter: 60_000 })
  let now = 0
  const pass = (ms: number, until = () => false) => {
    // Steps of 16 ms stay below the 50 ms that a frame counts for at most. Running out of time
    // raises no error; the expectations after it have to notice.
    for (const end = now + ms; now < end && !until(); ) pet.frame((now += 16))
  }
  const resize = (next: number) => {
    strip.width = next
    pet.measure()
  }
  return { pet, pass, resize }
}

test('the sock is taken at its cuff, carried home and lies there for a while', () => {
  const { pet, pass } = petOn(300)
  pass(500)
  pet.start('sock')
  pass(20_000, () => pet.state().sitting && pet.state().joints.jaw > 0.4)
  pass(600)
  const { tip, cuff } = pet.state()
  expect(tip.every((place, i) => Math.abs(place - (cuff?.[i] ?? 0)) < 2)).toBe(true)

  pass(20_000, () => pet.state().act === 'carry')
  expect(pet.state()).toMatchObject({ holding: true, sock: null, face: 'right' })
  pass(20_000, () => pet.state().sock === 'down')
  expect(pet.state()).toMatchObject({ holding: false, x: pet.state().home })
  pass(40_000)
  expect(pet.state().sock).toBeNull()
})

test('it sits only over an empty box, sleeps when nothing happens, and wakes to read along', () => {
  const { pet, pass } = petOn(300)
  pet.start('sit')
  pass(1000)
  expect(pet.state().sitting).toBe(true)
  pet.setContent(true)
  pass(500)
  expect(pet.state().sitting).toBe(false)

  pet.setContent(false)
  // Longer than the `sleepAfter` of 60 seconds given in `petOn`, with time left to sit down and
  // fall asleep.
  pass(80_000)
  expect(pet.state()).toMatchObject({ asleep: true, sitting: true })
  pet.setMood('typing')
  pass(1000)
  expect(pet.state()).toMatchObject({ act: 'watch', sitting: false })
})

test('it stays where it is on the screen, and comes back when the strip gets too short', () => {
  const { pet, pass, resize } = petOn(300)
  const { home } = pet.state()
  resize(340)
  pass(32)
  expect(pet.state()).toMatchObject({ x: home + 40, home: home + 40 })

  pet.start('walk')
  pass(20_000, () => pet.state().x === 0)
  pass(1000)
  // The strip loses 140 px at its left end, so a duck at 0 finds itself at -140 and has to walk
  // back in.
  resize(200)
  pass(32)
  expect(pet.state()).toMatchObject({ act: 'room', x: -140, face: 'right' })
  pass(3000)
  expect(pet.state()).toMatchObject({ act: 'idle', x: 0 })
  resize(30)
  pass(3000)
  expect(pet.state()).toMatchObject({ x: 0, home: 0 })
})

test('with less motion it only looks happy', () => {
  const { pet, pass } = petOn(300, { calm: true })
  pet.done(true)
  pass(600)
  expect(pet.state()).toMatchObject({ act: 'cheer', joints: { jaw: 0 }, wide: false })
  // When calm, `start` returns before it runs a sock or a walk, so the cheer simply gives way to
  // idling.
  pet.start('sock')
  pass(1000)
  expect(pet.state()).toMatchObject({ act: 'idle', sock: null })
})
