import type { BackgroundGenEvent } from '../../../shared/generation'

/** Generations that the main process goes on with whatever becomes of their answer, by their key. */
export const backgroundJobs = new Map<string, BackgroundGenEvent>()
