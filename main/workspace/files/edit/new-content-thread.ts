/** What the thread for a large file's change runs. */
import { parentPort, workerData } from 'node:worker_threads'
import { setLanguage } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../tool-failure'
import { newContent } from './new-content'
import type { ThreadAnswer, ThreadRequest } from './work-out'

function answer({ rewrite }: ThreadRequest): ThreadAnswer {
  try {
    const content = newContent(rewrite)
    return { ...content, bytes: new Uint8Array(content.bytes) } // in memory of their own, which can be handed over
  } catch (error) {
    if (error instanceof ToolInputError) return { refusal: error.message } // an error would lose its class on the way
    throw error
  }
}

const request: ThreadRequest = workerData
void setLanguage(request.language).then(() => {
  const result = answer(request)
  parentPort?.postMessage(result, 'bytes' in result ? [result.bytes.buffer as ArrayBuffer] : [])
})
