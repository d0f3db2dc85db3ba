import type { BackgroundGenEvent } from '../../../shared/generation'

/** The last news of every generation that the main process goes on with by itself, by its key. Ended ones are gone. */
export const backgroundJobs = new Map<string, BackgroundGenEvent>()
