/*
 * Runs one command and answers with its result, or with word that it goes on in the background.
 * The constructor starts the process; waitFor then lets its end, the time limit, a server left
 * behind and the user compete, and what it answers picks result or goOnInBackground. Both read the
 * same ShellTask, into which settle writes code, end and status before task.ended resolves. At the
 * hand-over the process's onText changes from the turn's progress to throttled updates of card and
 * list, and the end is then delivered through the registry.
 */
import { oneLine } from '../../../shared/basics/values'
import { within } from '../../../shared/pacing/within'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { BackgroundReason, CommandMeta } from '../../../shared/workspace'
import { log } from '../../shell'
import { lastOutputLine, roundSeconds, shortOutput } from './command-output'
import { ShellProcess } from './shell-process'
import type { ShellContext, ShellRequest, ShellTask } from './shell-task'
import { newShellTask, type TaskRegistry } from './shell-task'
import { throttle } from './throttle'

/** From then on the user sees a command in the list of tasks. */
const quietMs = 3000
/** What a command has started may end with it a little later. A server doesn't. */
const leftMs = 2000
const stillRunning = 'Still running here from before, maybe with old code and on the same port:'

/**
 * Runs a command that the user has allowed. It is waited for until it ends, its time is up, it leaves a server behind or
 * the user sends it to the background, where it goes on and tells the model of its end.
 */
export async function runCommandTask(
  registry: TaskRegistry,
  context: ShellContext,
  request: ShellRequest,
): Promise<ToolResult> {
  // Has to come before the process starts: a listener added to a signal that is already aborted is
  // never called.
  context.signal.throwIfAborted() // nobody would stop it any more
  const command = new CommandTask(registry, context, request)
  // One that was asked to run in the background skips waitFor, so the end of the turn has no
  // listener that would kill it.
  const reason = request.background ? 'asked' : await command.waitFor()
  return reason ? command.goOnInBackground(reason) : command.result()
}

/**
 * One command from start to end. Call result only after waitFor has answered null, as it needs the
 * code; goOnInBackground may also come first.
 */
class CommandTask {
  private readonly shell: ShellProcess
  private readonly task: ShellTask

  constructor(
    private readonly registry: TaskRegistry,
    private readonly context: ShellContext,
    private readonly request: ShellRequest,
  ) {
    const { command, cwd, description } = request
    const shell = new ShellProcess(command, cwd)
    this.shell = shell
    this.task = newShellTask(context, {
      kind: 'command',
      label: description || command,
      command,
      cwd,
      // Functions, so that a reader gets the output as it is at that moment.
      output: () => shell.output.text,
      written: () => shell.output.written,
      stop: () => shell.kill(),
      ended: shell.done.then(code => this.settle(code)),
    })
  }

  /** Answers why it goes on in the background; null when it has ended. */
  async waitFor(): Promise<BackgroundReason | null> {
    const { registry, context, shell, task, request } = this
    shell.onText = text => {
      context.progress(text)
      task.last = lastOutputLine(text) || task.last
    }
    // Listed from the start but marked quiet, until it has run for three seconds.
    task.quiet = true
    registry.addShell(task)
    if (this.card.changes) context.update(this.card) // whatever ends it, the user finds the copies
    const noise = setTimeout(() => {
      task.quiet = false
      registry.changed(task.convId)
    }, quietMs)
    const stop = () => shell.kill()
    context.signal.addEventListener('abort', stop)
    // The first to resolve wins and later ones change nothing.
    const done = new Promise<BackgroundReason | null>(resolve => {
      task.detach = () => resolve('user')
      void task.ended.then(() => resolve(null))
      // If the shell ends at 1 s and something it started still runs at 3 s, the answer is "left".
      // If all ends before that, null has won.
      void shell.left.then(() => within(leftMs, task.ended, () => resolve('left')))
    })
    const reason = await within(request.timeoutSec * 1000, done, () => 'timeout' as const)
    clearTimeout(noise)
    delete task.detach
    // A reason may come just as the turn is stopped or the process ends. It then counts as ended,
    // and the wait below lets settle fill in the code first.
    if (reason && !context.signal.aborted && !shell.ended) {
      context.signal.removeEventListener('abort', stop) // it outlives the turn
      return reason
    }
    await task.ended
    context.signal.removeEventListener('abort', stop)
    // While it was quiet the list had not been told of it, so there is nothing to update.
    if (!task.quiet) registry.changed(task.convId)
    return null
  }

  result(): ToolResult {
    const { id, quiet, code = null } = this.task
    const output = this.shell.output.text
    const short = shortOutput(output, id)
    // Dropped only if it was quick and the answer holds its whole output. Otherwise it stays, so
    // that task_output finds it.
    if (quiet && short === output) this.registry.removeShell(this.task) // else the model may want to read the rest
    const first = code === null ? translate('被终止') : translate('退出码 {0}', code)
    const { emptied = [] } = this.request.overwritten ?? {}
    const empty = emptied.length > 0 ? translate('\n现在是空文件：{0}', emptied.join(', ')) : ''
    return {
      ok: code === 0,
      text: `${first}\n${short || translate('（没有输出）')}${empty}`,
      meta: { ...this.card, exitCode: code, output: this.shell.output.end(60_000) },
      changed: code === 0,
    }
  }

  goOnInBackground(why: BackgroundReason): ToolResult {
    const { registry, context, shell, task } = this
    // Set before the process can end, since settle judges a background task by its code and not by
    // the turn's signal.
    task.background = true
    task.quiet = false
    registry.addShell(task)
    log(`shell: ${task.id} in the background (${why})`)
    const show = throttle(() => context.update(this.backgroundCard(why)))
    const announce = throttle(() => registry.changed(task.convId), 1500)
    shell.onText = text => {
      task.last = lastOutputLine(text) || task.last
      show.call()
      announce.call()
    }
    // Both throttles are flushed first, so that card and list show the end before the model is
    // told.
    void task.ended.then(() => {
      show.now()
      announce.now()
      this.reportEnd()
    })
    // The text below shows the output up to here, so the next look begins after it. Nothing can
    // arrive in between, as no step here waits.
    task.read = task.written()
    // No code yet and code 0 are both ok; a command that failed but left a server is not.
    return { ok: !shell.exitCode, text: this.backgroundText(why), meta: this.backgroundCard(why), changed: true }
  }

  private get card(): CommandMeta {
    const { command, cwd, description, overwritten } = this.request
    const { changes = [] } = overwritten ?? {}
    return {
      kind: 'cmd',
      command,
      cwd,
      ...(description && { description }),
      ...(changes.length > 0 && { changes }),
    }
  }

  /**
   * While it runs the card is sent again and again, so it carries 8000 characters of output at
   * most, and 60,000 once it has ended.
   */
  private backgroundCard(why: BackgroundReason): CommandMeta {
    const { id, status, startedAt, endedAt, code } = this.task
    const running = status === 'running'
    return {
      ...this.card,
      ...(!running && { exitCode: code ?? null }),
      output: this.shell.output.end(running ? 8000 : 60_000),
      bg: {
        id,
        running,
        startedAt,
        why,
        ...(endedAt !== undefined && { endedAt }),
        ...(status === 'stopped' && { stopped: true }),
      },
    }
  }

  private async settle(code: number | null): Promise<void> {
    const { task, context, request } = this
    // The card of a stopped turn hears no more: it names all copies.
    if (task.background || !context.signal.aborted) await request.overwritten?.look()
    // In the background a null code means that it was killed. In the foreground the turn's signal
    // decides, whatever code the process gave.
    const stopped = task.background ? code === null : context.signal.aborted
    task.code = code
    task.endedAt = Date.now()
    task.status = stopped ? 'stopped' : code === 0 ? 'done' : 'failed'
  }

  private backgroundText(why: BackgroundReason): string {
    const { id } = this.task
    const begin = {
      asked: `Started in the background — task ${id}.`,
      timeout: `Still running after ${this.request.timeoutSec} s, so it goes on in the background — task ${id}.`,
      left: `The command has ended with exit code ${this.shell.exitCode}, but something that it started still runs and goes on in the background — task ${id}.`,
      user: `The user sent it to the background, where it goes on — task ${id}.`,
    }[why]
    const output = this.shell.output.text
    // Shorter than a final answer: beyond 5500 characters the middle is left out.
    const soFar = output && `\nIts output so far:\n${shortOutput(output, id, { head: 1500, tail: 4000 })}`
    const { convId, roots } = this.context
    const others = this.registry.commandsIn(convId, roots).filter(other => other.id !== id)
    const lines = others.map(({ id, command, cwd }) => `\n${id}: ${oneLine(command).slice(0, 200)} (in ${cwd})`)
    const beside = lines.length > 0 ? `\n${stillRunning}${lines.join('')}` : ''
    return `${begin} You'll be told when it ends (its exit code and the end of its output): don't wait or poll for it — carry on with other work, or finish your answer. task_output ${id} reads what it has written; stop_task ${id} stops it.${beside}${soFar}`
  }

  private reportEnd(): void {
    const { id, label, command, status, code = null, startedAt, endedAt = 0, stoppedBy } = this.task
    const seconds = roundSeconds(endedAt - startedAt)
    log(`shell: ${id} ended (${status}, code ${code}) after ${seconds} s`)
    // An end that the model brought about itself is not reported; one by the user is.
    if (status === 'running' || (stoppedBy && stoppedBy !== 'user')) return
    const how = status === 'stopped' ? `was stopped${stoppedBy ? ' by the user' : ''}` : `exited with code ${code}`
    // Only the end is trimmed, so offsets still fit the full output. Of 10,000 characters the last
    // 3000 are shown, and the remark points to offset 0 for the rest.
    const output = this.shell.output.text.trimEnd()
    const lines = [
      `The background command "${label}" (task ${id}: ${command.slice(0, 300)}) ${how} after ${seconds} s.`,
      ...(output
        ? ['The end of its output:', shortOutput(output, id, { head: 0, tail: 3000 })]
        : ['It wrote nothing.']),
    ]
    this.registry.deliver(this.task, {
      agent: id,
      label,
      kind: status,
      task: 'command',
      code,
      text: lines.join('\n'),
    })
  }
}
