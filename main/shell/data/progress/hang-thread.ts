/** What the thread runs that notes when the program hangs, which can't do so itself. */
import { writeFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { type Ask, workOn } from '../../work-on'

const works = {
  async noteHangs({ mark, longestMs }: { mark: string; longestMs: number }, ask: Ask): Promise<never> {
    for (;;) {
      const late = setTimeout(() => writeFileSync(mark, new Date().toISOString()), longestMs)
      await ask('are you there?')
      clearTimeout(late)
      await wait(longestMs)
    }
  },
}

export type HangWorks = typeof works

workOn(works)
