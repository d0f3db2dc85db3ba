/*
 * Finds the text of the script that a workflow call means, and decides which scripts a running one
 * may start in turn. `findScript` serves the call itself and refuses with a translated text and
 * one in English; `resolveChildWorkflow` serves `workflow()` inside a script and throws a
 * `ScriptFault`. `withChildren` gathers the texts that a permission covers, and
 * `resolveChildWorkflow` compares the file with that list, so permission holds for contents and
 * not for paths.
 */
import { readFileSync } from 'node:fs'
import { asText } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import type { SavedWorkflow } from '../../../shared/workflows'
import type { Turn } from '../../chat'
import { textOfFile } from '../../shell'
import { RunFolder } from '../runs/run-folder'
import { findByName, findScriptInFolders } from '../saved/saved-workflows'
import { ScriptFault } from '../script/source-text'
import { savedWorkflowsOf, type WorkflowServices } from '../services'

export interface FoundScript {
  script: string
  /** When it was asked for by name. */
  saved?: SavedWorkflow
  /** The run that it relaunches. */
  earlier?: { id: string; folder: RunFolder }
}

/** The script that a call means: written out, by name, as a file, or that of an earlier run. */
export async function findScript(
  turn: Turn,
  args: Record<string, unknown>,
  services: WorkflowServices,
): Promise<FoundScript> {
  const [name, path, id] = [args.name, args.script_path, args.resume].map(text => asText(text).trim())
  // Blank text counts as none, but otherwise the text is kept untrimmed. It goes before `name`,
  // and `name` before `script_path`.
  const written = asText(args.script).trim() && asText(args.script)
  const saved = !written && name ? savedWorkflow(turn, name, services) : undefined
  const file = saved?.file ?? (!written && path ? scriptFile(turn, path) : undefined)
  // Looked up even when a script was given, so a run can be resumed with a changed one; its own
  // script serves only if there is no other.
  const earlier = id ? { id, folder: await endedRun(turn, id, services) } : undefined
  const script = file ? readFileSync(file, 'utf8') : written || earlier?.folder.script
  if (script) return { script, saved, earlier }
  throw new Refusal(
    translate('参数格式有误'),
    'Error: give the workflow script in "script" (or a saved workflow\'s "name", or "resume" with a run\'s id).',
  )
}

/** For `workflow()` inside a script. `allowed`: see `withChildren`. */
export function resolveChildWorkflow(
  turn: Turn,
  { name, scriptPath }: { name: string; scriptPath: string },
  allowed: AllowedScripts,
  services: WorkflowServices,
): string {
  const saved = scriptPath ? undefined : findByName(savedWorkflowsOf(turn, services), name)
  const file = scriptPath ? findScriptInFolders(scriptPath, turn.roots) : saved?.file
  if (!file) {
    throw new ScriptFault(
      scriptPath ? `no script at ${scriptPath} in the open folders` : `there is no saved workflow "${name}"`,
    )
  }
  const script = readFileSync(file, 'utf8')
  const isUsersOwn = saved && saved.source !== 'project'
  // The comparison is by whole text, so a file edited since it was allowed no longer matches. A
  // saved workflow asked for by path leaves `saved` undefined, and so needs to be in the list like
  // any other file.
  if (allowed === 'any' || isUsersOwn || allowed.includes(script)) return script
  throw new ScriptFault(
    `the user has not allowed ${scriptPath || `"${name}"`} as it is now: their leave covers the scripts whose paths stand in it in quotes. Write the whole path there, and don't change the file while the workflow runs`,
  )
}

/** What a run may start by `workflow()`. */
export type AllowedScripts = readonly string[] | 'any'

/** Each sort of quotes by itself, or a line full of them would take minutes. */
const pathInQuotes = /"[^"\r\n]+\.m?js"|'[^'\r\n]+\.m?js'|`[^`\r\n]+\.m?js`/g

/** A script and all that it names for `workflow()`: who allows the one allows the others, as they are now. */
export function withChildren(turn: Turn, script: string, services: WorkflowServices): string[] {
  // A Set visits what is added during the loop, so children of children are found too, and a text
  // already there is not added twice. If A names B and B names A, the loop ends with both.
  const scripts = new Set([script])
  for (const text of scripts) {
    if (!/\bworkflow\b/.test(text)) continue
    const paths = new Set(Array.from(text.matchAll(pathInQuotes), ([quoted]) => quoted.slice(1, -1)))
    // Each saved workflow of the project goes in, named or not, because `resolveChildWorkflow`
    // lets only those from other sources pass without permission. Paths that lead to no script
    // drop out.
    const files = [
      ...savedWorkflowsOf(turn, services).flatMap(({ source, file }) => (source === 'project' ? file : [])),
      ...[...paths].flatMap(path => findScriptInFolders(path, turn.roots) ?? []),
    ]
    for (const file of files) scripts.add(textOfFile(file) ?? '')
  }
  return [...scripts]
}

function savedWorkflow(turn: Turn, name: string, services: WorkflowServices): SavedWorkflow {
  const all = savedWorkflowsOf(turn, services)
  const saved = findByName(all, name)
  if (!saved) {
    const others = all.length > 0 ? ` Saved: ${all.map(workflow => workflow.name).join(', ')}.` : ''
    throw new Refusal(translate('没有这个工作流：{0}', name), `Error: there is no saved workflow "${name}".${others}`)
  }
  // Only the bundled one is held back; a workflow of the same name from another source passes.
  if (saved.source === 'bundled' && saved.name === 'deep-research' && !turn.request.tools) {
    throw new Refusal(
      translate('要先打开联网'),
      'Error: deep-research needs web search — the user has it turned off (联网). Ask them to turn it on.',
    )
  }
  return saved
}

function scriptFile({ roots }: Turn, path: string): string {
  const file = findScriptInFolders(path, roots)
  if (file) return file
  throw new Refusal(
    translate('找不到这个脚本'),
    `Error: no script at "${path}" in the folders open in this conversation.`,
  )
}

/** Two agents must not do the same task side by side, so those of the earlier run are waited for. */
async function endedRun({ signal }: Turn, id: string, { runs, runsDir }: WorkflowServices): Promise<RunFolder> {
  // A run that `runs` doesn't know skips both checks and is looked for in its folder alone.
  const run = runs.get(id)
  if (run?.isLive) {
    throw new Refusal(
      translate('那次运行还没结束'),
      `Error: run ${id} is still going — stop it first (or wait for it).`,
    )
  }
  if (run && !(await run.settled(signal))) {
    throw new Refusal(
      translate('那次运行的智能体还没完全停下'),
      `Error: run ${id} was stopped, but some of its agents haven't exited yet — try the relaunch again in a moment.`,
    )
  }
  const folder = new RunFolder(runsDir, id)
  if (folder.exists) return folder
  throw new Refusal(
    translate('没有可以接着的运行'),
    `Error: nothing to resume — no run ${id} was kept. Start the workflow over as a new run (without resume).`,
  )
}
