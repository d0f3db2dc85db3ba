import { EventEmitter } from 'node:events'

/** What the user is asked now, by whatever tool, and in which conversation. */
export class OpenQuestions extends EventEmitter<{ asked: [convId: string] }> {
  private readonly open = new Map<Promise<unknown>, string>()

  add(convId: string, answer: Promise<unknown>): void {
    this.open.set(answer, convId)
    void answer.then(() => this.open.delete(answer))
    this.emit('asked', convId)
  }

  areIn(convId: string): boolean {
    return [...this.open.values()].includes(convId)
  }

  /** All of them, with those that come meanwhile. */
  async answered(convId: string): Promise<void> {
    while (this.areIn(convId)) await Promise.all([...this.open].map(([answer, place]) => place === convId && answer))
  }
}
