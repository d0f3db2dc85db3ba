import { setTimeout as sleep } from 'node:timers/promises'
import type { HiddenPage, PageSource, Picture } from '../../../desktop'
import { lookUp } from '../../../shared/basics/look-up'
import { ellipsize } from '../../../shared/basics/values'
import { type BrowserQuestion, type BrowserTabState, leaveQuestion } from '../../../shared/browser'
import { within } from '../../../shared/pacing/within'
import { translate } from '../../../shared/texts/translate'
import type { Point } from '../in-page/records'
import type { Kind } from '../tool/submit-rules'
import { normalizeAddress } from './address'
import { type Answer, UserQuestions } from './user-questions'

/** What a page tried since the model last heard of it. */
export interface PageEvents {
  /** Names of files that it wanted to download. */
  blocked: string[]
  /** Each as "<kind>: <text>", and how it was answered. */
  dialogs: string[]
  wantsFile: boolean
}

const noEvents = (): PageEvents => ({ blocked: [], dialogs: [], wantsFile: false })

/** A page may raise either without end. */
const mostEvents = 10
const longestDialog = 300
const longestName = 200
const answersWithinMs = 10_000
const arrivesWithinMs = 30_000
const longestHoldMs = 15 * 60_000
/** So long after their last press, the user may still be writing. */
const writesOnMs = 5000
/** The user may come back tomorrow to what they are asked. */
export const longestQuestionMs = 24 * 3600_000

/** What the browser says when another page took the place of the one that was asked. That one can be asked as well. */
const gaveWay = /target navigated|cannot find context/i

const controls: Record<string, (tab: BrowserTab) => unknown> = {
  back: ({ page }) => page.back(),
  forward: ({ page }) => page.forward(),
  reload: tab => tab.reload(),
  stop: ({ page }) => page.stop(),
}

/** Asks the user on the card of a call. `leaves`: a yes gives up what they have filled in. */
export type AskOnCard = (question: string, leaves?: true) => Promise<Answer>

/** The web page of one conversation. The model works in it, unless the user holds it. */
export class BrowserTab {
  held = false
  /** Another one for each page that comes. */
  document = Symbol('page')
  /** Addresses that the user has said no to, and what opening them does. */
  readonly declined = new Map<string, Kind>()
  /** What the user answers in the panel. */
  readonly questions = new UserQuestions(() => this.changed(this.state))
  /** Of the model's call, or of the next one between two. Undefined: no turn works in the tab. */
  private card: AskOnCard | 'next' | undefined
  /** What the page has asked. It stands still until that is answered. */
  private asked: Promise<Answer> | undefined
  /** Somebody else is there to answer. */
  private decideAgain = () => {}
  /** What the user is asked to do while holding it. */
  private ask: string | undefined
  private readonly waiters = new Set<() => void>()
  /** The last page in which the user has pressed something, and when. */
  private pressed = { document: Symbol('none'), at: 0 }
  private events = noEvents()

  constructor(
    readonly convId: string,
    readonly page: HiddenPage,
    private readonly changed: (state: BrowserTabState) => void,
  ) {
    page.on('navigated', ({ withinPage }) => {
      if (withinPage) return
      this.document = Symbol('page')
      this.questions.answer(null) // it was about the page before
    })
    for (const name of ['loadingChanged', 'titleChanged', 'navigated', 'historyChanged'] as const) {
      page.on(name, () => changed(this.state))
    }
    page.answers = async (question, left) => {
      left.addEventListener('abort', () => {
        this.questions.answer(null)
        this.decideAgain()
      })
      this.asked = this.answerTo(question, left).catch(() => null) // the task was stopped
      const given = await this.asked
      const answer = left.aborted ? null : given
      this.asked = undefined
      const { kind, text } = question
      if (kind !== 'beforeunload' || answer !== true)
        this.note('dialogs', `${kind}: ${text.slice(0, longestDialog)} (${told(answer)})`)
      return answer ?? false
    }
    page.on('pressed', () => {
      this.pressed = { document: this.document, at: Date.now() }
      this.questions.pressed()
      this.decideAgain()
    })
    page.on('downloadRefused', ({ name, address }) => {
      const file = ellipsize(name || address, longestName)
      this.note('blocked', file)
      if (!this.questions.areExpected) return
      // Other browsers save it unasked: the user would believe that they have their ticket.
      const text = translate('内置浏览器不下载文件，「{0}」没有保存。要保存它，请用你自己的浏览器打开这个网页', file)
      void this.questions.ask({ kind: 'alert', text })
    })
    page.on('filesRefused', () => {
      this.events.wantsFile = true
    })
  }

  get state(): BrowserTabState {
    const { convId, held, ask } = this
    const question = this.questions.open
    const page = this.page.destroyed ? null : this.page
    return {
      convId,
      pageId: page?.id ?? '',
      url: page?.address ?? '',
      title: page?.title ?? '',
      loading: page?.loading ?? false,
      canBack: page?.canGoBack ?? false,
      canForward: page?.canGoForward ?? false,
      held,
      ...(ask && { ask }),
      ...(question && { question }),
    }
  }

  /** The user has pressed or written something in the page that is there. */
  get holdsWork(): boolean {
    return this.pressed.document === this.document
  }

  /** Where all that the page shows came from. */
  get sources(): PageSource[] {
    const { address, sources } = this.page
    return sources.length > 0 ? sources : [{ address }]
  }

  /** For the user's buttons and what they type. A load that fails shows why in the page. */
  go(what: string): void {
    this.questions.answer(false)
    this.questions.pressed() // "Leave page?" is for them, too
    const control = lookUp(controls, what)
    const address = normalizeAddress(what)
    const going = control ? control(this) : address && this.page.load(address)
    Promise.resolve(going).catch(() => {})
  }

  /** What a form has ordered would be ordered again. */
  async reload(): Promise<void> {
    const isWanted = !this.page.answersForm || (await this.answerTo({ kind: 'resend', text: '' }))
    if (isWanted) await this.page.reload()
  }

  /** A call of the model begins. What the page has asked before it comes first. */
  async startCall(card: AskOnCard, signal: AbortSignal): Promise<void> {
    this.card = card
    this.questions.modelActs()
    this.decideAgain()
    if (this.asked) await within(longestQuestionMs, this.asked, () => {}, signal)
  }

  /** Its card asks nothing more. A call that was cut off may end only after the next has begun. */
  endCall(card: AskOnCard): void {
    if (this.card === card) this.card = 'next'
  }

  /** No further call comes. */
  endWork(): void {
    this.card = undefined
    this.decideAgain()
  }

  /** Resolves as soon as the page begins to arrive: some never finish. */
  async load(address: string): Promise<void> {
    const arrive = () =>
      this.page.load(address, { early: true }).catch(error => {
        // Else it was a download, another load took its place, or the user stays.
        if (!/ERR_ABORTED/.test(error.message)) throw error
      })
    await this.answered(arrive, arrivesWithinMs, () => {
      this.page.stop()
      throw new Error('ERR_TIMED_OUT')
    })
  }

  /** Resolves when the other page is there. One that the browser has kept comes back without any loading to wait for. */
  async travel(way: 'back' | 'forward'): Promise<void> {
    let off = () => {}
    const arrived = new Promise(resolve => {
      off = this.page.on('navigated', resolve)
    })
    this.page[way]()
    await this.answered(() => arrived).finally(off)
  }

  /** Until the page has come to rest, the time is over, or the task is stopped: what led there is done by then. */
  async waitForPageLoad(signal: AbortSignal, longestMs = 10_000): Promise<void> {
    const end = Date.now() + longestMs
    const pause = (ms: number) => sleep(ms, null, { signal }).catch(() => {})
    await pause(250) // a click starts its navigation a moment later
    while (Date.now() < end && !this.page.destroyed && !signal.aborted) {
      const rested = !this.page.loading
      await pause(rested ? 350 : 120)
      if (rested && !this.page.loading) return
    }
  }

  /** The script shares the page's document, but nothing with the page's own scripts. */
  runPageScript(script: string): Promise<unknown> {
    const run = () => this.answered(() => this.page.run(script, { isolated: true }))
    return run().catch(error => {
      if (!gaveWay.test(error.message)) throw error
      return run()
    })
  }

  /** The point is in the page's own pixels. */
  async clickAt({ x, y }: Point, clicks = 1): Promise<void> {
    for (const type of ['move', 'down', 'up'] as const) {
      await this.answered(() => this.page.mouse({ type, x, y, ...(type !== 'move' && { clicks }) }))
    }
  }

  /** In steps, as pages look where the mouse is on its way. */
  async drag(from: Point, to: Point): Promise<void> {
    const steps = 8
    const press = (type: 'move' | 'down' | 'up', done: number, buttons = 1) => {
      const [x, y] = [from.x + (to.x - from.x) * done, from.y + (to.y - from.y) * done]
      return this.answered(() => this.page.mouse({ type, x, y, buttons }))
    }
    await press('move', 0, 0)
    await press('down', 0)
    for (let step = 1; step <= steps; step++) {
      await press('move', step / steps)
      await sleep(40)
    }
    await press('move', 1) // some let go only of what rests
    await press('up', 1, 0)
  }

  turnWheel(turn: Point & { dy: number }): Promise<void> {
    return this.answered(() => this.page.mouse({ type: 'wheel', ...turn }))
  }

  pressKey(name: string): Promise<void> {
    return this.answered(() => this.page.key(name))
  }

  insertText(text: string): Promise<void> {
    return this.answered(() => this.page.insertText(text))
  }

  /** Null when the page has gone, or hangs. */
  async capture(): Promise<Picture | null> {
    const picture = await this.answered(() => this.page.capture()).catch(() => null)
    return picture?.empty ? null : picture
  }

  takePageEvents(): PageEvents {
    const { events } = this
    this.events = noEvents()
    return events
  }

  hold(ask?: string): void {
    this.held = true
    this.ask = ask
    this.decideAgain()
    this.changed(this.state)
  }

  handBack(): void {
    this.held = false
    this.ask = undefined
    for (const wake of this.waiters) wake()
    this.changed(this.state)
  }

  /** They have pressed something in the page just now. */
  get userWrites(): boolean {
    return this.writesOnFor() > 0
  }

  /** Two who write at once write into one field: the model waits until the user has paused. */
  async waitWhileUserWrites(signal: AbortSignal): Promise<void> {
    const never = new Promise<void>(() => {})
    while (this.userWrites) await within(this.writesOnFor(), never, () => signal.throwIfAborted(), signal)
  }

  /** True when the user has handed it back. A user who has walked away loses the hold in the end. */
  async waitWhileHeld(signal: AbortSignal): Promise<boolean> {
    if (!this.held || signal.aborted) return !signal.aborted
    let wake = () => {}
    const freed = new Promise<boolean>(resolve => {
      wake = () => resolve(true)
    })
    this.waiters.add(wake)
    const began = Date.now()
    const left = () => Math.max(began, this.pressed.at) + longestHoldMs - Date.now()
    let handedBack = false
    while (!handedBack && !signal.aborted && left() > 0) {
      handedBack = await within(left(), freed, () => false, signal)
    }
    this.waiters.delete(wake)
    this.assertThere()
    if (!handedBack && !signal.aborted) this.handBack()
    return handedBack
  }

  close(): void {
    this.questions.answer(false)
    this.page.destroy()
    this.handBack()
  }

  /**
   * Who answers what the page asks: in the panel the user, after a press of their own or when they have taken the page
   * over; else on the card of the model's call or, between two, of the next. Null where nobody is there.
   */
  private async answerTo(question: BrowserQuestion, left?: AbortSignal): Promise<Answer> {
    const { kind, text } = question
    if (left?.aborted) return null
    // What the user has filled in is theirs: the model leaves it only with their word.
    const leavesWork = kind === 'beforeunload' && this.holdsWork
    const needsLeave = kind === 'confirm' || kind === 'prompt' || leavesWork
    const isForPanel = kind === 'resend' || this.questions.areExpected || (this.held && needsLeave)
    if (isForPanel) return this.questions.ask(question)
    if (!needsLeave) return true
    const asked: Parameters<AskOnCard> = leavesWork ? [translate(leaveQuestion), true] : [text]
    if (this.card !== 'next') return this.card?.(...asked) ?? null
    await new Promise<void>(resolve => {
      this.decideAgain = resolve
    })
    return this.answerTo(question, left)
  }

  private writesOnFor(): number {
    return this.pressed.at + writesOnMs - Date.now()
  }

  private note(kind: 'blocked' | 'dialogs', text: string): void {
    if (this.events[kind].length < mostEvents) this.events[kind].push(text)
  }

  /** A page that is caught in a script of its own takes neither scripts nor input. */
  private async answered<T>(work: () => Promise<T>, longestMs = answersWithinMs, silent = notAnswered): Promise<T> {
    this.assertThere()
    const answer = work()
    const patiently = async (): Promise<T> =>
      within(longestMs, answer, async () => {
        await (this.asked ?? silent())
        return patiently()
      })
    try {
      return await patiently()
    } catch (error) {
      this.assertThere()
      throw error
    }
  }

  private assertThere(): void {
    if (this.page.destroyed) throw new Error('the page is gone')
  }
}

function notAnswered(): never {
  throw new Error('the page did not answer (it may be showing a dialog)')
}

/** For the model. */
function told(answer: Answer): string {
  if (answer === null) return 'answered Cancel before the user had decided'
  return answer === false ? 'answered Cancel, as the user did not allow it' : 'answered OK'
}
