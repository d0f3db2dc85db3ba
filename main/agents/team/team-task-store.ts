import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { TeamTask, TeamTasksState } from '../../../shared/agents'
import { fieldsOf, listOf, oneOf } from '../../../shared/basics/values'
import { conversationIdPattern, deleteTree, lateWrites, readJsonFile, writeFileAtomic } from '../../shell'
import { BrokenRule, TaskList } from './task-list'

/** The task list of each conversation's team: read on first use, and written with each change. */
export class TeamTaskStore {
  private readonly lists = new Map<string, TaskList>()
  /** By conversation what only another version understands. It stays in the file. */
  private readonly strange = new Map<string, Stored[]>()

  constructor(
    private readonly dataDir: string,
    private readonly tell: (state: TeamTasksState) => void,
    private readonly isDeleted: (convId: string) => boolean,
  ) {}

  /** To be read only. */
  of(convId: string): TaskList {
    const list = this.lists.get(convId) ?? this.load(convId)
    this.lists.set(convId, list)
    return list
  }

  any(convId: string): boolean {
    return this.of(convId).tasks.length > 0
  }

  change<Result>(convId: string, change: (list: TaskList) => Result): Result {
    const list = this.of(convId)
    const result = change(list)
    this.write(convId) // before anybody hears of it: who is told that a task is there relies on it
    this.tellOf(convId)
    return result
  }

  /** One that can't be written now is refused: if the program were killed, nobody would know of it any more. */
  create(convId: string, ...task: Parameters<TaskList['create']>): TeamTask {
    const list = this.of(convId)
    const made = list.create(...task)
    if (!this.write(convId)) {
      list.tasks = list.tasks.filter(one => one !== made)
      throw new BrokenRule("the list can't be saved now (the disk is full, or refuses it): the task was not added.")
    }
    this.tellOf(convId)
    return made
  }

  forget(convId: string, answers: readonly string[]): void {
    const isGone = ({ at }: TeamTask) => at !== undefined && answers.includes(at)
    if (this.of(convId).tasks.some(isGone)) this.change(convId, list => list.forget(answers))
  }

  /** The conversation was deleted. */
  drop(convId: string): void {
    this.lists.delete(convId)
    this.strange.delete(convId)
    this.write(convId)
  }

  private tellOf(convId: string): void {
    this.tell({ convId, tasks: structuredClone(this.of(convId).tasks) })
  }

  private load(convId: string): TaskList {
    const folder = this.folderOf(convId)
    const stored = (folder && readJsonFile(join(folder, 'tasks.json'))) as { tasks?: unknown; next?: unknown } | null
    if (!Array.isArray(stored?.tasks)) return new TaskList()
    const whole = stored.tasks.map(fieldsOf).filter(({ id, subject }) => [id, subject].every(isText))
    const isStrange = ({ status = 'pending' }: Stored) => isText(status) && !oneOf(statuses, status)
    this.strange.set(convId, whole.filter(isStrange))
    const tasks = whole.filter(task => !isStrange(task)).map(readTask)
    const numbers = [Number(stored.next), ...whole.map(({ id }) => Number(id) + 1)].filter(Number.isSafeInteger)
    return new TaskList(tasks, Math.max(1, ...numbers))
  }

  /** An empty list has no file. False while the disk refuses it: it is then written later. */
  private write(convId: string): boolean {
    const folder = this.folderOf(convId)
    if (!folder) return true
    const file = join(folder, 'tasks.json')
    return lateWrites.write(file, () => {
      const { next, tasks } = this.lists.get(convId) ?? new TaskList()
      const all = [...tasks, ...(this.strange.get(convId) ?? [])]
      if (all.length === 0 || this.isDeleted(convId)) {
        deleteTree(folder)
        return
      }
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      writeFileAtomic(file, JSON.stringify({ next, tasks: all }))
    })
  }

  private folderOf(convId: string): string | null {
    return conversationIdPattern.test(convId) ? join(this.dataDir, 'teams', convId) : null
  }
}

type Stored = Record<string, unknown>

const statuses = ['pending', 'in_progress', 'completed'] as const
const isText = (value: unknown) => typeof value === 'string'

/** Of a record with an id and a subject. */
function readTask({ description, status, blocks, blockedBy, owner, ...rest }: Stored): TeamTask {
  const ids = (list: unknown) => listOf(list).map(String)
  return {
    ...(rest as Pick<TeamTask, 'id' | 'subject' | 'createdBy' | 'createdAt' | 'updatedAt'>),
    description: isText(description) ? description : '',
    status: oneOf(statuses, status) ?? 'pending',
    blocks: ids(blocks),
    blockedBy: ids(blockedBy),
    ...(isText(owner) && owner && { owner }),
  }
}
