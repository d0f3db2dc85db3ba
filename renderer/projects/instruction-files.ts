import { useLoaded } from '../content/use-loaded'
import { ipcClient } from '../state'

interface InstructionFile {
  /** The full path. */
  file: string
  /** How much of it the model gets. */
  chars: number
}

/** The files in the folders that tell the model how to work there. Empty while nobody knows. */
export function useInstructionFiles(folders: string[]): InstructionFile[] {
  const asked = folders.join('\n')
  const load = async () => ({ asked, files: await Promise.all(folders.map(folder => ipcClient.projectAgents(folder))) })
  const found = useLoaded(load, asked).value
  return found?.asked === asked ? found.files.filter(file => file !== null) : []
}
