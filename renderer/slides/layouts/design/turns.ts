import type { DesignFrame } from '../../../../shared/slides/template-designs'

/** Some houses give each slide in a design another ground. */
export class Turns {
  private readonly taken = new Map<DesignFrame, number>()

  next(design: DesignFrame | undefined): DesignFrame | undefined {
    if (!design?.inTurn?.length) return design
    const all = [design, ...design.inTurn]
    const turn = this.taken.get(design) ?? 0
    this.taken.set(design, turn + 1)
    return all[turn % all.length]
  }
}
