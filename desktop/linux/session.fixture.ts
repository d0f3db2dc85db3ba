import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** A desktop session of a test's own: message bus, display and home folder, apart from the ones of whoever runs it. */
export class TestSession {
  readonly home = mkdtempSync(join(tmpdir(), 'session-'))
  readonly env: Record<string, string> = { HOME: this.home, XDG_DATA_HOME: this.home, XDG_RUNTIME_DIR: this.home }
  private readonly children: ChildProcess[] = []

  async startBus(): Promise<void> {
    const bus = this.start('dbus-daemon', ['--session', '--nofork', '--print-address'])
    this.env.DBUS_SESSION_BUS_ADDRESS = await firstLine(bus)
  }

  async startDisplay(size = '1280x800x24'): Promise<string> {
    // When its last client has gone, it would begin anew, and turn away whoever comes meanwhile.
    const options = ['-noreset', '-nolisten', 'tcp']
    const display = this.start('Xvfb', ['-displayfd', '1', '-screen', '0', size, ...options])
    return (this.env.DISPLAY = `:${await firstLine(display)}`)
  }

  /** Answers when it is ready: it overlooks windows that open while it starts. */
  async startWindowManager(): Promise<void> {
    await firstLine(this.start('openbox', ['--sm-disable', '--startup', 'echo ready']))
  }

  /** Ends with the session. */
  start(command: string, args: string[] = [], input = ''): ChildProcess {
    const child = spawn(command, args, { env: { ...process.env, ...this.env }, stdio: ['pipe', 'pipe', 'ignore'] })
    child.stdin.on('error', () => {}) // not all of them read it
    child.stdin.end(input)
    this.children.push(child)
    return child
  }

  async close(): Promise<void> {
    // All at once: openbox may miss the signal, but not the end of its display.
    const running = this.children.filter(child => child.exitCode === null && child.signalCode === null)
    await Promise.all(running.map(child => child.kill() && once(child, 'exit')))
    await rm(this.home, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  }
}

async function firstLine(child: ChildProcess): Promise<string> {
  let text = ''
  const ended = once(child, 'exit').then(([code]) => {
    throw new Error(`${child.spawnfile} ended with code ${code}`)
  })
  while (!text.includes('\n') && child.stdout) text += (await Promise.race([once(child.stdout, 'data'), ended]))[0]
  return text.split('\n', 1)[0] ?? ''
}
