import type { SavedWorkflow, WorkflowRunView } from '../../shared/workflows'
import type { Agents } from '../agents'
import type { Turn } from '../chat'
import type { WorkflowRun } from './runs/workflow-run'
import type { WorkflowConsent } from './saved/consent'
import type { SavedWorkflows } from './saved/saved-workflows'

/** What the workflow tool works with. */
export interface WorkflowServices {
  agents: Pick<Agents, 'registry' | 'runAgent'>
  /** All since the program was started, running or ended, by id. */
  runs: Map<string, WorkflowRun>
  runsDir: string
  saved: SavedWorkflows
  consent: WorkflowConsent
  /** The script engine, as WebAssembly. */
  engineFile: string
  changed(view: WorkflowRunView): void
}

export function savedWorkflowsOf(
  { roots, settings }: Pick<Turn, 'roots' | 'settings'>,
  { saved }: WorkflowServices,
): SavedWorkflow[] {
  return saved.list({ roots, claude: settings.agents?.claude === true })
}
