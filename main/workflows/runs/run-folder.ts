import { appendFileSync, createReadStream, existsSync, mkdirSync, readdirSync, statSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { text as textIn } from 'node:stream/consumers'
import { shape } from '../../../shared/basics/shape'
import { jsonIn, valueText } from '../../../shared/basics/values'
import type {
  WorkflowAgentCall,
  WorkflowAgentView,
  WorkflowPhaseView,
  WorkflowRunView,
} from '../../../shared/workflows'
import { deleteFile, jsonPieces, lateWrites, log, readJsonFile, textOfFile, writeFileAtomic } from '../../shell'
import { type JournalEntry, Replay } from './journal'
import type { WholeRun } from './run-view'

export interface WorkflowRunFile {
  v: 1
  view: WorkflowRunView
  detail: WholeRun
  journal: JournalEntry[]
  /** What the script was started with. A relaunch needs it to make the same calls. */
  args: unknown
  budget: number | null
}

const { text, number, list, record, or } = shape
const entryShape = record<JournalEntry & { seq?: number }>(
  { key: text, status: text },
  { seq: number, left: text, ranOut: text },
)
const callsShape = or(list(record<WorkflowAgentCall>({ name: text, args: text, status: text })), [])
const agentShape = record<WorkflowAgentView>({ id: text, label: text, status: text, prompt: text, calls: callsShape })
const detailShape = record<WholeRun>({
  ...{ id: text, convId: text, name: text, status: text, startedAt: number, script: or(text, '') },
  phases: or(list(record<WorkflowPhaseView>({ title: text })), []),
  logs: or(list(text), []),
  agentList: or(list(agentShape), []),
})
const fileShape = record<Partial<WorkflowRunFile>>(
  {},
  { detail: detailShape, journal: list(entryShape), budget: number },
)

/** What is kept of one run. A run goes on when it can't be kept. */
export class RunFolder {
  readonly scriptPath: string
  readonly resultPath: string
  private readonly reportPath: string
  private readonly dir: string
  private readonly runPath: string
  /** A line for each change of an agent, written at once: a kill must not cost a result that was paid for. */
  private readonly changesPath: string
  private isRemoved = false
  /** The run has ended, and its file tells of all changes. */
  private isWhole = false

  constructor(
    private readonly runsDir: string,
    id: string,
  ) {
    this.dir = join(runsDir, id.replace(/[^\w-]/g, '') || '_')
    this.scriptPath = join(this.dir, 'script.js')
    this.resultPath = join(this.dir, 'result.json')
    this.reportPath = join(this.dir, 'report.txt')
    this.runPath = join(this.dir, 'run.json')
    this.changesPath = join(this.dir, 'journal.jsonl')
  }

  get exists(): boolean {
    return existsSync(this.runPath) || existsSync(this.scriptPath)
  }

  get script(): string | null {
    return textOfFile(this.scriptPath)
  }

  /** What its end had to tell; of a run that told nothing, its result. */
  get report(): string {
    return textOfFile(this.reportPath) ?? valueText(readJsonFile(this.resultPath))
  }

  get given(): Partial<Pick<WorkflowRunFile, 'args' | 'budget'>> {
    return this.file
  }

  /** Of a run that is no longer held in memory: whatever was at work in it has stopped. */
  get whole(): WholeRun | null {
    const { detail } = this.file
    if (detail?.status !== 'running' && detail?.status !== 'paused') return detail ?? null
    const { phases, agentList } = detail
    const endedAt = Math.round(statSync(this.runPath).mtimeMs)
    return {
      ...{ ...detail, status: 'stopped', endedAt, running: 0, queued: 0, asks: [] },
      phases: phases.map(phase => ({ ...phase, running: 0, stopped: phase.total - phase.done - phase.failed })),
      agentList: agentList.map(agent =>
        agent.status === 'queued' || agent.status === 'running' ? { ...agent, status: 'stopped', endedAt } : agent,
      ),
    }
  }

  /** Of a large run the whole file takes long to read, and its first words name the conversation. */
  async convId(): Promise<string | undefined> {
    const head = await textIn(createReadStream(this.runPath, { end: 500 })).catch(() => '')
    return /^\{"v":1,"view":\{"id":"[^"]*","convId":"([^"]*)"/.exec(head)?.[1] ?? this.file.detail?.convId
  }

  /** Its agents, and those of the run that it had relaunched for which it ended too early to ask. */
  get storedJournal(): JournalEntry[] {
    const own = this.ownJournal
    const { relaunchOf } = this.file.detail ?? {}
    const earlier = new Replay(relaunchOf ? new RunFolder(this.runsDir, relaunchOf).storedJournal : [])
    for (const { key } of own) earlier.take(key)
    return [...own, ...earlier.entries]
  }

  private get ownJournal(): JournalEntry[] {
    const lines = textOfFile(this.changesPath)?.split('\n')
    if (!lines) return this.file.journal ?? []
    // The last line may be half of one: the program was killed in the middle of it.
    const changes = lines.map(line => entryShape(jsonIn(line))).filter(entry => entry !== undefined)
    return [...new Map(changes.map(entry => [entry.seq, entry])).values()]
  }

  keepScript(script: string): void {
    this.keep(this.scriptPath, () => {
      mkdirSync(this.dir, { recursive: true, mode: 0o700 })
      writeFileAtomic(this.scriptPath, script)
    })
  }

  keepChange(seq: number, entry: JournalEntry): void {
    // Behind a line of its own: a full disk may have taken the beginning of an earlier one.
    const line = `\n${JSON.stringify({ seq, ...entry })}\n`
    this.keep(`${this.changesPath} ${seq}`, () => {
      if (!this.isWhole) appendFileSync(this.changesPath, line, { mode: 0o600 })
    })
  }

  keepRun(file: WorkflowRunFile): void {
    this.isWhole = file.view.endedAt !== undefined
    this.keep(this.runPath, () => {
      writeFileAtomic(this.runPath, jsonPieces(file))
      if (file.view.endedAt) deleteFile(this.changesPath)
    })
  }

  keepResult(result: unknown): void {
    this.keep(this.resultPath, () => writeFileAtomic(this.resultPath, JSON.stringify(result, null, 2)))
  }

  keepReport(report: string): void {
    this.keep(this.reportPath, () => writeFileAtomic(this.reportPath, report))
  }

  /** Nothing is written here any more. */
  remove(): void {
    this.isRemoved = true
    rm(this.dir, { recursive: true, force: true }).catch(error => log('workflows: could not remove a run', error))
  }

  /** When it was last written; undefined for a folder that holds no run. */
  get changedAt(): number | undefined {
    return this.exists ? statSync(existsSync(this.runPath) ? this.runPath : this.scriptPath).mtimeMs : undefined
  }

  private get file(): Partial<WorkflowRunFile> {
    return fileShape(readJsonFile(this.runPath)) ?? {}
  }

  private keep(path: string, write: () => void): void {
    lateWrites.write(path, () => {
      if (!this.isRemoved) write()
    })
  }
}

const keptForMs = 30 * 86_400_000

export function pruneWorkflowRuns(runsDir: string, isHeld: (id: string) => boolean, now = Date.now()): void {
  for (const folder of earlierRuns(runsDir, isHeld)) if (now - (folder.changedAt ?? now) > keptForMs) folder.remove()
}

/** Those from before the program's last start. */
export function earlierRuns(runsDir: string, isHeld: (id: string) => boolean): RunFolder[] {
  try {
    const ids = readdirSync(runsDir).filter(name => /^w[a-z\d]{4,20}$/.test(name) && !isHeld(name))
    return ids.map(id => new RunFolder(runsDir, id))
  } catch {
    return [] // no workflow has run yet
  }
}
