/*
 * Runs a watch in the background and turns its lines into notes for the model and a card for the
 * user. Lines pass from the source into LineBatches, which hands them in groups to the Monitor;
 * that counts, keeps and delivers them. The end takes one path however it comes about: time limit
 * and flood only set a flag and stop the source, and the source's ended promise then leads to the
 * closing status and note.
 */
import { firstCharacters, lastCharacters } from '../../../shared/basics/values'
import { Postponed } from '../../../shared/pacing/postponed'
import type { ToolResult } from '../../../shared/tools/tool'
import type { CommandMeta } from '../../../shared/workspace'
import { log } from '../../shell'
import type { ShellContext, ShellTask } from './shell-task'
import { newShellTask, type TaskRegistry } from './shell-task'
import { throttle } from './throttle'
import type { WatchedSource } from './watched-source'

/** Above it a monitor is stopped: it would do nothing but interrupt. */
const mostEventsPerMinute = 30
/**
 * For the card only; it further cuts them to the last 8000 characters.
 */
const keptLines = 200

export interface MonitorOptions {
  /** What it watches. */
  description: string
  cwd: string
  timeoutMs: number
}

/**
 * Starts to watch a command's output or a socket. The model is told of each line while it goes on with other work.
 * `open` gets the function that takes the lines.
 */
export async function startMonitor(
  registry: TaskRegistry,
  context: ShellContext,
  options: MonitorOptions,
  open: (onLine: (line: string) => void) => WatchedSource | Promise<WatchedSource>,
): Promise<ToolResult> {
  const batches = new LineBatches()
  // If open fails, the error goes to the caller before a Monitor exists: no timer runs and no task
  // is registered.
  const source = await open(line => batches.take(line))
  return new Monitor(registry, context, options, source, batches).started()
}

class Monitor {
  private readonly task: ShellTask
  private readonly show = throttle(() => this.context.update(this.card))
  private readonly announce = throttle(() => this.registry.changed(this.context.convId), 1500)
  /** Times of the last minute's events. */
  private sentAt: number[] = []
  private lines: string[] = []
  /**
   * This and tooMany are set before the source is stopped, since the exit code alone can't tell
   * end why it stopped.
   */
  private expired = false
  private tooMany = false

  constructor(
    private readonly registry: TaskRegistry,
    private readonly context: ShellContext,
    private readonly options: MonitorOptions,
    private readonly source: WatchedSource,
    private readonly batches: LineBatches,
  ) {
    const limit = setTimeout(() => {
      this.expired = true
      source.stop()
    }, options.timeoutMs)
    // The task gets this derived promise, not the source's own, so whoever awaits it finds status
    // and code already set. The callback can use this.task, assigned further down, because promise
    // callbacks run only after the constructor is through.
    const ended = source.ended.then(code => {
      clearTimeout(limit)
      this.end(code)
    })
    const { description } = options
    // ended must come after the spread, or the source's own promise would take its place.
    this.task = newShellTask(context, {
      ...source,
      kind: 'monitor',
      label: description || source.command || 'monitor',
      ended,
    })
    this.task.background = true
    batches.onBatch = lines => this.send(lines)
  }

  started(): ToolResult {
    const { registry, task, source, options } = this
    registry.addShell(task)
    log(`monitor: ${task.id} started (${options.timeoutMs / 1000} s)`)
    const [sends, ends] = source.isSocket
      ? ['the socket sends', 'the socket closes']
      : ['its command writes to stdout', 'the command exits']
    const minutes = wholeMinutes(options.timeoutMs)
    return {
      ok: true,
      text: `Monitor started — task ${task.id}. Each line ${sends} comes to you as a notification (lines close together come as one); it stops when ${ends}, after ${minutes} min, or with stop_task ${task.id}. Carry on meanwhile.`,
      meta: this.card,
    }
  }

  private send(lines: string[]): void {
    const { task, source } = this
    const now = Date.now()
    // A sliding window: times older than 60 seconds drop out and the current one is added before
    // the count is checked. Batches count, not lines, so 1000 lines in one batch are one event.
    this.sentAt = [...this.sentAt.filter(time => now - time <= 60_000), now]
    if (this.tooMany) return
    // The 31st batch within a minute trips this. It is neither delivered nor counted in
    // task.events, and later ones end at the check above.
    if (this.sentAt.length > mostEventsPerMinute) {
      this.tooMany = true
      source.stop()
      return
    }
    task.events++
    task.last = lines.at(-1) ?? ''
    this.lines = [...this.lines, ...lines].slice(-keptLines)
    this.show.call()
    this.announce.call()
    // The note keeps the beginning of a long batch, while the card keeps the latest lines.
    this.tell({ kind: 'event', text: firstCharacters(lines.join('\n'), 4000) })
  }

  private end(code: number | null): void {
    const { task, expired, tooMany, source } = this
    // Lines still waiting are sent first, so that they reach the model before the end note and are
    // in its event count. Afterwards the handler is taken off and late lines go nowhere.
    this.batches.flush()
    this.batches.onBatch = () => {}
    task.code = code
    task.endedAt = Date.now()
    // Running out of time is a normal end whatever the code; so are exit code 0 and a socket's
    // 1000. A command that exits with 4 has failed.
    const isFine = expired || code === 0 || (source.isSocket && code === 1000)
    task.status = task.stoppedBy === 'user' || tooMany ? 'stopped' : isFine ? 'done' : 'failed'
    // Only now, as the card is built from the status, code and end time set above.
    this.show.now()
    this.announce.now()
    log(`monitor: ${task.id} ended (${this.reason}) after ${task.events} event(s)`)
    // A stop by the user is told to the model; one by anybody else ends without a note.
    if (!task.stoppedBy || task.stoppedBy === 'user') this.tell({ kind: task.status, code, text: this.endText(code) })
  }

  private get reason(): string {
    if (!this.source.isSocket) return 'exit'
    if (this.task.code !== null) return 'closed'
    return this.tooMany ? 'too many' : this.expired ? 'expired' : 'stopped'
  }

  private endText(code: number | null): string {
    const { task, source } = this
    const name = `The monitor "${task.label}" (task ${task.id})`
    const events = `${task.events} event(s)`
    // The monitor's own reasons come first: after a forced stop the exit code would explain
    // nothing.
    if (this.tooMany) {
      return `${name} sent more than ${mostEventsPerMinute} events a minute, so it was stopped. Start it again with a tighter filter if you still need it.`
    }
    if (this.expired) {
      const minutes = wholeMinutes(Date.now() - task.startedAt)
      return `${name} ran out of time after ${minutes} min (${events}). Start it again if you still need the watch.`
    }
    if (task.stoppedBy === 'user') return `${name} was stopped by the user (${events}).`
    if (source.isSocket) return `${name} ended (the socket closed${code ? `, code ${code}` : ''}) after ${events}.`
    // A clean exit needs no output. Otherwise the last 1500 characters go along, which can hold
    // errors that were never events.
    const output = code === 0 ? '' : source.output().trim()
    const end = output && `\nThe end of its output:\n${lastCharacters(output, 1500)}`
    return `${name} ended (exit code ${code}) after ${events}.${end}`
  }

  /**
   * The task's id and label stand as the sender, so the model can tell several monitors apart.
   */
  private tell(note: { kind: 'event' | 'done' | 'failed' | 'stopped'; code?: number | null; text: string }): void {
    const { id, label } = this.task
    this.registry.deliver(this.task, { agent: id, label, task: 'monitor', ...note })
  }

  /**
   * Built afresh at each reading. While the monitor runs there is no exitCode at all; after an end
   * without a code it is null.
   */
  private get card(): CommandMeta {
    const { id, status, startedAt, endedAt, code = null, events } = this.task
    const { source, options, expired, tooMany } = this
    const running = status === 'running'
    return {
      kind: 'cmd',
      command: source.command,
      cwd: options.cwd,
      description: options.description,
      output: lastCharacters(this.lines.join('\n'), 8000),
      ...(!running && { exitCode: code }),
      bg: {
        id,
        running,
        startedAt,
        why: 'asked',
        ...(endedAt !== undefined && { endedAt }),
        ...(status === 'stopped' && { stopped: true }),
      },
      monitor: {
        events,
        ...(source.isSocket && { ws: source.command }),
        ...(expired && { expired }),
        ...(tooMany && { tooMany }),
      },
    }
  }
}

/**
 * Never 0: a limit of 1000 ms is still told as 1 minute, and 150,000 ms as 3.
 */
function wholeMinutes(ms: number): number {
  return Math.max(1, Math.round(ms / 60_000))
}

const batchMs = 200
/** A batch is read as a short text: what comes after these lines would be cut off anyway. */
const mostLines = 1000

/** Gathers lines that come close together. */
class LineBatches {
  onBatch: (lines: string[]) => void = () => {}
  private lines: string[] = []
  private readonly batchEnd = new Postponed(() => this.flush(), batchMs)

  take(line: string): void {
    // Lines past the thousandth of a batch are dropped, which also bounds the memory a flood can
    // take.
    if (this.lines.length < mostLines) this.lines.push(line)
    this.batchEnd.soon()
  }

  /** Hands on what there is without waiting. */
  flush(): void {
    // A flush by hand must also call off the pending one.
    this.batchEnd.cancel()
    const { lines } = this
    // Emptied before the handover, so lines that arrive during onBatch belong to the next batch.
    // With nothing gathered there is no call, hence no empty event at the end.
    this.lines = []
    if (lines.length > 0) this.onBatch(lines)
  }
}
