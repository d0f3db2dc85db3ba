/*
 * Walks eight cron expressions through five years with our search and with croner, first to
 * compare the times found, then to race the two. Neither side is told a zone, so TZ is set before
 * the first search and put back at the end.
 */
import { Cron } from 'croner'
import { nextCronMatch } from '../shared/cron/cron'
import { ms, race, row, times } from './measure'

const expressions = [
  '0 9 * * 1-5',
  '30 2 * * *',
  '30 1 * * 0',
  '0 0 13 * 5',
  '15 8,20 1-7 */2 *',
  '0 0 29 2 *',
  '0 18 L * *',
  '7 */6 * * *',
]
const from = new Date('2025-01-01T00:00Z').getTime()
const until = new Date('2030-01-01T00:00Z').getTime()

function allTimes(next: (time: number) => number | null): number[] {
  const found: number[] = []
  // Each time found is where the next search starts, so next has to return a later one or the loop
  // would not end. Null ends it early, and until itself is left out.
  for (let time = next(from); time !== null && time < until; time = next(time)) found.push(time)
  return found
}

/** Five years of fire times in a zone with summer time. Once a year 02:30 is skipped: we take 03:30, croner 03:00. */
export async function main(): Promise<void> {
  const zone = process.env.TZ
  process.env.TZ = 'America/New_York'
  const ourTimes = () => expressions.flatMap(expression => allTimes(time => nextCronMatch(expression, time)))
  const theirTimes = () =>
    expressions.flatMap(expression => {
      const cron = new Cron(expression)
      return allTimes(time => cron.nextRun(new Date(time))?.getTime() ?? null)
    })
  const [mine, others] = [ourTimes(), theirTimes()]
  // Both lists run through the expressions in the same order and are compared place by place.
  const same = mine.filter((time, i) => time === others[i]).length
  row('cron times in five years', `${mine.length}`, `${same} of croner's ${others.length} are the same`, 'all but 5')
  const { ours, theirs } = await race(5, { ours: () => void ourTimes(), theirs: () => void theirTimes() })
  row('finding them', ms(ours), `${times(ours, theirs)} the package croner`, '1 times')
  if (zone) process.env.TZ = zone
  else delete process.env.TZ
}
