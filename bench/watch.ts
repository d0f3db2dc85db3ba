import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Watches how long the main process is held, of a program that is started with `env`. */
export function watchMain() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-watch-'))
  const [script, pauses] = [join(folder, 'watch.mjs'), join(folder, 'pauses')]
  writeFileSync(script, notePauses(pauses))
  return {
    env: { NODE_OPTIONS: `--import ${script}` },
    reset: () => writeFileSync(pauses, '0\n'),
    /** In ms, since the last `reset`; 0 when none was longer than 20. */
    longestPause: () => Math.max(...readFileSync(pauses, 'utf8').split('\n').map(Number)),
    stop: () => rmSync(folder, { recursive: true }),
  }
}

export type MainWatch = ReturnType<typeof watchMain>

/** Runs in the main process. */
const notePauses = (file: string) => `
  import { appendFileSync } from 'node:fs'
  let last = performance.now()
  setInterval(() => {
    if (performance.now() - last > 20) appendFileSync(${JSON.stringify(file)}, performance.now() - last + '\\n')
    last = performance.now()
  }, 5).unref()`

/** Runs in the page: the time from each frame to the next. */
export async function watchFrames(duration: number): Promise<number[]> {
  const frame = () => new Promise<number>(requestAnimationFrame)
  const gaps: number[] = []
  const start = await frame()
  for (let last = start; last - start < duration; ) {
    const now = await frame()
    gaps.push(now - last)
    last = now
  }
  return gaps
}
