import type { BrowserQuestion } from '../../../shared/browser'

/** Null: nobody has answered. */
export type Answer = boolean | string | null

/** What is asked in the panel, above the page. The user answers it there, as in any browser. */
export class UserQuestions {
  /** Somebody looks at the page. */
  watched = false
  open: BrowserQuestion | undefined
  /** The last to do something in the page was the user. */
  private isUsers = false
  /** Since the user's last press. */
  private asked = 0
  /** The user wants no more of them. */
  private enough = false
  private resolve: (answer: Answer) => void = () => {}

  constructor(private readonly changed: () => void) {}

  /** What the page asks now follows from the user's own press, and they look. */
  get areExpected(): boolean {
    return this.isUsers && this.watched
  }

  pressed(): void {
    Object.assign(this, { isUsers: true, asked: 0, enough: false })
  }

  /** A step of the model begins. It doesn't wait for what nobody sees. */
  modelActs(): void {
    this.isUsers = false
    if (!this.watched) this.answer(null)
  }

  ask(question: BrowserQuestion): Promise<Answer> {
    if (this.enough) return Promise.resolve(question.kind === 'beforeunload')
    this.answer(null)
    this.open = { ...question, ...(this.asked++ > 0 && { again: true }) }
    this.changed()
    return new Promise(resolve => {
      this.resolve = resolve
    })
  }

  answer(answer: Answer, enough = false): void {
    if (!this.open) return
    this.open = undefined
    this.enough = enough
    this.resolve(answer)
    this.changed()
  }
}
