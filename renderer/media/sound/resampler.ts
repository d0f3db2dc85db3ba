/** How many waves the filter reaches to each side. */
const reach = 16
/** How much of the pitches that both rates can hold. */
const kept = 0.94

/** Turns sound that comes in pieces into another rate. What it gives begins when the sound does. */
export class Resampler {
  /** For each place that a new sample can have between two old ones, the shares of those around it. */
  private readonly filters: Float32Array[]
  private readonly half: number
  /** New samples stand `step` / `filters.length` old ones apart. */
  private readonly step: number
  /** The last old samples, and how many came before them. */
  private held: Float32Array
  private passed: number
  private made = 0

  constructor(from: number, to: number) {
    const common = commonDivisor(from, to)
    const width = Math.max(1, from / to)
    this.step = from / common
    this.half = Math.ceil(reach * width)
    this.filters = Array.from({ length: to / common }, (_, i) => filterAt((i * common) / to, this.half, width))
    this.held = new Float32Array(this.half)
    this.passed = -this.half
  }

  /** As many new samples as are ready. */
  add(piece: Float32Array): Float32Array {
    if (this.step === this.filters.length) return piece // the same rate
    const known = new Float32Array(this.held.length + piece.length)
    known.set(this.held)
    known.set(piece, this.held.length)
    const places = this.filters.length
    const ready = Math.ceil(((this.passed + known.length - this.half) * places) / this.step)
    const samples = new Float32Array(Math.max(0, ready - this.made))
    for (let i = 0; i < samples.length; i++, this.made++) {
      const place = this.made * this.step
      const first = Math.floor(place / places) - this.half + 1 - this.passed
      const filter = this.filters[place % places] ?? []
      let sum = 0
      for (let k = 0; k < filter.length; k++) sum += (known[first + k] ?? 0) * (filter[k] ?? 0)
      samples[i] = sum
    }
    const keep = Math.min(known.length, 2 * this.half)
    this.passed += known.length - keep
    this.held = known.slice(known.length - keep)
    return samples
  }

  /** What is left when nothing more comes. */
  end(): Float32Array {
    return this.add(new Float32Array(this.half))
  }
}

/** A low pass, for a new sample that stands `fraction` of the way between two old ones. */
function filterAt(fraction: number, half: number, width: number): Float32Array {
  const shares = Array.from({ length: 2 * half }, (_, i) => {
    const distance = i - half + 1 - fraction
    const wave = (Math.PI * distance * kept) / width
    const window = 0.42 + 0.5 * Math.cos((Math.PI * distance) / half) + 0.08 * Math.cos((2 * Math.PI * distance) / half)
    return (wave === 0 ? 1 : Math.sin(wave) / wave) * window
  })
  const sum = shares.reduce((all, share) => all + share, 0)
  return Float32Array.from(shares, share => share / sum)
}

function commonDivisor(a: number, b: number): number {
  return b === 0 ? a : commonDivisor(b, a % b)
}
