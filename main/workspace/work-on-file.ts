/*
 * Wraps the lazily imported file module with inThread, typed by FileWorks.
 */
import { inThread } from '../shell'
import type { FileWorks } from './file-thread'

export const workOnFile = inThread<FileWorks>(() => import('./file-thread?thread-file'))
