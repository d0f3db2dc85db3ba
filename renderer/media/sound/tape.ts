import { type Channels, mixChannels } from './mix-channels'
import { Resampler } from './resampler'
import type { SoundForm } from './sound-source'

/**
 * Files round their times, and a recorder's clock is not that of its microphone. Moving each packet by such a trifle
 * would be heard as a click.
 */
const trifle = 0.015

/** Sound that follows on without a break. Its end is a time, its place counts samples of the tape. */
interface Run {
  rate: number
  end: number
  place: number
  resamplers: Resampler[]
}

/** A stretch of time onto which pieces of sound are put where they belong. Times are seconds. */
export class Tape {
  private readonly channels: Channels
  private run: Run | undefined
  private lastTime: number | undefined

  constructor(
    private readonly form: SoundForm,
    private readonly from: number,
    to: number,
  ) {
    const length = Math.max(0, Math.round((to - from) * form.rate))
    this.channels = Array.from({ length: form.channels }, () => new Float32Array(length))
  }

  /** A piece with the time of the one before it follows on that. */
  put(sound: Channels, rate: number, time: number): void {
    const { run } = this
    const follows = run?.rate === rate && (time === this.lastTime || Math.abs(time - run.end) < trifle)
    const current = follows ? run : this.begin(rate, time)
    this.lastTime = time
    current.end += (sound[0]?.length ?? 0) / rate
    const mixed = mixChannels(sound, this.form.channels)
    this.write(
      current,
      current.resamplers.map((resampler, i) => resampler.add(mixed[i] ?? new Float32Array())),
    )
  }

  /** The sound without what comes before `start`. */
  end(start: number): Channels {
    this.finishRun()
    const silent = Math.max(0, Math.round((start - this.from) * this.form.rate))
    return this.channels.map(samples => samples.fill(0, 0, silent))
  }

  private begin(rate: number, time: number): Run {
    this.finishRun()
    const resamplers = this.channels.map(() => new Resampler(rate, this.form.rate))
    this.run = { rate, end: time, place: Math.round((time - this.from) * this.form.rate), resamplers }
    return this.run
  }

  private finishRun(): void {
    if (this.run)
      this.write(
        this.run,
        this.run.resamplers.map(resampler => resampler.end()),
      )
  }

  private write(run: Run, pieces: Channels): void {
    const { place } = run
    for (const [i, samples] of this.channels.entries()) {
      const fitting = pieces[i]?.subarray(Math.max(0, -place), Math.max(0, samples.length - place))
      if (fitting?.length) samples.set(fitting, Math.max(0, place))
    }
    run.place += pieces[0]?.length ?? 0
  }
}
