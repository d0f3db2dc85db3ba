import type { Off } from '../../../desktop'
import { log } from '../log'
import type { Program } from '../program'

/** The computer does not go to sleep before scheduled tasks have run, if the user wants that. */
export function keepAwake({ platform, settings, work }: Pick<Program, 'platform' | 'settings' | 'work'>): void {
  let release: Off | null = null
  const update = () => {
    const wanted = settings.current.background?.awake === true && work.count('scheduled') > 0
    if (wanted && !release) {
      release = platform.power.keepAwake('scheduled tasks')
      log('power: kept awake for scheduled tasks')
    } else if (!wanted) {
      release?.()
      release = null
    }
  }
  settings.onChange(update)
  work.onChange(update)
  update()
}
