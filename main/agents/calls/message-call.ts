/*
 * Takes one message from the calling turn to its receiver and turns the outcome into a tool
 * result. The text is read as plain words or as a JSON protocol message; answers to shutdown and
 * plan requests are settled before the address is looked up. After that the parent names, the live
 * registry and the saved runs are tried in this order. Plain words reach a live agent through the
 * caller, while a saved one is started again with its history.
 */
import { isAtWork } from '../../../shared/agents'
import { fieldsOf, jsonIn } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { ToolCard } from '../../chat'
import type { SavedAgentRun } from '../../shell'
import { type AgentRun, isThrough } from '../registry/agent-run'
import { asData } from '../words/as-data'
import { startAgent } from './agent-call'
import { revivalOrder } from './agent-order'
import { type Args, answered, mistake, type Refusal, refused, textIn } from './call-parts'
import type { Caller } from './caller'
import { answerShutdown, askForShutdown } from './team-protocol'

/** Plain words, or a message of the team's protocol. */
type Message = string | (Args & { type: string })

/**
 * Compared with the lower-cased address, so entries must be in lower case. They are tested before
 * the registry: a name listed here means the parent even if an agent has the same one.
 */
const parentNames = ['main', 'lead', 'team-lead', 'parent', '主智能体', '主助手', '领队']

export function sendMessage(caller: Caller, card: ToolCard, args: Args): ToolResult | Promise<ToolResult> {
  const { turn, services } = caller
  const to = textIn(args, 'to', 'recipient')
  // textIn turns an object argument into JSON, so a protocol message may come as an object or as a
  // string. An empty text stays empty and is refused below.
  const message = readMessage(textIn(args, 'message', 'text'))
  if (!to || !message) {
    return refused(to, mistake('Error: give "to" (a sub-agent\'s or teammate\'s id or name) and "message".'))
  }
  // Settled before `to` is looked up: the answer goes to the lead, whatever address the teammate
  // gave.
  if (typeof message !== 'string' && message.type === 'shutdown_response') return answerShutdown(caller, to, message)
  if (typeof message !== 'string' && message.type === 'plan_approval_response') {
    return refused(to, [
      'Plans are approved as soon as a teammate hands one in — nothing to answer. To change its course, send it a plain message.',
      translate('计划已经自动批准'),
    ])
  }
  if (parentNames.includes(to.toLowerCase())) return toParent(caller, to, message)
  const run = services.registry.find(turn.convId, to)
  if (run) return toAgent(caller, run, message)
  const saved = services.savedRuns.find(turn.convId, to)
  // The call that started an agent also names it, but only among the saved ones.
  const known = saved && services.registry.find(turn.convId, saved.id)
  // A live run wins over its saved copy. Without this second lookup, a call's id would start the
  // agent again from its history while the registry still has it.
  if (known) return toAgent(caller, known, message)
  return saved ? toSaved(caller, card, saved, message) : refused(to, nobody(caller, to))
}

function readMessage(text: string): Message {
  // Only an object with a string `type` counts as protocol: {"type": "shutdown_request"} does,
  // while {"a": 1} goes out as the words it was written in.
  const value = text.startsWith('{') ? fieldsOf(jsonIn(text)) : {} // words may begin with a brace too
  return typeof value.type === 'string' ? { ...value, type: value.type } : text
}

function toParent({ run, services }: Caller, to: string, message: Message): ToolResult {
  if (!run) {
    return refused(
      to,
      mistake('Error: you are the main assistant. Write to a sub-agent or teammate by its id or name.'),
    )
  }
  if (typeof message !== 'string') return refused(to, notSendable(message.type))
  // Only "parent" means the agent that started this one. With parent a1, "parent" reaches a1, but
  // "lead" or "main" reaches the main assistant; without a parent, all of them do.
  const receiver = (to.toLowerCase() === 'parent' && run.parent) || 'main'
  services.registry.tellOf(run, receiver, { kind: 'message', text: asData(message) })
  return answered(run.teammate ? translate('领队') : translate('主智能体'), 'Sent.')
}

function toAgent(caller: Caller, run: AgentRun, message: Message): ToolResult {
  const { id, label, teammate } = run
  const name = (teammate && run.name) || label
  if (run === caller.run) return refused(name, mistake("Error: that's you."))
  if (typeof message !== 'string') {
    return message.type === 'shutdown_request'
      ? askForShutdown(caller, run, message)
      : refused(name, notSendable(message.type))
  }
  // An agent at work takes a message whatever its kind. Only one that has ended can be refused,
  // for the user's stop or because its kind answers once.
  const refusal = isAtWork(run) ? null : refuseEnded(run, run.round.reason === 'user')
  if (refusal) return refused(name, refusal)
  const reached = caller.reach(run, message)
  if (!reached) return refused(name, nothingKept(run))
  if (reached === 'read') return answered(name, `Delivered to "${name}" (${id}): it reads it before its next step.`)
  // The promise of a last message is made only to the main assistant; another agent that wakes a
  // teammate isn't told to expect one.
  const then = caller.run ? '' : '; you get its last message when it goes idle again'
  return answered(
    name,
    teammate
      ? `${name} woke up and goes on with your message${then} — don't wait for it.`
      : `"${label}" (${id}) goes on from where it stopped, in the background, with your message. Its reply will come to you as a notification — don't wait for it.`,
  )
}

/** To an agent from before the program was started again. */
function toSaved(
  caller: Caller,
  card: ToolCard,
  saved: SavedAgentRun,
  message: Message,
): ToolResult | Promise<ToolResult> {
  const { label, history } = saved
  if (typeof message !== 'string') {
    const advice =
      message.type === 'shutdown_request'
        ? 'It is not on the team any more: nothing to shut down.'
        : 'Write it a plain message to have it go on.'
    return refused(label, [`"${label}" isn't running since Tavrin restarted. ${advice}`, translate('它已经不在运行了')])
  }
  // The refusals for an ended agent come first, so a run stopped by the user is reported as such
  // even when it has no history. An empty or absent history leaves nothing to go on from.
  const refusal =
    refuseEnded(saved, saved.stoppedByUser === true) ??
    (Array.isArray(history) && history.length > 0 ? null : nothingKept(saved))
  return refusal ? refused(label, refusal) : startAgent(caller, card, revivalOrder(saved, message))
}

/**
 * Null means it may go on. The user's stop is tested first and holds for every kind, also for
 * those that could otherwise be woken.
 */
function refuseEnded(run: AgentRun | SavedAgentRun, stoppedByUser: boolean): Refusal | null {
  const { label, type } = run
  if (stoppedByUser) {
    return [
      `"${label}" was stopped by the user: it doesn't go on. Start a new ${sortOf(run)} if this still needs doing.`,
      translate('你停掉了它'),
    ]
  }
  if (!isThrough(run)) return null
  return [
    `"${label}" is an ${type} sub-agent: those answer once. Start a new one with what you need.`,
    translate('这类子智能体只回答一次'),
  ]
}

function nothingKept(run: AgentRun | SavedAgentRun): Refusal {
  return [
    `"${run.label}" can't go on (nothing of its work was kept). Start a new ${sortOf(run)}.`,
    translate('它没法接着做'),
  ]
}

function sortOf({ teammate }: Pick<AgentRun, 'teammate'>): string {
  return teammate ? 'teammate' : 'sub-agent'
}

function nobody({ services, turn }: Caller, to: string): Refusal {
  // Entries with a `task` aren't agents and are listed without name or teammate mark. A teammate's
  // line reads: a1 (scout) "Tests" — teammate, idle.
  const lines = services.registry.list(turn.convId).map(entry => {
    const { name, teammate } = entry.task ? { name: '', teammate: false } : entry
    return `${entry.id}${name ? ` (${name})` : ''} "${entry.label}" — ${teammate ? 'teammate, ' : ''}${entry.status}`
  })
  const others = lines.length > 0 ? [' Here:', ...lines].join('\n') : ''
  return [
    `Error: there is no sub-agent or teammate "${to}" in this conversation.${others}`,
    translate('没有这个子智能体'),
  ]
}

function notSendable(type: string): Refusal {
  return mistake(`Error: "${type}" isn't a message you can send. Write plain text.`)
}
