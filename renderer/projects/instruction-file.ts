import { useLoaded } from '../content/use-loaded'
import { ipcClient } from '../state'

interface InstructionFile {
  /** The full path. */
  file: string
  /** How much of it the model gets. */
  chars: number
}

/** The file in a folder that tells the model how to work there. Null while nobody knows, and when there is none. */
export function useInstructionFile(folder: string | undefined): InstructionFile | null {
  const load = async () => ({ folder, file: folder ? await ipcClient.projectAgents(folder) : null })
  const found = useLoaded(load, folder).value
  return found && found.folder === folder ? found.file : null
}
