import { spawn } from 'node:child_process'
import type { Off } from '../api'
import type { Bus, Remote } from './bus'

interface Keeper extends Remote {
  /** Arguments of "Inhibit" and their signature. */
  arguments(program: string, reason: string): [string, ...unknown[]]
  release: string
}

// Who suspends an idle computer differs from desktop to desktop. All of them forget the wish when our line ends.
const keepers: Keeper[] = [
  {
    service: 'org.gnome.SessionManager',
    path: '/org/gnome/SessionManager',
    interface: 'org.gnome.SessionManager',
    arguments: (program, reason) => ['susu', program, 0, reason, 4], // 4: no suspending; the display may go dark
    release: 'Uninhibit',
  },
  {
    service: 'org.freedesktop.PowerManagement',
    path: '/org/freedesktop/PowerManagement/Inhibit',
    interface: 'org.freedesktop.PowerManagement.Inhibit',
    arguments: (program, reason) => ['ss', program, reason],
    release: 'UnInhibit',
  },
]

/** Keeps the computer from falling asleep by itself until the answered function is called. */
export function keepAwake(bus: Bus | null, program: string, reason: string): Off {
  const released = askDesktop(bus, program, reason).then(release => release ?? askSystem(program, reason))
  return () => void released.then(release => release())
}

async function askDesktop(bus: Bus | null, program: string, reason: string): Promise<Off | null> {
  for (const keeper of keepers) {
    const ticket = await bus?.call<number>(keeper, 'Inhibit', ...keeper.arguments(program, reason)).catch(() => null)
    if (ticket != null) return () => void bus?.call(keeper, keeper.release, 'u', ticket).catch(() => {})
  }
  return null
}

/** For sessions without a desktop that listens. The helper ends with its input, so also when we crash. */
function askSystem(program: string, reason: string): Off {
  const about = ['--what=idle', `--who=${program}`, `--why=${reason}`]
  const holder = spawn('systemd-inhibit', [...about, 'cat'], { stdio: ['pipe', 'ignore', 'ignore'] })
  holder.on('error', () => {}) // a system without it
  return () => holder.stdin.end()
}
