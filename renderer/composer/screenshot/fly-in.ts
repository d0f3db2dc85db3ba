/*
 * Animates a captured picture from its place on the screen to its chip in the composer. It waits
 * for the chip, lays a copy of the picture over the page, springs it to the chip and fades it out.
 * The attachment does not depend on any of this.
 */
import type { Region } from '../../../shared/capture'
import { easeOutQuick, isReducedMotion, nextFrame } from '../../kit/motion/motion'
import { rectOf, springToRect } from '../../kit/motion/spring-to-rect'

export const pictureChips = () => [...document.querySelectorAll<HTMLElement>('.composer .chip-img')]

/** The piece lifts off where it lay on the screen, and lands in its chip. */
export async function flyScreenshotIntoComposer(png: Blob, from: Region, chipsBefore: number): Promise<void> {
  if (isReducedMotion()) return
  // Gives up after 60 frames, about a second at 60 Hz.
  for (let frames = 0; frames < 60 && pictureChips().length <= chipsBefore; frames++) await nextFrame()
  // With two chips before and three now, this takes the third; with no new one, it is undefined.
  const chip = pictureChips().slice(chipsBefore).at(-1)
  if (!chip) return
  const flyer = Object.assign(new Image(), { className: 'shot-flyer', alt: '', src: URL.createObjectURL(png) })
  // From screen to window coordinates: x 500 with the window at 120 gives 380.
  const start = { ...from, x: from.x - window.screenX, y: from.y - window.screenY }
  try {
    await flyer.decode()
    chip.classList.add('landing')
    Object.assign(flyer.style, {
      left: `${start.x}px`,
      top: `${start.y}px`,
      width: `${start.w}px`,
      height: `${start.h}px`,
    })
    document.body.append(flyer)
    await new Promise(lifted => setTimeout(lifted, 110))
    // The target is a function because the chip can move or vanish during the flight.
    await springToRect(flyer, start, () => (chip.isConnected ? rectOf(chip) : null), {
      stiffness: 190,
      damping: 23,
      // The corners grow from 3 to 12 pixels; halfway they are at 7.5.
      onFrame: progress => (flyer.style.borderRadius = `${3 + 9 * progress}px`),
    })
    chip.classList.remove('landing')
    chip.animate({ scale: [0.92, 1] }, { duration: 420, easing: easeOutQuick })
    await flyer.animate({ opacity: 0 }, { duration: 140, fill: 'forwards' }).finished
  } catch {
    // The picture is attached; only its flight is missing.
  } finally {
    flyer.remove()
    // Until it is revoked, the URL keeps the picture in memory.
    URL.revokeObjectURL(flyer.src)
  }
}
