/*
 * Turns what the page reports of its drawn buttons and edges into calls on the window, and tells
 * the page what to draw. One merged state is kept, so a change of colour goes out together with
 * the height and `maximised`.
 */
import type { Rect, Size } from '../api'
import type { PageLine } from '../wire/page-line'
import type { Drag, TitleBarState } from './title-bar'
import { pulledAway, WindowDrag } from './window-drag'

interface FramedWindow {
  readonly maximised: boolean
  readonly bounds: Rect
  readonly normalBounds: Rect
  minimise(): void
  maximise(): void
  restore(): void
  close(): void
  /** Like `setBounds`, many times a second. */
  moveTo(bounds: Rect): void
}

const smallestAnyway = { width: 200, height: 120 }

/** Buttons, edges and title bar that the page draws: what the user does with them, and how they look. */
export class DrawnFrame {
  private readonly hold: WindowDrag
  private look: TitleBarState = { symbolColor: '#3d3b36', height: 48, maximised: false }

  constructor(
    private readonly window: FramedWindow,
    private readonly line: PageLine,
    smallest: Size = smallestAnyway,
  ) {
    this.hold = new WindowDrag(smallest)
    // The empty change sends the state as it stands, so a page that connects again after a reload
    // has it too.
    line.on('@connected', () => this.change({}))
    line.on('@drag', step => this.drag(step))
    line.on('@button', button => {
      if (button === 'maximise' && window.maximised) window.restore()
      else window[button]()
    })
  }

  change(look: Partial<TitleBarState>): void {
    this.look = { ...this.look, ...look }
    this.line.send('@title-bar', this.look)
  }

  private drag(step: Drag): void {
    const { window, hold } = this
    if (!step.start) window.moveTo(hold.follow(step))
    else if (!window.maximised) hold.start(step, window.bounds)
    else {
      // The share of the bar is measured on the maximised bounds, so this comes before
      // `restore()`. Later steps move the small rectangle.
      hold.start(step, pulledAway(window.bounds, window.normalBounds, step))
      window.restore()
    }
  }
}
