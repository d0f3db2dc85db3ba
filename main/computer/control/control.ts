import { EventEmitter, once } from 'node:events'
import { overlayPage } from '../../../shared/helper-pages/overlay'
import { translate } from '../../../shared/texts/translate'
import { answerHelperPage, log, type Program } from '../../shell'
import type { Computer } from '../computer'
import type { ComputerSession } from '../session'
import { EscapeKey } from './escape-key'
import type { OpenQuestions } from './open-questions'
import { Overlay } from './overlay'
import { OwnWindow } from './own-window'

const stoppedShownMs = 700
/** The hand that has just answered a question leaves the mouse first. */
const handLeavesMs = 1000

/** Who has the computer: one conversation at a time, until its work ends, and the user whenever they reach for it. */
export class Control {
  readonly overlay: Overlay
  private readonly escape: EscapeKey
  private readonly ownWindow: OwnWindow
  private readonly pauses = new EventEmitter<{ over: []; still: [] }>()
  private session: ComputerSession | null = null
  /** A step is at work in another program, and doesn't itself wait for the user. */
  private acting = false
  /** Until all questions are answered and the screen is as it was: the user's input answers them. */
  private answering: Promise<void> | null = null

  constructor(
    program: Program,
    private readonly computer: Pick<Computer, 'helper' | 'uia' | 'apps' | 'sight' | 'onWindows'>,
    private readonly questions: OpenQuestions,
  ) {
    this.overlay = new Overlay(program)
    this.ownWindow = new OwnWindow(program, computer)
    this.escape = new EscapeKey(program.platform.keys, () => {
      log('computer: stopped with Esc')
      this.stopComputerUse()
    })
    answerHelperPage(program.platform.channels, overlayPage, {
      act: (_, action) => {
        if (action === 'resume') this.resumeComputerUse()
        if (action === 'stop') this.stopComputerUse()
      },
    })
    computer.helper.on('user', () => this.pause())
    questions.on('asked', convId => this.ask(convId))
    // The successor of a helper that has died lifts what that one held, and watches in its place.
    computer.helper.on('lost', () => this.session && computer.helper.attempt('watch', 'on'))
    program.onMainWindowClosed(() => this.overlay.close())
  }

  /** False while another conversation has the computer. Waits until the user has answered what this one asks. */
  async takeControl(session: ComputerSession, signal: AbortSignal): Promise<boolean> {
    do {
      await this.questions.answered(session.convId)
      if (this.works(session)) await this.answering
      signal.throwIfAborted()
      if (this.session && !this.works(session)) return false
      if (!this.session) log('computer: control', session.convId)
      this.session = session
      this.computer.uia.warm()
      await this.showControl(session)
    } while (this.questions.areIn(session.convId))
    return true
  }

  private async showControl(session: ComputerSession): Promise<void> {
    const [display] = await Promise.all([this.computer.sight.chooseComputerDisplay(session), this.escape.take()])
    // The task may be stopped at any of these waits, and nothing must then be left for nobody to clear away.
    const text = session.doing || translate('Tavrin 正在操作电脑')
    if (this.works(session)) await this.overlay.show(display, this.phaseOf(session), text)
    if (this.works(session) && this.phaseOf(session) === 'acting') await this.ownWindow.minimizeIfInWay(display)
  }

  private phaseOf({ paused, convId }: ComputerSession) {
    return paused ? 'paused' : this.questions.areIn(convId) ? 'asking' : 'acting'
  }

  /** Tells the user what is being done. */
  say(session: ComputerSession, words: string): void {
    session.doing = words
    if (this.works(session) && !session.paused) this.overlay.set('acting', words)
  }

  /** From now on the user's first input pauses the work. */
  async watchUserAgain(session: ComputerSession): Promise<void> {
    if (this.works(session) && !session.paused) await this.computer.helper.attempt('watch', 'on')
  }

  /** False when the pause ended in a stop. */
  async waitWhilePaused(session: ComputerSession, signal: AbortSignal): Promise<boolean> {
    this.liftButton(session)
    await once(this.pauses, 'over', { signal }).catch(() => {}) // aborted
    return !session.paused && !signal.aborted
  }

  /** Runs a step in another program. */
  async during<T>(step: () => Promise<T>): Promise<T> {
    this.acting = true
    try {
      return await step()
    } finally {
      this.standStill()
    }
  }

  /** The running step goes on once the user has answered, and the app that had the keyboard has it again. */
  async untilAnswered<T>(answer: Promise<T>): Promise<T> {
    this.standStill()
    const answered = await answer
    while (this.answering) await this.answering
    this.acting = true
    return answered
  }

  private standStill(): void {
    this.acting = false
    this.pauses.emit('still')
  }

  private ask(convId: string): void {
    const { session } = this
    if (session?.convId !== convId) return
    this.answering ??= this.letAnswer(session).finally(() => {
      this.answering = null
      // One may have come while the app got the keyboard back.
      if (this.session && this.questions.areIn(this.session.convId)) this.ask(this.session.convId)
    })
  }

  /** Brings our window up for as long as the user takes to answer, then leaves the screen as it was. */
  private async letAnswer(session: ComputerSession): Promise<void> {
    const { helper, apps } = this.computer
    // What is being typed would go on in our window.
    if (this.acting) await once(this.pauses, 'still')
    const front = await helper.front()
    while (this.works(session) && this.questions.areIn(session.convId)) {
      await this.escape.release()
      const answered = this.questions.answered(session.convId)
      // In a pause, the user may be typing elsewhere, and Enter in our window allows.
      if (session.paused) await Promise.race([answered, once(this.pauses, 'over')])
      if (this.works(session) && this.questions.areIn(session.convId)) {
        this.overlay.set('asking')
        await this.ownWindow.comeUp()
        await answered
      }
      if (this.works(session)) await this.showControl(session)
    }
    if (!this.works(session) || session.paused) return
    // What follows may take long, and only its end would watch again.
    setTimeout(() => void this.watchUserAgain(session), handLeavesMs).unref()
    if (front && apps.identify(front).key !== 'tavrin') await helper.attempt('focus', front.hwnd)
  }

  /** An Escape that the model presses is meant for the app in front. */
  async withEscFreed<T>(session: ComputerSession, keys: string[], press: () => Promise<T>): Promise<T> {
    if (!keys.includes('escape')) return press()
    await this.escape.release()
    return press().finally(() => this.works(session) && this.escape.take())
  }

  resumeComputerUse(convId?: string): void {
    const session = this.sessionOf(convId)
    if (!session?.paused) return
    session.paused = false
    log('computer: resumed')
    this.overlay.set(this.phaseOf(session), session.doing || undefined)
    this.pauses.emit('over')
  }

  /** Stops the whole task. The user has the computer back at once, however long the turn takes to end. */
  stopComputerUse(convId?: string): void {
    const session = this.sessionOf(convId)
    if (!session) return
    const { stop } = session
    this.overlay.set('stopped')
    this.endComputerUse(session.convId, stoppedShownMs)
    stop?.()
  }

  endComputerUse(convId: string, overlayStaysMs = 0): void {
    const session = this.sessionOf(convId)
    if (!session) return
    this.session = null
    Object.assign(session, { paused: false, stale: false, holding: false, doing: '', stop: null, onPause: null })
    this.pauses.emit('over')
    void this.escape.release()
    this.overlay.hide(overlayStaysMs)
    // What the helper gives back, such as the user's input method, belongs to the app that is still in front.
    void this.computer.helper.attempt('release').then(() => {
      if (!this.session) void this.ownWindow.restore()
    })
    log('computer: done', convId)
  }

  private pause(): void {
    const { session } = this
    if (!session || session.paused || (this.answering && !this.acting)) return
    session.paused = true
    session.stale = true
    log('computer: paused (you used the mouse or keyboard)')
    // Ends what is being typed: it would go on wherever they click. A button that is held for them could click nothing.
    void this.computer.helper.attempt('release')
    session.holding = false
    this.overlay.set('paused')
    session.onPause?.()
  }

  /** With a button held for them the user could click nothing, not even "Continue". */
  private liftButton(session: ComputerSession): void {
    if (session.holding) void this.computer.helper.attempt('release')
    session.holding = false
  }

  private works(session: ComputerSession): boolean {
    return this.session === session
  }

  /** The one in control, unless another conversation is meant. */
  private sessionOf(convId = this.session?.convId): ComputerSession | null {
    return this.session?.convId === convId ? this.session : null
  }
}
