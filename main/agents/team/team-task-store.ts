import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { TeamTask, TeamTasksState } from '../../../shared/agents'
import { listOf } from '../../../shared/values'
import { conversationIdPattern, lateWrites, readJsonFile, writeFileAtomic } from '../../shell'
import { TaskList } from './task-list'

/** The task list of each conversation's team: read on first use, and written with each change. */
export class TeamTaskStore {
  private readonly lists = new Map<string, TaskList>()

  constructor(
    private readonly dataDir: string,
    private readonly tell: (state: TeamTasksState) => void,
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
    this.tell({ convId, tasks: structuredClone(list.tasks) })
    return result
  }

  /** The conversation was deleted. */
  drop(convId: string): void {
    this.lists.delete(convId)
    this.write(convId)
  }

  private load(convId: string): TaskList {
    const folder = this.folderOf(convId)
    const stored = (folder && readJsonFile(join(folder, 'tasks.json'))) as { tasks?: unknown; next?: unknown } | null
    if (!Array.isArray(stored?.tasks)) return new TaskList()
    const tasks = stored.tasks.flatMap(readTask)
    const numbers = [Number(stored.next), ...tasks.map(({ id }) => Number(id) + 1)].filter(Number.isSafeInteger)
    return new TaskList(tasks, Math.max(1, ...numbers))
  }

  /** An empty list has no file. */
  private write(convId: string): void {
    const folder = this.folderOf(convId)
    if (!folder) return
    const file = join(folder, 'tasks.json')
    lateWrites.write(file, () => {
      const { next, tasks } = this.lists.get(convId) ?? new TaskList()
      if (tasks.length === 0) {
        rmSync(folder, { recursive: true, force: true })
        return
      }
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      writeFileAtomic(file, JSON.stringify({ next, tasks }))
    })
  }

  private folderOf(convId: string): string | null {
    return conversationIdPattern.test(convId) ? join(this.dataDir, 'teams', convId) : null
  }
}

function readTask(entry: unknown): TeamTask[] {
  const task = entry as TeamTask | null
  if (typeof task?.id !== 'string' || typeof task.subject !== 'string') return []
  const { description, status, blocks, blockedBy, owner, ...rest } = task
  const ids = (list: unknown) => listOf(list).map(String)
  return [
    {
      ...rest,
      description: typeof description === 'string' ? description : '',
      status: status === 'in_progress' || status === 'completed' ? status : 'pending',
      blocks: ids(blocks),
      blockedBy: ids(blockedBy),
      ...(typeof owner === 'string' && owner && { owner }),
    },
  ]
}
