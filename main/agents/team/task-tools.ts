/*
 * Carries out the team's task tools: each takes the caller and the model's arguments, works on the
 * conversation's list through the team task store, and turns the outcome into a tool result. Reads
 * use the store's list directly, while changes go through its create and change, which also save
 * the list and announce it. A caller without a run is the lead; with one it is a teammate. Broken
 * rules come back as refusals that the model can read, and other errors are thrown on.
 */
import { isAtWork, type TeamTask, type TeamTaskMeta } from '../../../shared/agents'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { TurnAgent } from '../../chat'
import { type Args, mistake, type Refusal, textIn } from '../calls/call-parts'
import type { Caller } from '../calls/caller'
import { asData } from '../words/as-data'
import { paragraphs } from '../words/round-end'
import { BrokenRule, isSameName, numbered, type TaskList, taskId, teamLeadName } from './task-list'

/** The tools with which a team keeps its list. Nothing waits between a check and its change: no task is claimed twice. */

export function createTask({ services, turn, run }: Caller, args: Args): ToolResult {
  const [subject, description] = [textIn(args, 'subject', 'title'), textIn(args, 'description', 'details')]
  if (!subject || !description) return refused('create', mistake('Error: give the task a subject and a description.'))
  try {
    // The texts may have come in as title and details, but the list reads only subject and
    // description, so they are put back under those names.
    const fields = { ...args, subject, description }
    // Ties the task to the answer that planned it, so that the store can forget both together.
    // Without an id here the task has no such tie and stays.
    const { variantId } = run?.at ?? turn.request.target ?? {}
    const task = services.teamTasks.create(turn.convId, fields, nameOf(run), variantId)
    return answered('create', `Task #${task.id} created: ${task.subject}`, factsOf(task))
  } catch (error) {
    const rule = ruleIn(error)
    // The first text is for the model, the second goes into the result's meta. Of the two rules
    // that creating can break, only the failed write has "saved" in its message; the other is the
    // limit on tasks.
    return refused('create', [
      `Error: ${rule}`,
      rule.includes('saved') ? translate('磁盘满了') : translate('任务太多了'),
    ])
  }
}

export function getTask({ services, turn }: Caller, args: Args): ToolResult {
  const list = services.teamTasks.of(turn.convId)
  const id = taskId(textIn(args, 'taskId', 'id'))
  const task = list.get(id)
  if (task) return answered('get', describeTeamTask(list, task), factsOf(task))
  return refused('get', [`Error: there is no task #${id}.`, translate('没有这个任务')], { id })
}

export function listTasks({ services, turn, run }: Caller): ToolResult {
  const list = services.teamTasks.of(turn.convId)
  const { tasks, free } = list
  // For the lead both sides are undefined, which is how "(you)" gets behind its name.
  const you = (member: TurnAgent | undefined) => (member === run ? ' (you)' : '')
  const members = services.registry.teammates(turn.convId).map(member => {
    const status = isAtWork(member) ? (member.planning ? 'planning' : 'working') : member.status
    return `${member.name}${you(member)} — ${status}`
  })
  const team = `The team: ${[teamLeadName + you(undefined), ...members].join('; ')}.`
  if (tasks.length === 0) return answered('list', paragraphs(team, 'No tasks yet.'))
  const completed = tasks.filter(task => task.status === 'completed').length
  const lines = [`Tasks (${completed} of ${tasks.length} completed):`, ...tasks.map(task => teamTaskLine(list, task))]
  const offer =
    free.length > 0 ? `Free to take now: ${numbered(free.map(({ id }) => id))}.` : 'No task is free to take right now.'
  return answered('list', paragraphs(team, lines.join('\n'), offer))
}

export function updateTask(caller: Caller, args: Args): ToolResult {
  const { services, turn, run } = caller
  const id = taskId(textIn(args, 'taskId', 'id'))
  if (!id) return refused('update', mistake("Error: give the task's id in taskId."))
  // This is the same object that the change below works on, so the lines built afterwards already
  // show the new state.
  const list = services.teamTasks.of(turn.convId)
  const teammates = services.registry.teammates(turn.convId)
  const who = { name: nameOf(run), lead: !run, members: teammates.map(nameOf) }
  try {
    const { task, assigned, freed } = services.teamTasks.change(turn.convId, tasks => tasks.update(id, args, who))
    if (!task) return answered('update', `Task #${id} removed.`, { id, status: 'deleted' })
    // Nobody is found when the task went to the lead, stayed with its owner or was taken by the
    // caller itself, and then no message is sent.
    const owner = teammates.find(({ name }) => isSameName(name, assigned))
    // Comes after the change, so the list already names the teammate as owner when the message
    // reaches it.
    if (owner) caller.reach(owner, assignment(task))
    const news = [
      `Updated ${teamTaskLine(list, task)}.`,
      freed.length > 0 && `Now free to take: ${freed.map(titleOf).join('; ')}.`,
      run && task.status === 'completed' && nextFor(list),
    ]
    return answered('update', news.filter(Boolean).join(' '), factsOf(task))
  } catch (error) {
    const rule = ruleIn(error)
    // A broken rule leaves the list as it was, so these facts show the task's present state. It is
    // undefined when the id itself was wrong.
    const task = list.get(id)
    return refused('update', [`Error: ${rule}`, rule.slice(0, 120)], task ? factsOf(task) : { id })
  }
}

function assignment({ id, subject, description }: TeamTask): string {
  return `[Task #${id} was assigned to you by the lead: ${subject}]\n${description}\n\nStart it (task_update status in_progress) and work on it.`
}

/**
 * Tasks stand in order of creation, so the first free one is the oldest.
 */
function nextFor({ free: [next] }: TaskList): string {
  return next ? `Next free task: ${titleOf(next)} — claim it if it fits you.` : 'No task is free right now.'
}

function teamTaskLine(list: TaskList, task: TeamTask): string {
  const open = list.openBlockers(task.blockedBy)
  const owner = task.owner ? ` (owner: ${task.owner})` : ''
  return `#${task.id} [${statusOf(task)}] ${task.subject}${owner}${open.length > 0 ? ` — waits for ${numbered(open)}` : ''}`
}

function describeTeamTask(list: TaskList, task: TeamTask): string {
  const { id, subject, owner, activeForm, blockedBy, blocks, metadata, description } = task
  const open = list.openBlockers(blockedBy)
  // Finished tasks stay in blockedBy, so they are marked here: with 1 completed and 2 pending the
  // line reads "#1 (done), #2".
  const awaited = blockedBy.map(other => (open.includes(other) ? other : `${other} (done)`))
  const lines = [
    `Task #${id}: ${subject}`,
    `Status: ${statusOf(task)} · ${owner ? `owner: ${owner}` : 'no owner yet'}`,
    activeForm && `While in progress: ${activeForm}`,
    awaited.length > 0 && `Waits for: ${numbered(awaited)}`,
    blocks.length > 0 && `Waited for by: ${numbered(blocks)}`,
    metadata && `Metadata: ${JSON.stringify(metadata).slice(0, 2000)}`,
  ]
  return paragraphs(lines.filter(Boolean).join('\n'), description)
}

const titleOf = ({ id, subject }: TeamTask) => `#${id} ${subject}`
/**
 * Replaces one underscore only, which is enough for in_progress.
 */
const statusOf = ({ status }: TeamTask) => status.replace('_', ' ')
const nameOf = (run: TurnAgent | undefined) => (run ? (run.name ?? run.label) : teamLeadName)

/**
 * Lets only broken rules become an answer to the model; anything else goes on to the caller of the
 * tool.
 */
function ruleIn(error: unknown): string {
  if (error instanceof BrokenRule) return error.message
  throw error
}

type Facts = Omit<TeamTaskMeta, 'kind' | 'op'>

function factsOf({ id, subject, status, owner }: TeamTask): Facts {
  return { id, subject, status, ...(owner && { owner }) }
}

/**
 * Results of these two are marked as changed, those of get and list are not. A refusal carries no
 * such mark.
 */
const changing: TeamTaskMeta['op'][] = ['create', 'update']

/** What stands in the list, other agents wrote. */
function answered(op: TeamTaskMeta['op'], text: string, facts: Facts = {}): ToolResult {
  return { ok: true, text: asData(text), meta: { kind: 'team-task', op, ...facts }, changed: changing.includes(op) }
}

function refused(op: TeamTaskMeta['op'], [text, error]: Refusal, facts: Facts = {}): ToolResult {
  return { ok: false, text, meta: { kind: 'team-task', op, ...facts, error } }
}
