/** What the thread for a long sheet runs. */
import { parentPort, workerData } from 'node:worker_threads'
import { setLanguage } from '../../../shared/texts/translate'
import { ToolInputError } from '../tool-failure'
import type { ThreadAnswer, ThreadRequest } from './work-on-workbook'
import { doWorkbookWork } from './workbook-work'

async function answer({ work, language }: ThreadRequest): Promise<ThreadAnswer> {
  await setLanguage(language)
  try {
    return await doWorkbookWork(work)
  } catch (error) {
    if (error instanceof ToolInputError) return { refusal: error.message } // an error would lose its class on the way
    throw error
  }
}

void answer(workerData).then(result => parentPort?.postMessage(result))
