import { type Handle, kernel, type Out, sure } from './library'

const OpenProcess = kernel<(rights: number, inherit: boolean, id: number) => Handle>(
  'intptr OpenProcess(uint32 rights, bool inherit, uint32 id)',
)
const CloseHandle = kernel<(handle: Handle) => boolean>('bool CloseHandle(intptr handle)')
const QueryFullProcessImageNameW = kernel<(process: Handle, how: number, path: Buffer, size: Out<number>) => boolean>(
  'bool QueryFullProcessImageNameW(intptr process, uint32 how, _Out_ uint8 *path, _Inout_ uint32 *size)',
)
const CreateJobObjectW = kernel<(security: null, name: null) => Handle>(
  'intptr CreateJobObjectW(void *security, void *name)',
)
const SetInformationJobObject = kernel<(job: Handle, kind: number, limits: Buffer, size: number) => boolean>(
  'bool SetInformationJobObject(intptr job, int kind, uint8 *limits, uint32 size)',
)
const AssignProcessToJobObject = kernel<(job: Handle, process: Handle) => boolean>(
  'bool AssignProcessToJobObject(intptr job, intptr process)',
)
const TerminateJobObject = kernel<(job: Handle, code: number) => boolean>(
  'bool TerminateJobObject(intptr job, uint32 code)',
)

const rights = { terminate: 1, setQuota: 0x100, askLittle: 0x1000 }
const limitsOfJob = 9
const endWithLastHandle = 0x2000

/** What `look` answers about a process; null when it has gone, or belongs to somebody else. */
function ask<T>(id: number, right: number, look: (process: Handle) => T): T | null {
  const process = OpenProcess(right, false, id)
  if (!process) return null
  try {
    return look(process)
  } finally {
    CloseHandle(process)
  }
}

/** The path of its program; empty when Windows does not tell. */
export function programOf(id: number): string {
  const path = Buffer.alloc(64 * 1024)
  const size: Out<number> = [path.length / 2]
  const found = ask(id, rights.askLittle, process => QueryFullProcessImageNameW(process, 0, path, size))
  return found ? path.toString('utf16le', 0, size[0] * 2) : ''
}

/** Ends with all that it starts: when told to, and when this process ends, however that happens. */
export interface Guarded {
  end(): void
}

/** Null when the process has ended already. What it started before this call is not included. */
export function guard(id: number): Guarded | null {
  const job = sure(CreateJobObjectW(null, null), 'CreateJobObject')
  const limits = Buffer.alloc(144) // JOBOBJECT_EXTENDED_LIMIT_INFORMATION
  limits.writeUInt32LE(endWithLastHandle, 16)
  SetInformationJobObject(job, limitsOfJob, limits, limits.length)
  const held = ask(id, rights.setQuota | rights.terminate, process => AssignProcessToJobObject(job, process))
  let open = true
  const end = () => {
    if (open) TerminateJobObject(job, 1)
    if (open) CloseHandle(job)
    open = false
  }
  if (!held) end()
  return held ? { end } : null
}
