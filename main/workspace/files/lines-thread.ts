/** What the thread runs that reads some lines of a long text. */
import { parentPort, workerData } from 'node:worker_threads'
import { linesOf } from './lines-of'

parentPort?.postMessage(linesOf(workerData))
