import { type ChildProcess, spawn } from 'node:child_process'

/**
 * Reads the sessions to watch, a line for each change. The input ends with the program, also when it is killed or
 * crashes: then the last line's sessions are ended too.
 */
const script = `
while read -r line; do sessions=$line; done
[ -n "$sessions" ] || exit
end() {
  for session in $sessions; do kill -s "$1" -- "-$session"; done
  for file in /proc/[0-9]*/stat; do
    IFS= read -r -d '' text <"$file"
    set -- "$1" \${text##*) }
    case " $sessions " in *" $5 "*) kill -s "$1" -- "-$4" ;; esac
  done
}
end TERM
sleep 1
end KILL
`

let guard: ChildProcess | undefined
let told = ''

/** Whatever becomes of this program, nothing of these sessions outlives it. */
export function guardSessions(sessions: Iterable<number>): void {
  const line = [...sessions].join(' ')
  if (line === told) return
  told = line
  guard ??= startGuard()
  guard.stdin?.write(`${line}\n`)
}

/** It leads a session of its own, so that it stays when a terminal closes. Nobody has to wait for it. */
export function startGuard(): ChildProcess {
  const child = spawn('/bin/bash', ['-c', script], { cwd: '/', stdio: ['pipe', 'ignore', 'ignore'], detached: true })
  const forget = () => {
    if (guard !== child) return
    guard = undefined
    told = '' // the next one must hear of the sessions that are still there
  }
  child.on('error', forget)
  child.on('exit', forget)
  child.stdin.on('error', forget)
  child.unref()
  return child
}
