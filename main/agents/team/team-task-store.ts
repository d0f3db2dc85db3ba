import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { TeamTask, TeamTasksState } from '../../../shared/agents'
import { listOf, messageOf } from '../../../shared/values'
import { conversationIdPattern, log, readJsonFile, writeFileAtomic } from '../../shell'
import { TaskList } from './task-list'

const writeAfterMs = 300

/** The task list of each conversation's team: read on first use, and written soon after its last change. */
export class TeamTaskStore {
  private readonly lists = new Map<string, TaskList>()
  private readonly pending = new Map<string, NodeJS.Timeout>()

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
    this.tell({ convId, tasks: structuredClone(list.tasks) })
    clearTimeout(this.pending.get(convId))
    this.pending.set(
      convId,
      setTimeout(() => this.write(convId), writeAfterMs),
    )
    return result
  }

  /** The conversation was deleted. */
  drop(convId: string): void {
    this.lists.delete(convId)
    this.write(convId)
  }

  flush(): void {
    for (const convId of this.pending.keys()) this.write(convId)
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
    clearTimeout(this.pending.get(convId))
    this.pending.delete(convId)
    const folder = this.folderOf(convId)
    if (!folder) return
    const { next, tasks } = this.lists.get(convId) ?? new TaskList()
    try {
      if (tasks.length === 0) rmSync(folder, { recursive: true, force: true })
      else {
        mkdirSync(folder, { recursive: true, mode: 0o700 })
        writeFileAtomic(join(folder, 'tasks.json'), JSON.stringify({ next, tasks }))
      }
    } catch (error) {
      log('team tasks: could not write', convId, messageOf(error))
    }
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
