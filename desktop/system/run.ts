import { startOrTell } from './start-or-tell'

export interface Outcome {
  /** 127 when the program is not there. */
  code: number
  out: string
  errors: string
}
export interface RunOptions {
  input?: string
  env?: Record<string, string>
}

/** Runs a program of the system to its end. Its arguments never pass through a shell. Does not throw. */
export function run(command: string, args: string[], o: RunOptions = {}): Promise<Outcome> {
  return new Promise(resolve => {
    const child = startOrTell(command, args, {
      env: { ...process.env, ...o.env },
      stdio: ['pipe', 'pipe', 'pipe'],
      windowsHide: true,
    })
    const end = () => child.kill()
    process.once('exit', end) // an open dialog would outlive us
    const out: Buffer[] = []
    const errors: Buffer[] = []
    child.stdout?.on('data', piece => out.push(piece))
    child.stderr?.on('data', piece => errors.push(piece))
    child.stdin?.on('error', () => {}) // a program that reads no input may end before it was written
    child.stdin?.end(o.input)
    const finish = (code: number, reason = '') => {
      process.off('exit', end)
      resolve({
        code,
        out: Buffer.concat(out).toString('utf8'),
        errors: reason || Buffer.concat(errors).toString('utf8'),
      })
    }
    child.on('error', error => finish('code' in error && error.code === 'ENOENT' ? 127 : 1, error.message))
    child.on('close', code => finish(code ?? 1))
  })
}
