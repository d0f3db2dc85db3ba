/*
 * Answers what the user interface asks about workflow runs and saved scripts, by registering one
 * handler per request on the platform's channels. A run is first looked for among those held in
 * memory and then, for reading and saving, in its folder on disk. Saving takes the script from
 * either place, picks a target folder and hands both to the store of saved scripts. Faults of the
 * script itself go back as an answer, while other errors are thrown on.
 */
import { mkdirSync } from 'node:fs'
import { asText, listOf } from '../../shared/basics/values'
import { agentRequests } from '../../shared/channels/agents'
import { translate } from '../../shared/texts/translate'
import { answeringFolders, answerRequests, existingFolders, log, type Program } from '../shell'
import { RunFolder } from './runs/run-folder'
import type { WholeRun } from './runs/run-view'
import { ScriptFault } from './script/source-text'
import { savedWorkflowsOf, type WorkflowServices } from './services'

const { workflowList, workflowGet, workflowDo, workflowSave } = agentRequests
const { workflowSaved, workflowAllowed, workflowRevoke, workflowReveal } = agentRequests

/** What the user sees of runs and saved scripts, and does to them. */
export function answerWorkflowRequests(program: Program, services: WorkflowServices): void {
  const { channels, shell } = program.platform
  const { runs, runsDir, saved, consent } = services
  /** From before the program's last start. Read once, though the user opens one of its agents after the other. */
  let shown: { id: string; whole: WholeRun | null } | undefined
  // Remembers one run only, and also that nothing was found. Asking for a, a, b, a reads the disk
  // three times: the second call is answered from `shown`, and b pushes a out.
  const earlierRun = (id: string) => {
    if (shown?.id !== id) shown = { id, whole: new RunFolder(runsDir, id).whole }
    return shown.whole
  }
  answerRequests(
    channels,
    {
      workflowList,
      workflowGet,
      workflowDo,
      workflowSave,
      workflowSaved,
      workflowAllowed,
      workflowRevoke,
      workflowReveal,
    },
    {
      workflowList: (_, convId) =>
        [...runs.values()].filter(({ order }) => !convId || order.convId === convId).map(run => run.view),
      async workflowGet(_, id, open) {
        // Memory goes first because the folder's `whole` reports a running or paused run as
        // stopped, which is right only for a run that is no longer held.
        const whole = runs.get(id)?.whole ?? earlierRun(asText(id))
        return whole && (await import('./runs/run-view')).detailOf(whole, open ?? {})
      },
      // Acts only on a run in memory; for an earlier one the answer is false.
      workflowDo: (_, id, action, agentId) => runs.get(id)?.act(action, agentId) ?? false,
      async workflowSave(_, id, where, name) {
        try {
          return { ok: true, ...(await saveScript(program, services, asText(id), where === 'project', asText(name))) }
        } catch (error) {
          // Only a ScriptFault becomes an answer with its message. Anything else stays a failed
          // request.
          if (!(error instanceof ScriptFault)) throw error
          log('workflow not saved:', error.message)
          return { ok: false, error: error.message }
        }
      },
      async workflowSaved(_, folders) {
        const roots = openOf(program, await answeringFolders(listOf(folders).map(String)))
        const usable = savedWorkflowsOf({ roots, settings: program.settings.current }, services)
        return [...usable, ...saved.unusable(usable)]
      },
      workflowAllowed: () => [...consent.allowed],
      workflowRevoke(_, key) {
        consent.revoke(key)
        return true
      },
      async workflowReveal(_, file) {
        // A path is shown only if `saved` holds it. Any other value, or none, opens the folder of
        // own scripts instead.
        if (typeof file === 'string' && saved.holds(file)) shell.showInFolder(file)
        else {
          // The folder may not exist before the first script is stored, and `recursive` makes the
          // call harmless when it does.
          mkdirSync(saved.folders.own, { recursive: true, mode: 0o700 })
          await shell.openPath(saved.folders.own)
        }
        return true
      },
    },
  )
}

/**
 * Works for a held run and for an earlier one: script and conversation each come from memory if
 * they can, else from the folder.
 */
async function saveScript(program: Program, services: WorkflowServices, id: string, inProject: boolean, name: string) {
  const run = services.runs.get(id)
  const kept = new RunFolder(services.runsDir, id)
  const script = run?.order.script ?? kept.script
  if (!script) throw new ScriptFault(translate('找不到这次运行的脚本'))
  const convId = run?.order.convId ?? kept.whole?.convId
  // The first open folder of the run's conversation is the target. Without a project `root` stays
  // undefined, which is no fault then.
  const [root] = inProject && convId ? openOf(program, program.conversations.getConversation(convId)?.folders) : []
  // Checked before anything is stored, so that a script meant for a project doesn't land
  // elsewhere.
  if (inProject && !root) throw new ScriptFault(translate('这个对话没有打开文件夹'))
  const stored = await services.saved.store(script, name, program.platform.shell, root)
  // A run from before the last start has no object to mark, so only its script is stored.
  run?.markSaved(stored.file)
  log('workflow saved:', stored.file)
  return stored
}

/**
 * A conversation that isn't found passes undefined here and so counts as one without folders.
 */
function openOf({ settings }: Program, folders: unknown): string[] {
  return Array.isArray(folders) ? existingFolders(folders.map(String), settings.current.workspace.folders) : []
}
