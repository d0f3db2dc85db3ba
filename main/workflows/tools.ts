import { translate } from '../../shared/texts/translate'
import type { ToolFamily, Turn } from '../chat'
import { savedWorkflowsOf, type WorkflowServices } from './services'
import { commandGuidance, workflowGuidance } from './words/guidance'
import { workflowToolDef } from './words/tool-def'

/** How the main assistant starts a workflow. */
export function workflowTool(services: WorkflowServices): ToolFamily {
  return {
    owns: name => name === 'workflow',
    refuse: () => ({
      ok: false,
      text: 'Error: workflows are not available here.',
      meta: { kind: 'workflow', name: '', error: translate('现在用不了工作流') },
    }),
    offer(turn) {
      if (!mayStartWorkflows(turn)) return null
      const { request, settings, words } = turn
      const saved = savedWorkflowsOf(turn, services)
      const ultracode = request.ultracode === true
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

/** How an agent of a workflow hands back a result of a given form. */
export const structuredOutputTool: ToolFamily = {
  owns: name => name === 'structured_output',
  async offer({ sub }) {
    const answer = sub?.workflow
    if (!answer?.schema || !sub) return null
    return (await import('./results/structured-output')).offerStructuredOutput(sub, answer, answer.schema)
  },
}

function mayStartWorkflows({ sub, isLocal, isOllama, request, settings }: Turn): boolean {
  return !sub && !isLocal && !isOllama && (request.power?.agents ?? 0) > 0 && settings.agents?.workflows !== false
}
