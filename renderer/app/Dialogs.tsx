import { type ComponentType, useState } from 'react'
import { WorkflowProgressModal } from '../agents'
import { MessageFoldModal, SummaryModal } from '../conversation'
import { onFirstUse } from '../kit/on-first-use'
import { ImageMarkEditor, ImageViewer } from '../pictures'
import { ProjectEditorModal } from '../projects'
import { RewindDialog } from '../rewind'
import { SchedulesModal } from '../schedule'
import { SettingsModal } from '../settings'
import { type RendererState, useStore } from '../state'
import { ProfileModal } from '../usage'

export const CommandPalette = onFirstUse(() => import('./CommandPalette'), 'CommandPalette')

interface DialogRow {
  /** The field of the state that asks for it: null or false while it is closed. */
  asked: keyof RendererState
  /** Reads that field itself, and draws a `Modal`. */
  Dialog: ComponentType
}

/** What can open over the window. Each comes through `onFirstUse`, so none costs anything until it is asked for. */
const dialogs: readonly DialogRow[] = [
  { asked: 'settingsTab', Dialog: SettingsModal },
  { asked: 'profileOpen', Dialog: ProfileModal },
  { asked: 'projectEditor', Dialog: ProjectEditorModal },
  { asked: 'schedulesOpen', Dialog: SchedulesModal },
  { asked: 'summaryOpen', Dialog: SummaryModal },
  { asked: 'foldOpen', Dialog: MessageFoldModal },
  { asked: 'rewind', Dialog: RewindDialog },
  { asked: 'workflowsOpen', Dialog: WorkflowProgressModal },
  { asked: 'paletteOpen', Dialog: CommandPalette },
  { asked: 'viewer', Dialog: ImageViewer },
  { asked: 'editor', Dialog: ImageMarkEditor },
]

export function Dialogs() {
  return dialogs.map(row => <OnceAsked key={row.asked} {...row} />)
}

/** A dialog stays after its first use: it plays its own exit, and may remember something for the next time. */
function OnceAsked({ asked, Dialog }: DialogRow) {
  const open = useStore(state => Boolean(state[asked]))
  const [used, setUsed] = useState(false)
  if (open && !used) setUsed(true)
  return used && <Dialog />
}
