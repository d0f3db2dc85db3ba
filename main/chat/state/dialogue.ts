import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { appendSystemText, appendUserNote, replaceSystemText, withoutUserNote } from '../../models'
import { dropEarliestMessages, foldOldToolResults, shortenLongTexts, thinScreenshots } from './folding'

/**
 * What the model is sent: the conversation so far, and the current task with all that has been done for it. Each change
 * makes a new list, so whoever has taken the old one keeps it as it was.
 */
export class Dialogue {
  private list: ProviderMessage[]
  private start = 0
  /** The text of the last plain answer, until it has its place among the messages. */
  answer = ''
  private readonly passing: string[] = []

  constructor(messages: ProviderMessage[]) {
    this.list = messages
  }

  get messages(): ProviderMessage[] {
    return this.list
  }

  /** Index of the message that set the current task. From there on nothing is ever left out. */
  get taskStart(): number {
    return this.start
  }

  /** The user's last message sets the task. */
  beginTask(): void {
    this.start = this.list.findLastIndex(message => message.role === 'user')
  }

  /** Puts another conversation in its place. */
  replace(messages: ProviderMessage[], taskStart = 0): void {
    this.list = messages
    this.start = Math.min(taskStart, messages.length)
  }

  add(message: ProviderMessage): void {
    this.list = [...this.list, message]
  }

  /** Gives the last plain answer its place. */
  keepAnswer(): void {
    if (this.answer.trim()) this.add({ role: 'assistant', content: this.answer })
    this.answer = ''
  }

  /** Tells the model something on the program's behalf. */
  addNote(note: string): void {
    this.list = appendUserNote(this.list, note)
  }

  /** Tells it what no longer holds when the work goes on later. */
  addPassingNote(note: string): void {
    this.passing.push(note)
    this.addNote(note)
  }

  /** The messages for when the work goes on later. */
  get lasting(): ProviderMessage[] {
    return this.passing.reduce(withoutUserNote, this.list)
  }

  addSystemText(text: string): void {
    this.rewrite(messages => appendSystemText(messages, text))
  }

  /** Puts another text in the place of one that was added before; an empty one takes it out. */
  replaceSystemText(old: string, next: string): void {
    this.rewrite(messages => replaceSystemText(messages, old, next))
  }

  /** Puts the messages in another form, which may have more of them. */
  rewrite(change: (messages: ProviderMessage[]) => ProviderMessage[]): void {
    const upToTask = change(this.list.slice(0, this.start + 1))
    this.list = change(this.list)
    this.start = upToTask.length - 1
  }

  /** Shortens all but the newest tool results once all of them together pass the budget. */
  foldResults(budget: number, keep?: number): void {
    this.list = foldOldToolResults(this.list, budget, keep)
  }

  thinScreenshots(): void {
    this.list = thinScreenshots(this.list)
  }

  /**
   * Leaves out the oldest exchanges before the task, until the rest is down to the target; without one, half of them.
   * Answers how many messages are gone, or null when nothing could be made smaller.
   */
  dropEarliest(target: number): number | null {
    const trimmed = dropEarliestMessages(this.list, this.start, target)
    if (!trimmed) return null
    this.list = trimmed.messages
    this.start = trimmed.taskStart
    return trimmed.dropped
  }
  /** Cuts the longest texts until the list takes `target` tokens. False when nothing was long enough to be cut. */
  shortenTexts(target: number): boolean {
    const shortened = shortenLongTexts(this.list, target)
    if (!shortened) return false
    this.list = shortened
    return true
  }
}
