/*
 * Builds the declaration of the `workflow` tool that a model reads: one long description and its
 * parameters. The constants hold what is the same for everyone, while `limitsLine` and `savedLine`
 * add what depends on the settings and on the saved workflows. The result follows from the two
 * arguments and nothing is kept between calls, so a changed setting or list shows only in a newly
 * built declaration. The constants stand below the function that uses them, so it must not be
 * called while this module is still loading.
 */
import { ellipsize, oneLine } from '../../shared/basics/values'
import type { AgentSettings } from '../../shared/settings/settings'
import type { FunctionTool } from '../../shared/tools/tool'
import { functionTool, toolArgument } from '../../shared/tools/tool-declaration'
import type { SavedWorkflow } from '../../shared/workflows'
import { workflowConcurrency, workflowSizeAgents } from './limits'

const { text, integer } = toolArgument

export function workflowToolDef(settings: AgentSettings | undefined, saved: readonly SavedWorkflow[]): FunctionTool {
  // Each entry becomes a paragraph, set apart by a blank line. The script entry is a list within
  // that: "In the script:" is its heading, and the separator puts a dash before each item that
  // follows. Only the first 30 saved workflows are named, so the order of `saved` decides which
  // ones the model hears of. With none saved, the " Saved:" heading is left out as well.
  const description = [
    "Run a workflow: a JavaScript script that you write to orchestrate many sub-agents. It runs in the background while you carry on, and its final result comes back in one piece as a notification; the agents' intermediate results stay in the script's variables, out of your context. Use it for work bigger than one conversation holds well, or a step repeated over many items: a codebase-wide audit, a migration of many files, research cross-checked across many sources, several independent drafts of a hard plan weighed against each other. Not for a quick task.",
    format,
    ['In the script:', ...globals, limitsLine(settings), advice].join('\n- '),
    "Patterns: fan out, reduce, synthesise. Adversarial verification: independent agents each try to refute a finding before it is reported; keep what survives, and mark what couldn't be checked as unverified. Several lenses on one review. Generate several, then judge and pick. Loop until a check passes or two rounds in a row find nothing new — always bound the rounds.",
    `name (instead of script) runs a saved workflow, with args.${saved.length > 0 ? [' Saved:', ...saved.slice(0, 30).map(savedLine)].join('\n') : ''}`,
    'resume takes the id of an earlier run, stopped or failed, and relaunches it with its kept script, args and budget, or with new ones. Agents whose prompts are unchanged give back what they returned last time without running again; the first that differs (or failed) runs again, and so does every agent after it.',
    "The user approves the run before it starts (they see its name, description and phases) and can watch, pause and stop it. It runs in the background: don't wait for it or check on it — end your turn, and answer from the result when it comes as a notification.",
  ]
  // `args` is written by hand with a description and no type, because a script may take any JSON
  // value, not just a text or a number. `script`, `name` and `script_path` are alternatives, which
  // only their descriptions say.
  return functionTool('workflow', description.join('\n\n'), {
    script: text('The workflow script (export const meta first, then the body).'),
    name: text('Run a saved workflow by name instead of a script.'),
    args: { description: 'Input for the script, as JSON (the global args).' },
    budget: integer('Optional: a token target for the run (the global budget.total).'),
    resume: text("Optional: an earlier run's id, to relaunch it."),
    script_path: text('Optional: a script file in an open folder, instead of script.'),
  })
}

/**
 * The lines start at the left margin because indentation inside a template literal would become
 * part of the text. The example shows both forms of a phase: an object with title and detail, and
 * a bare title.
 */
const format = `The script is plain JavaScript (no imports, no require) with top-level await. It starts with its meta, a plain object literal:
export const meta = { name: "audit-routes", description: "Check every route handler for missing auth", phases: [{ title: "Find", detail: "list the handlers" }, "Audit", "Verify"] }
The rest is its body; what the body returns is the run's result, and ends the run: await all that it starts.`

/**
 * Each entry turns into one item of the list, so it has to stay on a single line. The model writes
 * its scripts from these words alone: a global that changes its arguments or its result needs the
 * same change here, or new scripts will call it the old way.
 */
const globals = [
  'agent(prompt, opts) starts one sub-agent on a complete, self-contained task (it sees nothing else) and resolves to its final text — with opts.schema (a JSON Schema), to a value that matches it — or to null when it is stopped or fails. opts: label (its name in the progress view), phase, schema, model ("sonnet", "haiku", "opus" or a model id; default: the conversation\'s), agentType (general-purpose, Explore, Plan or one of the user\'s kinds), isolation: "worktree" (a git worktree of its own, without uncommitted changes, for agents that change files side by side).',
  'parallel([() => agent(…), …]) runs the thunks at once and waits for all (a barrier); one that throws gives null.',
  'pipeline(items, stage1, stage2, …) sends each item through the stages on its own, with no barrier; a stage gets (previous result, item, index), and null stops that item. Prefer it, unless a stage needs all the previous results at once (deduplicating, ranking, an early exit).',
  "phase(title) groups the agents that follow in the progress view; use the titles of the meta's phases.",
  "log(text) narrates: the latest line shows on the run's card and in the task panel while it runs, and all lines above the phases in the progress view. Log what the user would want to follow, each finding or step, in the user's language.",
  'workflow(name or { scriptPath }, args) runs a saved workflow inside this one, one level deep. Write the path as one string: the user allows what stands there.',
  'args is what you passed in args. budget is { total, spent, remaining } in tokens when you passed a budget, else null: guard loops with it.',
  'Date.now(), Math.random() and new Date() throw, because a relaunched run must make the same agent() calls: pass a timestamp in args, and vary prompts by index. The script itself has no files, shell, network or Intl (toLocaleString() knows no languages); the agents do the work.',
]

const advice =
  "Filter out nulls before you use results. Ask each agent for exactly what you need back (or give it a schema), and return what the user needs rather than the agents' raw output."

/**
 * The concurrency is worked out from the settings, but 4096 and 1000 are plain text here and do
 * not follow a change made elsewhere.
 */
function limitsLine(settings: AgentSettings | undefined): string {
  // Missing settings and a missing size both count as 'medium'.
  const aim = workflowSizeAgents[settings?.workflowSize ?? 'medium']
  // A size without a number, or with 0, gives no guideline at all. The sentence brings its own
  // leading space because it is appended straight after "per run.".
  const guideline = aim
    ? ` The user's size guideline: aim for fewer than ${aim} agents in a run, unless the task plainly needs more.`
    : ''
  return `Limits: ${workflowConcurrency(settings)} agents at once (more wait their turn), 4096 items per parallel() or pipeline() call, 1000 agents per run.${guideline}`
}

/**
 * A workflow "audit" with the description "Check routes" and the hint "before a release" gives "-
 * audit: Check routes (before a release)". Without a hint the brackets go too.
 */
function savedLine({ name, description, whenToUse }: SavedWorkflow): string {
  // Flattened first and cut second, so the length counts for the text as it is shown, and a line
  // break in a description can't split the list item.
  const line = (text: string, length: number) => ellipsize(oneLine(text), length)
  return `- ${name}: ${line(description, 200)}${whenToUse ? ` (${line(whenToUse, 160)})` : ''}`
}
