/*
 * Words the guidance about workflows that goes to the model: a general rule for when to use them,
 * and an instruction for a message that is itself a workflow's command. Both functions only build
 * text; starting the workflow is left to the model's tool call.
 */
import type { SavedWorkflow } from '../../../shared/agents'
import { findByName } from '../saved/saved-workflows'

/** `ultracode`: it is on in the conversation. `asked`: the user's message holds the word. */
export function workflowGuidance({ ultracode, asked }: { ultracode: boolean; asked: boolean }): string {
  // `ultracode` chooses between the standing order and the milder rule; `asked` then adds its
  // sentence to either.
  const rule = ultracode
    ? 'Ultracode is on in this conversation: for each substantive task, plan a workflow (the workflow tool) rather than working turn by turn — one request can become several workflows in a row (one to understand, one to change, one to verify). Answer simple questions and small requests directly.'
    : 'Dynamic workflows (the workflow tool): for work that needs more agents than one conversation can coordinate, or a step repeated over many items, write a workflow script and run it — a direct request for a workflow is reason enough.'
  return asked
    ? `${rule} The user asked for a workflow for this task ("ultracode"): write a workflow script for it and run it with the workflow tool, instead of working through it turn by turn.`
    : rule
}

/** For a message that is the command of a saved workflow, such as "/deep-research Why is the sky blue?". */
export function commandGuidance(message: string, workflows: readonly SavedWorkflow[]): string | undefined {
  // A message that isn't a command falls back to an empty array, so `command` is undefined and the
  // lookup is skipped.
  const [, command, rest] = /^\/(\S+)\s*(.*)$/s.exec(message.trim()) ?? []
  const workflow = command && findByName(workflows, command)
  if (!workflow) return undefined
  const { name, description, whenToUse } = workflow
  // The user's words are not copied in: `rest` only decides whether the model is told to make args
  // from them. The parts bring their own punctuation because they are joined with nothing between.
  return [
    `The user ran the workflow /${name} (${description}): call the workflow tool with name "${name}"`,
    rest ? ', and args made from what they wrote after it — an object (for example { question: "…" })' : '',
    whenToUse ? ` (${whenToUse})` : '',
    ". Don't do the task yourself; when its result comes, answer from it.",
  ].join('')
}
