import { askForFiles, askQuestion } from '../calls/dialogs'
import { open, recycle, showInFolder, targetOf } from '../calls/files'
import { iconOfFile } from '../calls/icons'
import { photograph } from '../calls/screen'
import { signerOf } from '../calls/signatures'
import { answer } from './answering'

/** Calls of Windows that take their time, or the user's. */
const jobs = { askForFiles, askQuestion, open, recycle, showInFolder, targetOf, iconOfFile, photograph, signerOf }
export type WaitingJobs = typeof jobs

answer(jobs)
