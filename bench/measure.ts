import { readFileSync } from 'node:fs'

/** The middle of several runs, in ms: a busy machine disturbs single ones. */
export function median(times: number[]): number {
  return [...times].sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN
}

/** Runs the contestants in turn, so that all of them meet the same disturbances. */
export async function race<Name extends string>(
  rounds: number,
  contestants: Record<Name, () => unknown>,
): Promise<Record<Name, number>> {
  const times = {} as Record<Name, number[]>
  for (let round = -1; round < rounds; round++) {
    for (const name of Object.keys(contestants) as Name[]) {
      const start = performance.now()
      const told = await contestants[name]()
      const time = typeof told === 'number' ? told : performance.now() - start
      if (round >= 0) (times[name] ??= []).push(time) // the first round warms up
    }
  }
  return Object.fromEntries(Object.entries<number[]>(times).map(([name, all]) => [name, median(all)])) as Record<
    Name,
    number
  >
}

export function ms(time: number): string {
  return Math.abs(time) < 10 ? `${time.toFixed(2)} ms` : `${Math.round(time)} ms`
}

export function times(ours: number, theirs: number): string {
  return `${(ours / theirs).toFixed(2)} times`
}

/** One row of the table that `npm run bench` prints. `beside` compares it with what others need for the same. */
export function row(what: string, measured: string, beside = '', goal = ''): void {
  console.log(what.padEnd(50), measured.padEnd(20), beside.padEnd(44), goal)
}

/** The processor time of one process so far, in ms. */
export function cpuTime(pid = 0): number {
  const fields = readFileSync(`/proc/${pid}/stat`, 'utf8')
    .replace(/^.*\) /, '')
    .split(' ')
  return (Number(fields[11]) + Number(fields[12])) * 10
}
