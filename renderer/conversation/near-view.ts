import { createContext } from 'react'

/** Only what lies within so many pixels of the visible part of a thread is drawn. */
const margin = 4000

/** Tells elements of a scrolling box when they come near its visible part, and when they are far from it again. */
export class NearView {
  private readonly listeners = new Map<Element, (near: boolean) => void>()
  private observer: IntersectionObserver | undefined

  constructor(
    private readonly box: () => Element | null,
    /** Whether a message is near before anything could be measured. */
    readonly beginsNear: (messageId: string) => boolean,
  ) {}

  observe(element: Element, listener: (near: boolean) => void): () => void {
    // Made late: the box is in the page only when its content asks to be watched.
    this.observer ??= new IntersectionObserver(
      entries => {
        for (const { target, isIntersecting } of entries) this.listeners.get(target)?.(isIntersecting)
      },
      { root: this.box(), rootMargin: `${margin}px 0px` },
    )
    this.listeners.set(element, listener)
    this.observer.observe(element)
    return () => {
      this.listeners.delete(element)
      this.observer?.unobserve(element)
    }
  }
}

export const NearViewContext = createContext<NearView | null>(null)
