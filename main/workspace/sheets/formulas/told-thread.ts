/** What the thread runs that looks for the formulas of a large workbook. */
import { parentPort, workerData } from 'node:worker_threads'
import { toldFormulas } from './told-formulas'

void toldFormulas(workerData).then(told => parentPort?.postMessage(told))
