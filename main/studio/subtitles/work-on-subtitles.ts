/*
 * Wraps the subtitle works for a thread; only their type is imported directly, and the script
 * loads when the callback runs.
 */
import { inThread } from '../../shell'
import type { SubtitleWorks } from './subtitles-thread'

export const workOnSubtitles = inThread<SubtitleWorks>(() => import('./subtitles-thread?thread-file'))
