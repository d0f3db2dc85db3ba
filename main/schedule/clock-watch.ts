import { clockSetBackMs } from './schedule-file'

/** Notices what makes planned times wrong: a clock that was set back, and a computer that is in another time zone now. */
export class ClockWatch {
  private offsets = zoneOffsets()

  constructor(private last = 0) {}

  look(now: number): { isSetBack: boolean; isElsewhere: boolean } {
    const offsets = zoneOffsets()
    const changes = { isSetBack: now < this.last - clockSetBackMs, isElsewhere: offsets !== this.offsets }
    this.last = now
    this.offsets = offsets
    return changes
  }
}

/** In winter and in summer: the beginning of summer time is no other zone. */
function zoneOffsets(): string {
  return [0, 6].map(month => new Date(2026, month).getTimezoneOffset()).join()
}
