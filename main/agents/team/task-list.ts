import type { TeamTask } from '../../../shared/agents'
import { isRecord } from '../../../shared/basics/values'

/** As an owner and creator. No teammate may take it. */
export const teamLeadName = 'lead'

const teamTaskLimit = 500

/** Who changes a task. */
export interface TeamMember {
  name: string
  lead: boolean
  /** The names of all teammates. */
  members: readonly string[]
}

export interface TaskUpdate {
  /** Null when it was deleted. */
  task: TeamTask | null
  /** Its new owner, when it was given to somebody else. */
  assigned?: string
  /** The tasks that waited for nothing else. */
  freed: TeamTask[]
}

/** A rule of the list that a change would break, in words for the model. The list is then as it was. */
export class BrokenRule extends Error {}

/** A task's fields as a model wrote them. */
type Fields = Record<string, unknown>

/** The tasks that a team shares, and the rules for changing them. */
export class TaskList {
  constructor(
    public tasks: TeamTask[] = [],
    /** The id of the next task. Ids are never used again. */
    public next = 1,
  ) {}

  get(reference: unknown): TeamTask | undefined {
    const id = taskId(reference)
    return this.tasks.find(task => task.id === id)
  }

  /** Of the tasks that one waits for, those that are not finished. */
  openBlockers(blockedBy: readonly string[]): string[] {
    return blockedBy.filter(id => (this.get(id)?.status ?? 'completed') !== 'completed')
  }

  /** What anybody may take now, the oldest first. */
  get free(): TeamTask[] {
    return this.tasks.filter(task => !task.owner && this.mayBegin(task))
  }

  create(fields: Fields, createdBy: string, at?: string): TeamTask {
    const { length } = this.tasks
    if (length >= teamTaskLimit) {
      throw new BrokenRule(`the list has ${length} tasks already, the most it keeps. Finish or remove some first.`)
    }
    const now = Date.now()
    const task: TeamTask = {
      id: String(this.next++),
      subject: '',
      description: '',
      status: 'pending',
      blocks: [],
      blockedBy: [],
      createdBy,
      createdAt: now,
      updatedAt: now,
      ...(at && { at }),
    }
    applyTexts(task, fields)
    this.tasks.push(task)
    return task
  }

  /** Checks everything before it changes anything. */
  update(reference: string, changes: Fields, who: TeamMember): TaskUpdate {
    const task = this.get(reference)
    if (!task) {
      const ids = this.tasks.map(({ id }) => id)
      const others = ids.length > 0 ? `The tasks: ${numbered(ids)}.` : 'The list is empty.'
      throw new BrokenRule(`there is no task #${taskId(reference)}. ${others}`)
    }
    const status = readStatus(changes.status)
    if (status === 'deleted') return this.remove(task)
    const named = changes.owner === undefined ? task.owner : readOwner(task, String(changes.owner ?? '').trim(), who)
    const { before, after } = this.readOrder(task, changes)
    if (status === 'in_progress' || status === 'completed') {
      if (status !== task.status) this.assertUnblocked(task, before)
      assertNotAnothers(task.id, named, who)
    }

    const assigned = named !== task.owner && !isSameName(named, who.name) ? named : undefined
    const finishes = status === 'completed' && task.status !== status
    const owner = named ?? (status === 'in_progress' ? who.name : undefined)
    if (owner) task.owner = owner
    else delete task.owner
    task.status = status ?? task.status
    task.updatedAt = Date.now()
    applyTexts(task, changes)
    for (const other of before) link(other, task)
    for (const other of after) link(task, other)
    const freed = finishes ? this.tasks.filter(other => other.blockedBy.includes(task.id) && this.mayBegin(other)) : []
    return { task, freed, ...(assigned && { assigned }) }
  }

  /** What was planned in answers that are gone is nobody's task any more. */
  forget(answers: readonly string[]): void {
    for (const task of this.tasks) if (task.at && answers.includes(task.at)) this.remove(task)
  }

  private mayBegin({ status, blockedBy }: TeamTask): boolean {
    return status === 'pending' && this.openBlockers(blockedBy).length === 0
  }

  private remove(gone: TeamTask): TaskUpdate {
    this.tasks = this.tasks.filter(task => task !== gone)
    for (const task of this.tasks) {
      task.blocks = task.blocks.filter(id => id !== gone.id)
      task.blockedBy = task.blockedBy.filter(id => id !== gone.id)
    }
    return { task: null, freed: [] }
  }

  /** The tasks that are now to come before and after one. */
  private readOrder(task: TeamTask, { addBlockedBy, addBlocks }: Fields): { before: TeamTask[]; after: TeamTask[] } {
    const tasksIn = (ids: unknown) =>
      normalizeTaskIds(ids).map(id => {
        const other = this.get(id)
        if (other === task) throw new BrokenRule("a task can't wait for itself.")
        if (!other) throw new BrokenRule(`there is no task #${id}.`)
        return other
      })
    const [before, after] = [tasksIn(addBlockedBy), tasksIn(addBlocks)]
    const circle = (waiting: TeamTask, awaited: TeamTask) =>
      new BrokenRule(`#${waiting.id} already waits (directly or not) for #${awaited.id}: that would be a circle.`)
    for (const other of before) if (this.withAllBlockers([other]).has(task.id)) throw circle(other, task)
    const awaited = this.withAllBlockers([task, ...before])
    for (const other of after) if (awaited.has(other.id)) throw circle(task, other)
    return { before, after }
  }

  /** The ids of these tasks and of all that they wait for, directly or not. */
  private withAllBlockers(tasks: TeamTask[]): Set<string> {
    const ids = new Set(tasks.map(({ id }) => id))
    for (const id of ids) for (const blocker of this.get(id)?.blockedBy ?? []) ids.add(blocker)
    return ids
  }

  private assertUnblocked(task: TeamTask, before: TeamTask[]): void {
    const open = this.openBlockers([...new Set([...task.blockedBy, ...before.map(({ id }) => id)])])
    if (open.length === 0) return
    throw new BrokenRule(
      `task #${task.id} waits for ${numbered(open)}, not finished yet. Take a task that is free (task_list), or wait.`,
    )
  }
}

export function isSameName(a: string | undefined, b: string | undefined): boolean {
  return Boolean(a && b) && a?.trim().toLowerCase() === b?.trim().toLowerCase()
}

export function numbered(ids: readonly string[]): string {
  return ids.map(id => `#${id}`).join(', ')
}

export function taskId(reference: unknown): string {
  return String(reference ?? '')
    .trim()
    .replace(/^#\s*/, '')
}

function normalizeTaskIds(value: unknown): string[] {
  return [value].flat().map(taskId).filter(Boolean).slice(0, 50)
}

export const taskStatuses = ['pending', 'in_progress', 'completed', 'deleted'] as const

function readStatus(given: unknown): (typeof taskStatuses)[number] | undefined {
  if (given == null || given === '') return undefined
  const word = String(given)
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_')
  const status = taskStatuses.find(known => known === word)
  if (!status) throw new BrokenRule(`status is one of ${taskStatuses.join(', ')}.`)
  return status
}

/** In the member's own spelling; no name leaves the task without an owner. */
function readOwner(task: TeamTask, name: string, who: TeamMember): string | undefined {
  if (!name) {
    if (isAnothers(task.owner, who)) {
      throw new BrokenRule(`task #${task.id} belongs to ${task.owner}; only the lead can take it from them.`)
    }
    return undefined
  }
  const team = [teamLeadName, ...who.members]
  const owner = team.find(member => isSameName(member, name))
  if (!owner) throw new BrokenRule(`"${name}" isn't on the team. The team: ${team.join(', ')}.`)
  if (isAnothers(owner, who)) {
    throw new BrokenRule(`you can only take a task yourself (owner: "${who.name}"); the lead assigns tasks to others.`)
  }
  assertNotAnothers(task.id, task.owner, who)
  return owner
}

/** To the lead no task is another's. */
function isAnothers(owner: string | undefined, who: TeamMember): boolean {
  return !who.lead && owner !== undefined && !isSameName(owner, who.name)
}

function assertNotAnothers(id: string, owner: string | undefined, who: TeamMember): void {
  if (!isAnothers(owner, who)) return
  throw new BrokenRule(`task #${id} belongs to ${owner}. Pick another one (task_list), or ask the lead.`)
}

function applyTexts(task: TeamTask, { subject, description, activeForm, metadata }: Fields): void {
  const cut = (text: unknown, most: number) => (typeof text === 'string' ? text.trim().slice(0, most) : undefined)
  task.subject = cut(subject, 200) || task.subject
  task.description = cut(description, 20_000) || task.description
  task.activeForm = cut(activeForm, 200) ?? task.activeForm
  if (!task.activeForm) delete task.activeForm
  if (!isRecord(metadata)) return
  const entries = Object.entries({ ...task.metadata, ...metadata }).filter(([, value]) => value !== null)
  if (entries.length > 0) task.metadata = Object.fromEntries(entries)
  else delete task.metadata
}

function link(first: TeamTask, then: TeamTask): void {
  if (!first.blocks.includes(then.id)) first.blocks.push(then.id)
  if (!then.blockedBy.includes(first.id)) then.blockedBy.push(first.id)
}
