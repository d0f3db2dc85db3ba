import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import { easeOutDrawer, isReducedMotion } from '../kit/motion/motion'
import { type Rect, rectOf, springToRect } from '../kit/motion/spring-to-rect'
import { slideMs } from './window-layout'

interface CardMorphOptions {
  panel: RefObject<HTMLElement | null>
  /** The artifact in the panel. */
  artifact: string | null
  open: boolean
  /** The width of the panel once it is open. */
  width: number
}

/** The card of an artifact grows into the panel, and on closing the panel goes back into its card. */
export function useCardMorph({ panel, artifact, open, width }: CardMorphOptions): void {
  const before = useRef({ artifact, open })
  const morph = useEffectEvent((card: HTMLElement, box: HTMLElement) =>
    open ? morphCardToPanel(card, box, width) : morphPanelToCard(box, card),
  )
  useEffect(() => {
    const last = before.current
    before.current = { artifact, open }
    if (last.open === open || isReducedMotion()) return
    const card = visibleCard(open ? artifact : last.artifact)
    if (card && panel.current) morph(card, panel.current)
  }, [artifact, open, panel])
}

function visibleCard(artifact: string | null): HTMLElement | null {
  if (artifact === null) return null
  const card = document.querySelector<HTMLElement>(`[data-artifact="${CSS.escape(artifact)}"]`)
  const { top, bottom } = card?.getBoundingClientRect() ?? { top: 0, bottom: 0 }
  return bottom > 0 && top < window.innerHeight ? card : null
}

/** How a ghost looks as a card and as the panel. */
const cardLook = { borderRadius: 'var(--r-5)', backgroundColor: 'var(--bg-elev)', boxShadow: 'var(--sh-3)' }
const panelLook = { borderRadius: '0', backgroundColor: 'var(--bg)', boxShadow: 'none' }

/** The panel is blank while the ghost that stands for it is on the way. */
const contentFade = { duration: slideMs }

async function morphCardToPanel(card: HTMLElement, panel: HTMLElement, width: number): Promise<void> {
  const { y, h } = rectOf(panel)
  panel.firstElementChild?.animate({ opacity: [0, 0, 1] }, contentFade)
  const place = { x: window.innerWidth - width, y, w: width, h }
  const { ghost, face } = makeMorphGhost(card)
  face.animate([{ opacity: 1 }, { opacity: 0 }], { duration: 180, easing: 'ease', fill: 'forwards' })
  ghost.animate([cardLook, panelLook], { duration: 520, easing: easeOutDrawer, fill: 'forwards' })
  let leaving = false
  const leave = () => {
    if (!leaving) void fadeAway(ghost, 220)
    leaving = true
  }
  await springToRect(ghost, rectOf(card), () => place, {
    stiffness: 210,
    damping: 27,
    onFrame: progress => progress > 0.86 && leave(),
  })
  leave()
}

async function morphPanelToCard(panel: HTMLElement, card: HTMLElement): Promise<void> {
  const start = rectOf(panel)
  if (start.w < 40) return // it had hardly opened
  panel.firstElementChild?.animate({ opacity: [1, 0, 0] }, contentFade)
  const { ghost, face } = makeMorphGhost(card)
  face.style.opacity = '0'
  ghost.animate([panelLook, cardLook], { duration: 460, easing: easeOutDrawer, fill: 'forwards' })
  let place: Rect = rectOf(card)
  await springToRect(
    ghost,
    start,
    () => {
      if (card.isConnected) place = rectOf(card) // the thread still moves
      return place
    },
    {
      stiffness: 230,
      damping: 28,
      onFrame(progress) {
        face.style.opacity = String(Math.max(0, Math.min(1, (progress - 0.55) / 0.35)))
      },
    },
  )
  await fadeAway(ghost, 120)
}

/** A stand-in that flies over the window, with a picture of the card on it. */
function makeMorphGhost(card: HTMLElement): { ghost: HTMLElement; face: HTMLElement } {
  const ghost = document.createElement('div')
  const face = document.createElement('div')
  const picture = card.cloneNode(true) as HTMLElement
  const { w, h } = rectOf(card)
  picture.removeAttribute('data-artifact')
  ghost.className = 'morph-ghost'
  ghost.inert = true
  face.className = 'morph-face'
  face.style.width = `${w}px`
  face.style.height = `${h}px`
  face.append(picture)
  ghost.append(face)
  document.body.append(ghost)
  return { ghost, face }
}

async function fadeAway(ghost: HTMLElement, duration: number): Promise<void> {
  await ghost.animate([{}, { opacity: 0 }], { duration, fill: 'forwards' }).finished.catch(() => {})
  ghost.remove()
}
