import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { deleteTree } from '../../../../desktop/system/delete-files.mjs'
import type { AgentMail, AgentStatus } from '../../../../shared/agents'
import { shape } from '../../../../shared/basics/shape'
import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import type { ProviderMessage } from '../../../../shared/models/provider-messages'
import type { ApprovalMode } from '../../../../shared/settings/settings'
import type { Worktree } from '../../../../shared/workspace'
import { lateWrites } from '../../disk/late-writes'
import { namesIn } from '../../disk/look'
import { Signal } from '../../signal'
import { conversationIdPattern } from '../conversations/conversation-store'
import { putInPlace, readJsonFile, writeFileAtomic } from '../writing/files'
import { jsonPieces } from '../writing/json-pieces'
import { LatestWriter } from '../writing/latest-writer'
import { dropPicturesForRestart, historyShape } from './checkpoint-messages'
import { checkpointTrimSize } from './checkpoint-store'

/** What is kept of a run, so that a message can wake it after a restart. */
export interface SavedAgentRun {
  id: string
  /** The request's id when there is no conversation. */
  convId: string
  name?: string
  label: string
  /** Name of its kind, or "fork". */
  type: string
  /** The main assistant has 0. */
  depth: number
  /** The agent that started it. */
  parent: string | null
  model: string
  status: AgentStatus
  startedAt: number
  /** Of the last round. */
  endedAt?: number
  /** Its last answer. */
  report: string
  /** What its report doesn't say: that it may be unfinished, and where its changes are. */
  caveats?: string
  /** The reports of its rounds before the last, the newest first. Left out of the short file. */
  earlier?: string[]
  /** What it had not read yet. Left out of the short file. */
  inbox?: AgentMail[]
  at?: ReplyTarget
  /** Tool calls from the main assistant's down to the one that started it. */
  path: string[]
  /** It answers once and cannot go on. */
  oneShot: boolean
  teammate?: true
  planning?: true
  stoppedByUser?: boolean
  /** The tool call that started it. */
  call: string
  /** Where it worked, when not in the user's own files. */
  worktree?: Worktree
  /** How freely it worked. */
  wsMode?: ApprovalMode | undefined
  wsModeChosen?: boolean | undefined
  /** Left out of the short file that lists are made from. */
  history?: ProviderMessage[] | null
}

const runShape = shape.record<SavedAgentRun>(
  { id: shape.text, convId: shape.text, startedAt: shape.number },
  {
    name: shape.text,
    label: shape.text,
    call: shape.text,
    history: stored => (stored === undefined ? stored : (historyShape(stored) ?? null)),
  },
)

/** What sub-agents did, so that a message can wake one after a restart. They stay as long as their conversation. */
export class AgentRunStore {
  /** These are about to be dropped. */
  readonly dropping = new Signal<[runs: SavedAgentRun[]]>()
  private readonly dir: string
  private readonly writer = new LatestWriter<SavedAgentRun>(run => this.write(run))

  constructor(
    dataDir: string,
    private readonly isDeleted: (convId: string) => boolean,
  ) {
    this.dir = join(dataDir, 'tasks/agents')
  }

  /** Written within 1.5 s, or at once. */
  save(run: SavedAgentRun, now = false): void {
    if (!this.isDeleted(run.convId)) this.writer.save(run.id, run, now)
  }

  flush(): void {
    this.writer.flush()
  }

  /** Without their histories, newest first. */
  list(convId: string): SavedAgentRun[] {
    const folder = this.folderOf(convId)
    if (!folder) return []
    return namesIn(folder)
      .filter(name => name.endsWith('.meta.json'))
      .map(name => runShape(readJsonFile(join(folder, name))))
      .filter(run => run !== undefined)
      .sort((a, b) => b.startedAt - a.startedAt)
  }

  /** By its id, name, label or the call that started it. Without a history when that cannot be read. */
  find(convId: string, key: string): SavedAgentRun | null {
    const wanted = key.trim().toLowerCase()
    const runs = wanted ? this.list(convId) : []
    const found = (['id', 'name', 'label', 'call'] as const)
      .map(field => runs.find(run => run[field]?.toLowerCase() === wanted))
      .find(run => run !== undefined)
    if (!found) return null
    const whole = runShape(readJsonFile(join(this.folderOf(convId) ?? '', `${found.id}.json`)))
    return whole ?? { ...found, history: null }
  }

  drop(convId: string): void {
    this.dropping.emit(this.list(convId))
    const folder = this.folderOf(convId)
    if (folder) deleteTree(folder)
  }

  private write(run: SavedAgentRun): void {
    const folder = this.folderOf(run.convId)
    if (!folder || this.isDeleted(run.convId)) return
    const { history, earlier: _, inbox: __, ...meta } = run
    const kept = history && dropPicturesForRestart(history, checkpointTrimSize)
    lateWrites.write(join(folder, run.id), () => {
      if (this.isDeleted(run.convId)) return
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      writeFileAtomic(join(folder, `${run.id}.json`), jsonPieces({ ...run, history: kept }))
      // Twenty agents end together, and each wait for the disk holds up the program. This file is only for lists.
      const listed = join(folder, `${run.id}.meta.json`)
      writeFileSync(`${listed}.tmp`, JSON.stringify(meta), { mode: 0o600 })
      putInPlace(`${listed}.tmp`, listed) // half written, it would hide the agent for good
    })
  }

  private folderOf(convId: string): string | null {
    return conversationIdPattern.test(convId) ? join(this.dir, convId) : null
  }
}
