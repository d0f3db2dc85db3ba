import { type ChildProcess, execFile, spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'

/** Other people's programs on a display of ours, to be worked with mouse and keyboard. */
export class XApps {
  private readonly env: NodeJS.ProcessEnv
  private readonly folder = mkdtempSync(join(tmpdir(), 'x-apps-'))
  private readonly started: ChildProcess[] = []

  constructor(display: string | undefined) {
    this.env = { ...process.env, DISPLAY: display, LC_ALL: 'C.UTF-8' }
  }

  /** A terminal under an app name of its own. `typed` answers all that has reached it. */
  async terminal(name: string, geometry: string, ...options: string[]) {
    const file = join(this.folder, name)
    const shell = ['sh', '-c', 'stty -icanon -isig; exec cat > "$0"', file]
    const process = this.start('xterm', '-class', name, '-T', name, '-geometry', geometry, ...options, '-e', ...shell)
    await this.appeared(name)
    while (!existsSync(file)) await wait(20)
    return { process, typed: () => readFileSync(file, 'utf8') }
  }

  /** A window, of the app "xev", that tells where buttons went down and up in it: "down 1 at 20,30". */
  async recorder(geometry: string): Promise<() => string[]> {
    let told = ''
    const process = this.start('xev', '-name', 'recorder', '-geometry', geometry, '-event', 'button')
    process.stdout?.on('data', chunk => (told += chunk))
    await this.appeared('recorder')
    const events = /Button(Press|Release) event.*?root:\((\d+,\d+)\).*?button (\d+)/gs
    return () => [...told.matchAll(events)].map(([, how, at, n]) => `${how === 'Press' ? 'down' : 'up'} ${n} at ${at}`)
  }

  start(command: string, ...args: string[]): ChildProcess {
    const child = spawn(command, args, { env: this.env, stdio: ['ignore', 'pipe', 'ignore'] })
    this.started.push(child)
    return child
  }

  async run(command: string, ...args: string[]): Promise<string> {
    return (await promisify(execFile)(command, args, { env: this.env })).stdout.trim()
  }

  close(): void {
    for (const child of this.started) child.kill()
    rmSync(this.folder, { recursive: true })
  }

  private appeared(title: string): Promise<string> {
    return this.run('xdotool', 'search', '--sync', '--onlyvisible', '--name', `^${title}$`)
  }
}
