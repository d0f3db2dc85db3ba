import { useEffect, useState } from 'react'
import { ipcClient } from '../state'

interface InstructionFile {
  /** Its full path. */
  file: string
  /** How much of it the model gets. */
  chars: number
}

/** The file in a folder that tells the model how to work there. Null while nobody knows, and when there is none. */
export function useInstructionFile(folder: string | undefined): InstructionFile | null {
  const [found, setFound] = useState<{ folder: string; file: InstructionFile | null }>()
  useEffect(() => {
    if (!folder) return
    let wanted = true
    ipcClient.projectAgents(folder).then(
      file => wanted && setFound({ folder, file }),
      () => {}, // a fact less on the screen
    )
    return () => {
      wanted = false
    }
  }, [folder])
  return found && found.folder === folder ? found.file : null
}
