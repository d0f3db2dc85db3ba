/*
 * Brings a freshly loaded conversation in line with what is still at work. It fetches agents,
 * workflow runs and team tasks, merges them into the store, then walks the tool cards and marks as
 * stopped those whose work is not found. The merge has to come before the walk, because
 * settledParts looks workflow runs up in the store.
 */
import { type AgentsState, isAtWork } from '../../../../shared/agents'
import { type MessagePart, toolMeta } from '../../../../shared/chat/conversation'
import type { WorkflowToolMeta } from '../../../../shared/workflows'
import type { CommandMeta } from '../../../../shared/workspace'
import { updateConversation } from '../../conversations/conversation-cache'
import { withParts } from '../../conversations/message-parts'
import { ipcClient } from '../../ipc'
import { mapChanged } from '../../records'
import { getStoreState, setStoreState } from '../../renderer-store'
import { stopStreamingVariant } from '../events/settle-parts'

/** Asks what works for a conversation that was just loaded, and ends the cards of all that no longer does. */
export async function syncAgentsState(convId: string): Promise<void> {
  // A failed agent list becomes null, not an empty list: empty would mean that nothing works any
  // more and would end the cards, while null skips that step.
  const [list, runs, tasks] = await Promise.all([
    ipcClient.agentsList(convId).catch(() => null),
    ipcClient.workflowList(convId).catch(() => []),
    ipcClient.teamTasks(convId).catch(() => []),
  ])
  setStoreState(({ agentsLive, workflows, teamTasks }) => ({
    // News that came in meanwhile is newer than these answers.
    ...(list?.length && { agentsLive: { [convId]: list, ...agentsLive } }),
    ...(tasks.length && { teamTasks: { [convId]: tasks, ...teamTasks } }),
    ...(runs.length && { workflows: { ...workflows, ...Object.fromEntries(runs.map(run => [run.id, run])) } }),
  }))
  if (list) settleLostWork(convId, list)
}

function settleLostWork(convId: string, list: AgentsState['list']): void {
  const { cache, streaming } = getStoreState()
  const conversation = cache[convId]
  if (!conversation || streaming[convId]) return
  const atWork = list.filter(isAtWork)
  // Entries with a task are matched by id against a card's background command. Agents are matched
  // by path: one at ['a', 'b'] keeps both call a and call b open.
  const commands = new Set(atWork.filter(({ task }) => task).map(({ id }) => id))
  const calls = new Set(atWork.flatMap(({ path }) => path))
  const messages = withParts(conversation.messages, (parts, { status }) =>
    status === 'streaming' ? parts : settledParts(parts, commands, calls),
  )
  // An unchanged array means that no card was settled, so nothing is updated or saved.
  if (messages !== conversation.messages)
    updateConversation(convId, current => ({ ...current, messages }), { save: 'later' })
}

function settledParts(parts: MessagePart[], commands: Set<string>, calls: Set<string>): MessagePart[] {
  return mapChanged(parts, part => {
    if (part.type !== 'tool') return part
    const command = toolMeta<CommandMeta>(part, 'cmd')
    if (command?.bg?.running && !commands.has(command.bg.id)) {
      return { ...part, meta: { ...command, bg: { ...command.bg, running: false, stopped: true } } }
    }
    const run = toolMeta<WorkflowToolMeta>(part, 'workflow')
    if (run?.runId && run.status === 'running' && !getStoreState().workflows[run.runId]) {
      return { ...part, meta: { ...run, status: 'stopped' } } // it ended with the program
    }
    // A call on the path of a working agent is left as it is, with everything inside it. Other
    // sub-agents are settled from the inside out.
    if (!part.sub || calls.has(part.id)) return part
    const inside = settledParts(part.sub.parts, commands, calls)
    const sub = inside === part.sub.parts ? part.sub : { ...part.sub, parts: inside }
    const settled = stopStreamingVariant(sub, Date.now())
    // Handing back the same part lets the comparisons further up see that nothing changed.
    return settled === part.sub ? part : { ...part, sub: settled }
  })
}
