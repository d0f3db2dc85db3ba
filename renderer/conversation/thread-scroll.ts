import { clamp } from '../../shared/basics/values'
import { isReducedMotion } from '../kit/motion/motion'

/**
 * The scrolling of a thread: it keeps the end in view while an answer grows, lets go as soon as the user scrolls away,
 * and takes hold again at the end.
 */
export class ThreadScroll {
  private following = true
  /** The user may be marking text, which must not move under the pointer. */
  private held = false
  private release: ReturnType<typeof setTimeout> | undefined
  /** Where this class has put the thread itself: such scrolling says nothing about the user. */
  private ownTop = -1
  private lastTop = 0
  /** As `lowest` was when the thread last moved or changed its size. */
  private lastLowest = 0
  /** What the user has just clicked, and where it stood, and how wide the thread was. */
  private clicked?: { element: Element; top: number; width: number; until: number }
  private frame = 0
  private jump = 0
  private readonly end = new AbortController()

  constructor(
    private readonly scroller: HTMLElement,
    column: HTMLElement,
    /** Told when the end comes near or goes away. */
    private readonly onNearEnd: (near: boolean) => void,
  ) {
    const { signal } = this.end
    const passive = { signal, passive: true }
    scroller.addEventListener('scroll', () => this.scrolled(), passive)
    scroller.addEventListener('wheel', event => this.turned(event), passive)
    scroller.addEventListener('pointerdown', event => this.pressed(event), passive)
    scroller.addEventListener('keydown', event => upKeys.has(event.key) && this.letGo(), passive)
    scroller.addEventListener('touchmove', () => this.letGo(), passive)
    scroller.addEventListener('click', event => this.noteClick(event), passive)
    for (const end of ['pointerup', 'pointercancel']) window.addEventListener(end, () => this.released(), passive)
    const sizes = new ResizeObserver(() => this.resized())
    sizes.observe(column)
    sizes.observe(scroller)
    signal.addEventListener('abort', () => sizes.disconnect())
  }

  close(): void {
    this.end.abort()
    cancelAnimationFrame(this.frame)
    cancelAnimationFrame(this.jump)
    clearTimeout(this.release)
  }

  /** Goes on to the end, and stays there. */
  follow(): void {
    this.following = true
    this.endJump()
    this.run()
  }

  /** Shows the end at once. */
  showEnd(): void {
    this.following = true
    this.endJump()
    this.put(this.lowest)
    this.onNearEnd(true)
  }

  /** Unless the user has scrolled away. */
  stayAtEnd(): void {
    if (this.following && !this.held) this.put(this.lowest)
  }

  /** Resolves when it is there. What is too high for the middle goes to the top. */
  async jumpTo(element: HTMLElement, place: 'top' | 'middle' = 'top'): Promise<void> {
    this.letGo()
    this.endJump()
    const above = () => (place === 'top' ? 0 : (this.scroller.clientHeight - element.offsetHeight) / 2)
    // Asked again on every frame: messages on the way get their true height only when they come near.
    const target = () => clamp(offsetWithin(element, this.scroller) - Math.max(14, above()), 0, this.lowest)
    const from = this.scroller.scrollTop
    const distance = Math.abs(target() - from)
    const duration = distance < 2 || isReducedMotion() ? 0 : Math.min(760, 320 + 6.5 * Math.sqrt(distance))
    const start = performance.now()
    await new Promise<void>(arrived => {
      const step = (now: number) => {
        const share = duration === 0 ? 1 : clamp((now - start) / duration, 0, 1)
        this.letGo() // what opens on the way may have moved the thread to its end
        this.put(from + (target() - from) * (1 - (1 - share) ** 4))
        if (share < 1) this.jump = requestAnimationFrame(step)
        else arrived()
      }
      step(start)
    })
  }

  private get lowest(): number {
    return this.scroller.scrollHeight - this.scroller.clientHeight
  }

  private put(top: number): void {
    this.scroller.scrollTop = top
    this.ownTop = this.scroller.scrollTop
  }

  private run(): void {
    if (this.frame !== 0) return
    const step = () => {
      const rest = this.lowest - this.scroller.scrollTop
      this.frame = 0
      if (!this.following || this.held || rest <= 1) return
      const atOnce = rest < 3 || isReducedMotion()
      const left = Math.min(rest - Math.max(2, rest * 0.2), longestGlide)
      this.put(atOnce ? this.lowest : this.lowest - left)
      this.frame = requestAnimationFrame(step)
    }
    this.frame = requestAnimationFrame(step)
  }

  private scrolled(): void {
    const { scrollTop } = this.scroller
    const rest = this.lowest - scrollTop
    // The browser itself moves the thread up when a card in it shrinks, and may tell of that before it tells of the size.
    const up = scrollTop < this.lastTop - 0.5 && this.lowest === this.lastLowest
    this.notePlace()
    if (Math.abs(scrollTop - this.ownTop) > 2) {
      if (rest < 2) this.following = true
      else if (up) this.letGo()
      else if (rest < 40) {
        this.following = true
        this.run()
      }
    }
    this.onNearEnd(this.following || rest < 160)
  }

  private resized(): void {
    this.keepClickedInPlace()
    this.notePlace()
    if (this.following) this.run()
    this.onNearEnd(this.following || this.lowest - this.scroller.scrollTop < 160)
  }

  private notePlace(): void {
    this.lastTop = this.scroller.scrollTop
    this.lastLowest = this.lowest
  }

  /** What the user opens stays where it is, also at the end of the thread. */
  private noteClick({ target }: Event): void {
    if (!(target instanceof Element)) return
    if (target.closest('[aria-expanded], .user-foot .variant-switch')) {
      this.letGo()
      // The browser may only now tell of a movement before the click, such as that to the focused button.
      this.ownTop = this.scroller.scrollTop
    }
    const element = target.closest('button, a, [role="button"]') ?? target
    const { top } = element.getBoundingClientRect()
    this.clicked = { element, top, width: this.scroller.offsetWidth, until: performance.now() + clickHoldsMs }
  }

  /** When the click has opened the side panel, all the text around it takes other lines. */
  private keepClickedInPlace(): void {
    if (!this.clicked?.element.isConnected || performance.now() > this.clicked.until) return
    const { element, top, width } = this.clicked
    if (width === this.scroller.offsetWidth) return
    this.put(this.scroller.scrollTop + element.getBoundingClientRect().top - top)
    if (this.lowest - this.scroller.scrollTop >= 2) this.letGo()
  }

  private turned({ deltaY }: WheelEvent): void {
    this.endJump()
    this.clicked = undefined
    if (deltaY < 0) this.letGo()
  }

  private pressed({ clientX, button }: PointerEvent): void {
    if (clientX >= this.scroller.getBoundingClientRect().right - 16) {
      this.endJump() // on the scroll bar
      this.letGo()
    } else if (button === 0) {
      clearTimeout(this.release)
      this.held = true
    }
  }

  /** The second press of a double click may still follow, and mark a word. */
  private released(): void {
    if (!this.held) return
    clearTimeout(this.release)
    this.release = setTimeout(() => {
      this.held = false
      if (getSelection()?.isCollapsed === false) this.letGo()
      else if (this.following) this.run()
    }, doubleClickMs)
  }

  private letGo(): void {
    this.following = false
    cancelAnimationFrame(this.frame)
    this.frame = 0
  }

  private endJump(): void {
    cancelAnimationFrame(this.jump)
    this.jump = 0
  }
}

/** The longest glide, in px: all that the thread glides past has to be drawn. */
const longestGlide = 1500

const doubleClickMs = 300

/** Longer than the side panel takes to open. */
const clickHoldsMs = 2000

const upKeys = new Set(['PageUp', 'ArrowUp', 'Home'])

/** How far an element lies below the top of a box that it scrolls in. */
export function offsetWithin(element: HTMLElement, ancestor: HTMLElement): number {
  let top = 0
  for (let at: Element | null = element; at instanceof HTMLElement && at !== ancestor; at = at.offsetParent) {
    top += at.offsetTop
  }
  return top
}
