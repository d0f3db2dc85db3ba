import { Signal } from './signal'

/** Work that an area does or has planned, counted at the moment of asking. */
export interface WorkCounts {
  /** Tasks that quitting would cut short. */
  running?(): number
  /** Those of them that go on only when the user has answered. */
  waiting?(): number
  /** Quitting need not ask about it, but the program must not restart by itself meanwhile: installs, and loops. */
  background?(): number
  /** Scheduled tasks that will start by themselves. */
  scheduled?(): number
  /** Wake-ups and loops of conversations. */
  wakeUps?(): number
}

/** The work of all areas. It decides whether quitting asks first, and what the tray tells. */
export class Work {
  private readonly areas: WorkCounts[] = []
  private readonly changes = new Signal<[]>()

  add(counts: WorkCounts): void {
    this.areas.push(counts)
  }

  count(kind: keyof WorkCounts): number {
    return this.areas.reduce((sum, area) => sum + (area[kind]?.() ?? 0), 0)
  }

  /** To be called when scheduled tasks were added, changed or removed. */
  changed(): void {
    this.changes.emit()
  }

  onChange(listener: () => void): () => void {
    return this.changes.on(listener)
  }
}
