import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'

/** A screen of our own with a window manager, so that real windows open without disturbing anybody. */
export interface Display {
  name: string
  close(): void
}

export async function openDisplay(size = '1600x1000x24'): Promise<Display> {
  delete process.env.WAYLAND_DISPLAY // what we start would take the developer's desktop for its own
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', size, '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const name = `:${(await firstLine(server.stdio[3] as Readable, server)).trim()}`
  const manager = spawn('openbox', ['--sm-disable'], { stdio: 'ignore', env: { ...process.env, DISPLAY: name } })
  return {
    name,
    close() {
      manager.kill()
      server.kill()
    },
  }
}

function firstLine(stream: Readable, owner: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    let text = ''
    stream.on('data', chunk => {
      text += chunk
      if (text.includes('\n')) resolve(text)
    })
    owner.on('error', reject)
    owner.on('exit', code => reject(new Error(`Xvfb ended with code ${code}`)))
  })
}
