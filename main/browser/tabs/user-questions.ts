import type { PageQuestion } from '../../../desktop'
import type { BrowserQuestion } from '../../../shared/browser'

type Answer = boolean | string

/** What a page asks after the user's own press in it. They answer it, as in any browser. */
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

  pressed(): void {
    Object.assign(this, { isUsers: true, asked: 0, enough: false })
  }

  /** A step of the model begins. It doesn't wait for what nobody sees. */
  modelActs(): void {
    this.isUsers = false
    if (!this.watched) this.answer(false)
  }

  /** Null: what follows is not the user's doing, or they don't look. */
  ask(question: PageQuestion): Promise<Answer> | null {
    if (!this.isUsers || !this.watched) return null
    if (this.enough) return Promise.resolve(question.kind === 'beforeunload')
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
