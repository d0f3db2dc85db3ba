import { playLogoBloom } from '../kit/logo/spark-motion'
import { easeOutDrawer } from '../kit/motion/motion'
import { makeSpringEasing } from '../kit/motion/spring-easing'

const flightStart = 2450
const flightMs = 1050
const longestMs = 9000

const bloomEasing = makeSpringEasing(0.5)

interface Pieces {
  halo: HTMLElement
  /** Flies. */
  logo: HTMLElement
  /** Inside it: blooms. */
  flower: HTMLElement
  word: HTMLElement
}

/**
 * Lets the logo bloom in the middle of the window, writes the name under it, and flies both to where they stand in the
 * sidebar. `landed` is called when they are there, `done` when everything else in the window has come to rest too. Ends
 * with the function that comes back.
 */
export function playIntro({ halo, logo, flower, word }: Pieces, landed: () => void, done: () => void): () => void {
  const brand = document.querySelector<HTMLElement>('.sidebar .brand')
  let running = true
  const end = () => {
    running = false
    clearTimeout(limit)
    if (brand) brand.style.opacity = ''
  }
  const finish = () => {
    if (!running) return
    end()
    done()
  }
  const limit = setTimeout(finish, longestMs)
  if (brand) brand.style.opacity = '0'

  halo.animate(
    [
      { opacity: 0, scale: 0.45 },
      { opacity: 1, scale: 0.85, offset: 0.3 },
      { opacity: 0, scale: 1.35 },
    ],
    { duration: 2600, delay: 100, easing: 'ease-out', fill: 'both' },
  )
  flower.animate([{ scale: 0.727 }, {}], { duration: 1100, delay: 150, easing: bloomEasing, fill: 'backwards' })
  const spark = flower.querySelector<HTMLElement>('.spark')
  if (spark) playLogoBloom(spark, 150)
  comeFromSetup(logo)
  const flight = fly(logo, brand?.querySelector('.brand-logo'))
  void writeWord(word).then(() => {
    if (running) fly(word, brand?.querySelector('.brand-name')).currentTime = flight.currentTime // they land together
  })
  const settle = async () => {
    if (!running) return
    if (brand) brand.style.opacity = ''
    landed()
    await new Promise(resolve => setTimeout(resolve, 60))
    await Promise.allSettled(finiteAnimations().map(animation => animation.finished))
    finish()
  }
  flight.finished.then(settle, finish)
  return end
}

/** Every animation of the window that has an end comes to it six times sooner. */
export function speedUpAnimations(): void {
  for (const animation of finiteAnimations()) animation.updatePlaybackRate(6)
}

function finiteAnimations(): Animation[] {
  return document.getAnimations().filter(({ effect, playState }) => {
    return playState !== 'finished' && Number.isFinite(effect?.getComputedTiming().endTime)
  })
}

/** Onto its place in the sidebar. Without one in sight it only fades. */
function fly(piece: HTMLElement, target: Element | null | undefined): Animation {
  const from = piece.getBoundingClientRect()
  const to = target?.getBoundingClientRect()
  const timing: KeyframeAnimationOptions = { delay: flightStart, fill: 'forwards' }
  if (!to?.width || to.right <= 0) return piece.animate([{}, { opacity: 0 }], { ...timing, duration: 600 })
  const x = to.x + to.width / 2 - (from.x + from.width / 2)
  const y = to.y + to.height / 2 - (from.y + from.height / 2)
  const place = { transform: `translate(${x}px, ${y}px) scale(${to.width / from.width})` }
  return piece.animate([{}, place], { ...timing, duration: flightMs, easing: easeOutDrawer })
}

/** The name is written once its own face is there, or will never be. */
async function writeWord(word: HTMLElement): Promise<void> {
  const start = performance.now()
  await document.fonts.load('62px "T Script"').catch(() => {})
  word.animate([{ maskPosition: '100% 0' }, { maskPosition: '0 0' }], {
    duration: 1250,
    delay: Math.max(0, 700 - (performance.now() - start)),
    easing: 'cubic-bezier(0.45, 0.05, 0.3, 1)',
    fill: 'both',
  })
}

/** After an installation the logo comes from where the installer showed it last. */
function comeFromSetup(logo: HTMLElement): void {
  const place = new URLSearchParams(location.search).get('handoff')?.split(',').map(Number) ?? []
  const [x = Number.NaN, y = Number.NaN] = place
  const box = logo.getBoundingClientRect()
  const dx = x - (box.x + box.width / 2)
  const dy = y - (box.y + box.height / 2)
  if (!(Math.abs(dx) <= window.innerWidth && Math.abs(dy) <= window.innerHeight)) return
  logo.animate([{ translate: `${dx}px ${dy}px` }, {}], {
    duration: 1100,
    delay: 150,
    easing: easeOutDrawer,
    fill: 'backwards',
  })
}
