/** What the thread of a search runs. */
import { parentPort, workerData } from 'node:worker_threads'
import { searchFolders } from './search-folders'

parentPort?.postMessage(searchFolders(workerData))
