import { kernel, shell, user } from './library'
import { writeSetting } from './registry'

const SetCurrentProcessExplicitAppUserModelID = shell<(id: string) => number>(
  'int32 SetCurrentProcessExplicitAppUserModelID(str16 id)',
)
const SetThreadExecutionState = kernel<(state: number) => number>('uint32 SetThreadExecutionState(uint32 state)')
const AllowSetForegroundWindow = user<(process: number) => boolean>('bool AllowSetForegroundWindow(uint32 process)')

/** What Windows calls the program in its notices and settings, instead of the one that runs it. */
export function nameProgram({ appId, name, icon }: { appId: string; name: string; icon: string }): void {
  SetCurrentProcessExplicitAppUserModelID(appId)
  const entry = `Software\\Classes\\AppUserModelId\\${appId}`
  writeSetting(entry, 'DisplayName', name)
  writeSetting(entry, 'IconUri', icon)
}

const [untilFurtherNotice, system] = [0x80000000, 1]

/** Keeps the computer from falling asleep; the display still may. For the thread that calls, and as long as it lives. */
export const stayAwake = (awake: boolean): number =>
  SetThreadExecutionState(awake ? untilFurtherNotice | system : untilFurtherNotice)

/** Lets other programs take the user's attention, which this one has just got by being started. */
export const letOthersToFront = (): boolean => AllowSetForegroundWindow(0xffffffff)
