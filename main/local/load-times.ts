import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { shape } from '../../shared/basics/shape'
import { readJsonFile } from '../shell'

/** How many milliseconds each model took to load last time, so that the next wait can be told. */
export class LoadTimes {
  private readonly times: Record<string, number>

  constructor(private readonly file: string) {
    this.times = shape.table(shape.number)(readJsonFile(file)) ?? {}
  }

  last(model: string): number | undefined {
    return this.times[model]
  }

  keep(model: string, ms: number): void {
    this.times[model] = Math.round(ms)
    try {
      mkdirSync(dirname(this.file), { recursive: true })
      writeFileSync(this.file, JSON.stringify(this.times))
    } catch {
      // Only the estimate of a later run is lost.
    }
  }
}
