import type { GenInput } from '../services'

const kept = 24

/** What the newest generations were given, so that a slot is made again from the very same. In memory only. */
export class RecentInputs {
  private readonly inputs = new Map<string, GenInput>()

  remember(genId: string, input: GenInput): void {
    this.inputs.delete(genId)
    this.inputs.set(genId, input)
    for (const id of [...this.inputs.keys()].slice(0, -kept)) this.inputs.delete(id)
  }

  get(genId: string): GenInput | undefined {
    return this.inputs.get(genId)
  }
}
