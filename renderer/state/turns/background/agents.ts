import { type AgentsState, isAtWork } from '../../../../shared/agents'
import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import { translate } from '../../../../shared/texts/translate'
import type { ApprovalDecision, ApprovalExtra } from '../../../../shared/tools/tool'
import type { WorkflowAction, WorkflowAsk, WorkflowRunView } from '../../../../shared/workflows'
import { showAnswer } from '../../conversations/answer-again'
import { openQuestions } from '../../conversations/message-parts'
import { openConversation } from '../../conversations/open-conversation'
import { cleanIpcError, ipcClient } from '../../ipc'
import type { RendererState } from '../../renderer-state'
import { getStoreState, setStoreState } from '../../renderer-store'
import { showToast } from '../../toasts'
import { notifyApproval } from '../events/notify-turn'

/** The questions of a workflow's agents come with its state, not as events of a turn. */
export function takeWorkflowState(run: WorkflowRunView): void {
  const known = getStoreState().workflows[run.id]?.asks ?? []
  setStoreState(({ workflows }) => ({ workflows: { ...workflows, [run.id]: run } }))
  const asked = run.asks.find(ask => !known.some(({ rid, callId }) => rid === ask.rid && callId === ask.callId))
  if (asked) notifyApproval(run, asked.approval)
}

export function workerWaits(worker: AgentsState['list'][number]): boolean {
  return !worker.task && worker.wait === true && isAtWork(worker)
}

/** Whether something in the chat stands still until the user has answered: its answer, or work in the background. */
export function chatWaits({ streaming, cache, agentsLive, workflows }: RendererState, convId: string): boolean {
  if (convId in streaming && openQuestions(cache[convId]).length > 0) return true
  if (agentsLive[convId]?.some(workerWaits)) return true
  return Object.values(workflows).some(run => run.convId === convId && run.asks.length > 0)
}

// These only ask; what became of it arrives as news about the agents.
const ignore = () => {}

export function stopAgent(convId: string, agentId: string): void {
  ipcClient.agentsStop(convId, agentId).catch(ignore)
}

export function stopAllAgents(convId: string): void {
  ipcClient.agentsStopAll(convId).catch(ignore)
}

/** Ends a teammate's round, not the teammate. */
export function interruptAgent(convId: string, agentId: string): void {
  ipcClient.agentsInterrupt(convId, agentId).catch(ignore)
}

/** Lets the answer go on without waiting for the agent, or for all of them. */
export async function backgroundAgents(convId: string, agentId?: string): Promise<void> {
  const moved = await ipcClient.agentsBackground(convId, agentId).catch(() => 0)
  if (moved > 1) showToast(translate('{0} 个子智能体放到了后台，做完了结果自动交回', moved))
}

export async function messageAgent(convId: string, agentId: string, text: string): Promise<boolean> {
  const taken = await ipcClient.agentsMessage(convId, agentId, text).catch(() => false)
  if (!taken) showToast(translate('没能发给它：它已经不在了，或者这类子智能体只回答一次'), 'error')
  return taken
}

/** Long enough to scroll there. */
const focusMs = 2000

/** Brings an agent's card into view. */
export async function focusAgent({ at, path }: { at?: ReplyTarget; path: string[] }): Promise<void> {
  if (at && at.convId !== getStoreState().currentId) await openConversation(at.convId)
  if (at) showAnswer(at.variantId)
  const focus = { path, msgId: at?.msgId }
  setStoreState(() => ({ focusAgent: focus }))
  // Left standing, it would pull the thread back each time the card is drawn anew.
  setTimeout(() => setStoreState(state => (state.focusAgent === focus ? { focusAgent: null } : {})), focusMs)
}

export function workflowAction(runId: string, action: WorkflowAction, agentId?: string): Promise<boolean> {
  return ipcClient.workflowDo(runId, action, agentId).catch(() => false)
}

export function answerWorkflowAsk(
  { rid, callId }: WorkflowAsk,
  decision: ApprovalDecision,
  extra?: ApprovalExtra,
): void {
  ipcClient.approveTool(rid, callId, decision, extra).catch(ignore)
}

/** Keeps a run's script, to be run by name. */
export async function saveWorkflow(runId: string, where: 'project' | 'personal', name: string): Promise<boolean> {
  const saved = await ipcClient
    .workflowSave(runId, where, name)
    .catch(error => ({ ok: false as const, error: cleanIpcError(error) }))
  if (saved.ok) showToast(translate('已保存为 /{0}，以后可以直接运行', saved.name), 'success')
  else showToast(translate('没能保存：{0}', saved.error), 'error')
  return saved.ok
}
