/** What the user adds while a turn runs. */
export interface SteerMessage {
  id: string
  text: string
}

const longestText = 20_000

/** Waits for the running turns to take it. Only a request that runs has a list. */
export class SteerQueue {
  private readonly lists = new Map<string, SteerMessage[]>()

  open(requestId: string): void {
    this.lists.set(requestId, [])
  }

  close(requestId: string): void {
    this.lists.delete(requestId)
  }

  push(requestId: string, { id, text }: SteerMessage): boolean {
    const list = this.lists.get(requestId)
    list?.push({ id, text: text.slice(0, longestText) })
    return list !== undefined
  }

  /** False when the turn has taken it already. */
  remove(requestId: string, id: string): boolean {
    const list = this.lists.get(requestId) ?? []
    const index = list.findIndex(message => message.id === id)
    if (index >= 0) list.splice(index, 1)
    return index >= 0
  }

  take(requestId: string): SteerMessage[] {
    return this.lists.get(requestId)?.splice(0) ?? []
  }
}

export function wrapSteerMessage(text: string): string {
  return `${text}\n\n[Tavrin: the user sent this while you were working. Take it into account from here on — it may change what you should do next.]`
}
