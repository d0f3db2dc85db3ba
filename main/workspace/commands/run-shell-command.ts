import { ShellProcess } from './shell-process'

export interface FinishedCommand {
  code: number | null
  output: string
  timedOut: boolean
}

/** Runs a command line to its end. It is killed when the time is up or the signal comes. */
export async function runShellCommand(
  command: string,
  options: { cwd: string; timeoutSec: number; signal: AbortSignal; onText(text: string): void },
): Promise<FinishedCommand> {
  const { cwd, timeoutSec, signal, onText } = options
  signal.throwIfAborted()
  const shell = new ShellProcess(command, cwd)
  shell.onText = onText
  let timedOut = false
  const timer = setTimeout(() => {
    timedOut = true
    shell.kill()
  }, timeoutSec * 1000)
  const stop = () => shell.kill()
  signal.addEventListener('abort', stop)
  const code = await shell.done
  clearTimeout(timer)
  signal.removeEventListener('abort', stop)
  return { code, output: shell.output.text, timedOut }
}
