/*
 * Carries out the shutdown exchange and the handing in of plans. A request marks the teammate's
 * run and sends it a text; the answer arrives in the teammate's own turn, clears the mark, and
 * either ends its round or tells the main assistant why it works on. An approved shutdown and a
 * plan both set `sub.end`, which ends the turn.
 */
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { failedCall } from '../../../shared/tools/tool-failure'
import { newTaskId } from '../../workspace'
import type { AgentRun } from '../registry/agent-run'
import { asData } from '../words/as-data'
import { type Args, answered, mistake, refused, textIn } from './call-parts'
import type { Caller } from './caller'
import { refusals } from './refusals'

/** The formal steps between a lead and its teammates: shutting down, and handing in a plan. */

export function askForShutdown(caller: Caller, run: AgentRun, request: Args): ToolResult {
  const { label, teammate } = run
  const name = (teammate && run.name) || label
  // `run` is set for every agent, teammates included, so only the main assistant gets past this.
  if (caller.run) {
    return refused(name, [
      'Error: only the team lead can ask a teammate to shut down.',
      translate('只有领队能让队友关闭'),
    ])
  }
  if (!teammate) {
    return refused(name, [
      `Error: "${label}" isn't a teammate. To end a sub-agent, use stop_task.`,
      translate('它不是队友'),
    ])
  }
  // Has to come before `reach`, which can wake an agent that has ended.
  if (run.status === 'stopped') return answered(name, `${name} has already left the team.`)
  const id = newTaskId('sd').slice(0, 9)
  const reason = textIn(request, 'reason', 'message')
  // answerShutdown turns down any answer while this isn't set, so it is set before the request
  // goes out.
  run.shutdownAsked = true
  const text = `[Shutdown request — request_id ${id}]${reason && ` ${reason}`}
Finish or save what you are doing, then answer with send_message to "lead": {"type": "shutdown_response", "request_id": "${id}", "approve": true} — or approve: false with a "reason" if stopping now would lose work that matters.`
  if (!caller.reach(run, text)) {
    return refused(name, [
      `${name} can't be reached (nothing of its work was kept); stop it with stop_task instead.`,
      translate('它没法接着做'),
    ])
  }
  return answered(
    name,
    `Shutdown request ${id} sent to ${name}. It answers when it has finished what it is doing; you'll hear when it has gone.`,
  )
}

/** The request's id is not compared: there is never more than one, and models miscopy ids. */
export function answerShutdown({ turn, services }: Caller, to: string, response: Args): ToolResult {
  const { sub } = turn
  if (!sub?.agent.teammate) return refused(to, mistake('Error: only a teammate answers a shutdown request.'))
  const { agent: run } = sub
  if (!run.shutdownAsked) {
    return refused(to, [
      "Error: there is no shutdown request to answer — the lead hasn't asked you to shut down.",
      translate('没有要回复的关闭请求'),
    ])
  }
  // Cleared for a yes and a no alike: one request takes one answer, and a second is refused until
  // the lead asks again.
  delete run.shutdownAsked
  // Takes both true and "true". Anything else, an absent value too, counts as a no and keeps the
  // teammate working.
  if (String(response.approve) === 'true') {
    run.round.end('shutdown')
    sub.end = true
    return answered(translate('领队'), 'Shutdown approved: your turn ends now and you leave the team.')
  }
  const reason = textIn(response, 'reason', 'message')
  const text = asData(`${run.name} won't shut down yet${reason ? `: ${reason}` : '.'}`)
  // Goes to the main assistant whatever `to` says; the address is used only in the refusals above.
  services.registry.tellOf(run, 'main', { kind: 'shutdown', text })
  return answered(translate('领队'), 'Sent: you keep working.')
}

export function handInPlan({ turn: { sub } }: Caller, args: Args): ToolResult {
  // Checked here because the tool table sets no condition for this tool.
  if (!sub?.planning) return refusals.exit_plan_mode()
  const plan = textIn(args, 'plan')
  if (!plan) {
    return failedCall('Error: give the plan in "plan".', translate('参数格式有误'))
  }
  // Cut before it is stored: of a plan with 45,000 characters, the last 5,000 are dropped.
  sub.agent.round.plan = asData(plan.slice(0, 40_000))
  // Nobody is asked for approval. The turn ends here, and the answer below is already the
  // go-ahead.
  sub.end = true
  const text = 'Your plan went to the lead and was approved. You now have all your tools: carry the plan out.'
  return { ok: true, text, meta: { kind: 'other' } }
}
