/** Runs in the main process: notes how long it was held, at most, since the file was last emptied. */
export const watchMain = (file: string) => `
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
