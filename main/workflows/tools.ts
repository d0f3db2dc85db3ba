/*
 * Decides for each turn which workflow tools a model gets. A main turn that may direct agents is
 * offered `workflow`, with guidance that depends on the ultracode flags and on a slash command in
 * the message; an agent of a workflow that owes a result of a given form is offered
 * `structured_output`. Where workflows can't run, a slash command that names a saved one still
 * leads to a note with the reason. The code that carries out the calls is imported only when it is
 * needed.
 */
import { oneLine } from '../../shared/basics/values'
import { translate } from '../../shared/texts/translate'
import type { ToolResult } from '../../shared/tools/tool'
import type { SavedWorkflow } from '../../shared/workflows'
import type { ToolFamily, ToolOffer, Turn } from '../chat'
import { findByName } from './saved/saved-workflows'
import { savedWorkflowsOf, type WorkflowServices } from './services'
import { workflowToolDef } from './tool-def'

/** The area's rows of the tool table. */
export const workflowTools = (services: WorkflowServices): ToolFamily[] => [
  workflowTool(services),
  structuredOutputTool,
]

/** How the main assistant starts a workflow. */
function workflowTool(services: WorkflowServices): ToolFamily {
  // `owns` goes by the name alone, whatever the turn allows; whether the tool is there for a turn
  // is settled in `offer`.
  return {
    owns: name => name === 'workflow',
    refuse: unavailable,
    offer(turn) {
      // Everything below may rely on this: a main turn, a model that isn't local, and at least one
      // agent allowed.
      if (!mayStartWorkflows(turn)) return offerWithout(turn, services)
      const { request, settings, words } = turn
      const saved = savedWorkflowsOf(turn, services)
      const ultracode = request.ultracode === true
      // Only an explicit `false` switches the keyword off; a missing setting leaves it on. The
      // setting has no effect on `ultracode`, which belongs to the conversation.
      const asked = request.ultracodeAsked === true && settings.agents?.ultracodeKeyword !== false
      return {
        tools: [workflowToolDef(settings.agents, saved)],
        guidance: {
          workflows: ultracode || asked ? workflowGuidance({ ultracode, asked }) : undefined,
          savedWorkflow: commandGuidance(words, saved),
        },
        run: async call => (await import('./calls/workflow-call')).runWorkflowTool(turn, call, services),
      }
    },
  }
}

/**
 * `text` is in English, while the error in `meta` is translated.
 */
function unavailable(): ToolResult {
  return {
    ok: false,
    text: 'Error: workflows are not available here.',
    meta: { kind: 'workflow', name: '', error: translate('现在用不了工作流') },
  }
}

/**
 * Where no workflow can run, the command of one is still no question to be answered as if it had. Under the message box
 * it says so; a scheduled task has nobody who would read that.
 */
function offerWithout(turn: Turn, services: WorkflowServices): ToolOffer | null {
  // The slash is tested before the saved workflows are looked up, so an ordinary message costs
  // nothing here. Sub-agents get no note.
  if (turn.sub || !turn.words.trimStart().startsWith('/')) return null
  const command = commandIn(turn.words, savedWorkflowsOf(turn, services))
  if (!command) return null
  const { name, description } = command.workflow
  const note = `The user's message is the command of the workflow /${name} (${oneLine(description)}), but no workflow can run here: ${whyNone(turn)}. Tell the user so, then do what you can of the task yourself.`
  // No tool is offered, only the note. A call that arrives all the same gets the refusal.
  return { tools: [], background: () => note, run: async () => unavailable() }
}

/**
 * Goes through the conditions of `mayStartWorkflows`, except `sub`, which `offerWithout` has
 * already ruled out. The last reason is what remains when no other fits, so a new condition there
 * needs its own branch here, or the user is told the wrong cause.
 */
function whyNone({ isLocal, isOllama, settings, request }: Turn): string {
  if (isLocal || isOllama) return "models on the user's computer can't direct agents"
  if (settings.agents?.workflows === false) return 'the user has switched them off in the settings'
  const none = 'they consist of sub-agents, and the power mode of this chat is set to have none'
  // The hint to change the mode is dropped when the chat is in 'full' already, where it would lead
  // nowhere.
  return request.power?.mode === 'full' ? none : `${none}; "${translate('全力')}" has some`
}

/** How an agent of a workflow hands back a result of a given form. */
const structuredOutputTool: ToolFamily = {
  owns: name => name === 'structured_output',
  async offer({ sub }) {
    const answer = sub?.workflow
    // An agent without a schema answers with its final text and needs no tool. The test of `sub`
    // tells the compiler what the first test already implies.
    if (!answer?.schema || !sub) return null
    return (await import('./results/structured-output')).offerStructuredOutput(sub, answer, answer.schema)
  },
}

function mayStartWorkflows({ sub, isLocal, isOllama, request, settings }: Turn): boolean {
  // A request without power settings counts as 0 agents, so it can't start workflows. A missing
  // `workflows` setting counts as on.
  return !sub && !isLocal && !isOllama && (request.power?.agents ?? 0) > 0 && settings.agents?.workflows !== false
}

/** `ultracode`: it is on in the conversation. `asked`: the user's message holds the word. */
function workflowGuidance({ ultracode, asked }: { ultracode: boolean; asked: boolean }): string {
  // The two flags are independent: `ultracode` picks the rule, and `asked` adds a sentence to
  // whichever was picked. The caller leaves the guidance out when both are false.
  const rule = ultracode
    ? 'Ultracode is on in this conversation: for each substantive task, plan a workflow (the workflow tool) rather than working turn by turn — one request can become several workflows in a row (one to understand, one to change, one to verify). Answer simple questions and small requests directly.'
    : 'Dynamic workflows (the workflow tool): for work that needs more agents than one conversation can coordinate, or a step repeated over many items, write a workflow script and run it — a direct request for a workflow is reason enough.'
  return asked
    ? `${rule} The user asked for a workflow for this task ("ultracode"): write a workflow script for it and run it with the workflow tool, instead of working through it turn by turn.`
    : rule
}

/** For a message that is the command of a saved workflow, such as "/deep-research Why is the sky blue?". */
function commandGuidance(message: string, workflows: readonly SavedWorkflow[]): string | undefined {
  const command = commandIn(message, workflows)
  if (!command) return undefined
  const { rest, workflow } = command
  const { name, description, whenToUse } = workflow
  // Joined without a separator, so each part carries its own leading comma, space or full stop,
  // and an empty part leaves no trace.
  return [
    `The user ran the workflow /${name} (${oneLine(description)}): call the workflow tool with name "${name}"`,
    rest ? ', and args made from what they wrote after it — an object (for example { question: "…" })' : '',
    whenToUse ? ` (${whenToUse})` : '',
    ". Don't do the task yourself; when its result comes, answer from it.",
  ].join('')
}

/**
 * "/deep-research Why is the sky blue?" gives the command "deep-research" and the rest "Why is the
 * sky blue?". The `s` flag lets the rest run over several lines. When nothing matches, the
 * defaults leave an empty command, which skips the lookup; a slash word that names no saved
 * workflow gives undefined too.
 */
function commandIn(message: string, workflows: readonly SavedWorkflow[]) {
  const [, command = '', rest = ''] = /^\/(\S+)\s*(.*)$/s.exec(message.trim()) ?? []
  const workflow = command && findByName(workflows, command)
  return workflow ? { workflow, rest } : undefined
}
