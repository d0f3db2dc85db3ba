import { readdirSync, readFileSync } from 'node:fs'

/** The command lines of all that a program on this data root has started: they name it, or have inherited it. */
export function processesOf(root: string): string[] {
  return readdirSync('/proc')
    .filter(name => /^\d+$/.test(name))
    .flatMap(id => {
      const [command = '', environment = ''] = ['cmdline', 'environ'].map(file => textOf(`/proc/${id}/${file}`))
      return `${command} ${environment}`.includes(root) ? [`${id} ${command.replaceAll('\0', ' ')}`] : []
    })
}

/** One that has ended stays in the list where nobody collects it, as in containers without an init. */
export function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0) && !/^\d+ \(.*\) Z/s.test(textOf(`/proc/${pid}/stat`))
  } catch {
    return false
  }
}

function textOf(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return '' // it has ended meanwhile, or is another user's
  }
}
