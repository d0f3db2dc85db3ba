import koffi from 'koffi'
import type { HeldProcess } from '../../system/system'
import { type Handle, kernel, lastError, library, type Out, succeeded, sure } from './library'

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
const QueryInformationJobObject = kernel<
  (job: Handle, kind: number, answer: Buffer, size: number, used: null) => boolean
>('bool QueryInformationJobObject(intptr job, int kind, _Out_ uint8 *answer, uint32 size, void *used)')
const AssignProcessToJobObject = kernel<(job: Handle, process: Handle) => boolean>(
  'bool AssignProcessToJobObject(intptr job, intptr process)',
)
const TerminateJobObject = kernel<(job: Handle, code: number) => boolean>(
  'bool TerminateJobObject(intptr job, uint32 code)',
)

const rights = { terminate: 1, readMemory: 0x10, setQuota: 0x100, askAll: 0x400, askLittle: 0x1000 }
const [countsOfJob, limitsOfJob] = [1, 9]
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

const NtQueryInformationProcess = library('ntdll.dll')<
  (process: Handle, what: number, answer: Buffer, size: number, used: null) => number
>('int32 NtQueryInformationProcess(intptr process, int what, _Out_ uint8 *answer, uint32 size, void *used)')
const ReadProcessMemory = kernel<(process: Handle, at: bigint, bytes: Buffer, size: number, used: null) => boolean>(
  'bool ReadProcessMemory(intptr process, int64 at, _Out_ uint8 *bytes, size_t size, void *used)',
)

/** Empty when Windows does not tell. */
export function commandLineOf(id: number): string {
  const look = (process: Handle) => {
    const read = (at: bigint, size: number) => {
      const bytes = Buffer.alloc(size)
      sure(ReadProcessMemory(process, at, bytes, size, null))
      return bytes
    }
    // The command line lies in the process itself, among what it was started with.
    const about = Buffer.alloc(48) // PROCESS_BASIC_INFORMATION
    succeeded(NtQueryInformationProcess(process, 0, about, about.length, null))
    const started = read(about.readBigInt64LE(8) + 0x20n, 8).readBigInt64LE()
    const text = read(started + 0x70n, 16)
    return read(text.readBigInt64LE(8), text.readUInt16LE()).toString('utf16le')
  }
  try {
    return ask(id, rights.askAll | rights.readMemory, look) ?? ''
  } catch {
    return ''
  }
}

/** The path of its program; empty when Windows does not tell. */
export function programOf(id: number): string {
  const path = Buffer.alloc(64 * 1024)
  const size: Out<number> = [path.length / 2]
  const found = ask(id, rights.askLittle, process => QueryFullProcessImageNameW(process, 0, path, size))
  return found ? path.toString('utf16le', 0, size[0] * 2) : ''
}

/**
 * Has a process end with all that it starts, also when ours is killed: Windows ends them when nobody holds their job any
 * more. Null when it has ended already.
 */
export function hold(id: number): HeldProcess | null {
  const job = sure(CreateJobObjectW(null, null), 'CreateJobObject')
  const limits = Buffer.alloc(144) // JOBOBJECT_EXTENDED_LIMIT_INFORMATION
  limits.writeUInt32LE(endWithLastHandle, 16)
  SetInformationJobObject(job, limitsOfJob, limits, limits.length)
  let open = true
  const letGo = () => {
    if (open) CloseHandle(job)
    open = false
  }
  const take = (one: number) =>
    ask(one, rights.setQuota | rights.terminate, process => AssignProcessToJobObject(job, process))
  if (!take(id)) {
    letGo()
    return null
  }
  // It has run for a moment, and may have started others. Those that are not held yet can start more meanwhile.
  const known = new Set<number>()
  for (let more = startedBy(id); more.length > 0; more = startedBy(id).filter(one => !known.has(one))) {
    for (const one of more) {
      known.add(one)
      take(one)
    }
  }
  return {
    end() {
      if (open) TerminateJobObject(job, 1)
      letGo()
    },
    forgetIfEnded() {
      const counts = Buffer.alloc(48) // JOBOBJECT_BASIC_ACCOUNTING_INFORMATION
      const known = open && QueryInformationJobObject(job, countsOfJob, counts, counts.length, null)
      if (known && counts.readUInt32LE(40) === 0) letGo()
    },
  }
}

// Whose a process is

koffi.struct('PROCESSENTRY32W', {
  size: 'uint32',
  uses: 'uint32',
  id: 'uint32',
  heap: 'uintptr',
  module: 'uint32',
  threads: 'uint32',
  parent: 'uint32',
  priority: 'int32',
  flags: 'uint32',
  file: koffi.array('char16', 260),
})
interface Entry {
  id: number
  parent: number
  /** Its program's name, without the folder. */
  file: string
}
const CreateToolhelp32Snapshot = kernel<(what: number, process: number) => Handle>(
  'intptr CreateToolhelp32Snapshot(uint32 what, uint32 process)',
)
const [Process32FirstW, Process32NextW] = [
  kernel<(list: Handle, entry: object) => boolean>('bool Process32FirstW(intptr list, _Inout_ PROCESSENTRY32W *entry)'),
  kernel<(list: Handle, entry: object) => boolean>('bool Process32NextW(intptr list, _Inout_ PROCESSENTRY32W *entry)'),
]
const advapi = library('advapi32.dll')
const OpenProcessToken = advapi<(process: Handle, right: number, token: Out<Handle>) => boolean>(
  'bool OpenProcessToken(intptr process, uint32 right, _Out_ intptr *token)',
)
const GetTokenInformation = advapi<
  (token: Handle, what: number, data: Buffer, size: number, used: Out<number>) => boolean
>('bool GetTokenInformation(intptr token, int what, _Out_ uint8 *data, uint32 size, _Out_ uint32 *used)')

/** All processes that run now. */
export function processes(): Entry[] {
  const list = CreateToolhelp32Snapshot(2, 0)
  const found: Entry[] = []
  const none = { uses: 0, id: 0, heap: 0, module: 0, threads: 0, parent: 0, priority: 0, flags: 0, file: '' }
  const entry = { size: koffi.sizeof('PROCESSENTRY32W'), ...none }
  for (let more = Process32FirstW(list, entry); more; more = Process32NextW(list, entry)) {
    found.push({ id: entry.id, parent: entry.parent, file: entry.file })
  }
  CloseHandle(list)
  return found
}

const GetProcessTimes = kernel<
  (process: Handle, began: Out<bigint>, ended: Out<bigint>, forSystem: Out<bigint>, forItself: Out<bigint>) => boolean
>(
  'bool GetProcessTimes(intptr process, _Out_ int64 *began, _Out_ int64 *ended, _Out_ int64 *forSystem, _Out_ int64 *forItself)',
)

/** When a process began. Null when Windows does not tell. */
function beganAt(id: number): bigint | null {
  const began: Out<bigint> = [0n]
  return ask(id, rights.askLittle, process => GetProcessTimes(process, began, [0n], [0n], [0n])) ? began[0] : null
}

/** What a process has started, and those in turn, as far as they run. */
function startedBy(id: number): number[] {
  const all = processes()
  const found = [id]
  for (const parent of found) {
    const began = beganAt(parent)
    for (const entry of all) {
      if (entry.parent !== parent || found.includes(entry.id)) continue
      // Numbers are used again. An older process is the child of an earlier one with this number.
      const since = beganAt(entry.id)
      if (began !== null && since !== null && since >= began) found.push(entry.id)
    }
  }
  return found.slice(1)
}

/** What is told of a process's user and rights; null when Windows does not tell. It begins with a pointer to the rest. */
function tokenOf(id: number, what: number): Buffer | null {
  return ask(id, rights.askLittle, process => {
    const token: Out<Handle> = [0]
    if (!OpenProcessToken(process, 8, token)) return null
    const [data, used]: [Buffer, Out<number>] = [Buffer.alloc(256), [0]]
    const known = GetTokenInformation(token[0], what, data, data.length, used)
    CloseHandle(token[0])
    return known ? data.subarray(16, used[0]) : null
  })
}

/** The number of the user that a process runs as. */
export const userOf = (id: number): string | null => tokenOf(id, 1)?.toString('hex') ?? null

/** What a process may do to others: only to those that don't stand higher. Endless for those that tell nothing. */
export const rankOf = (id: number): number => tokenOf(id, 25)?.readUInt32LE(8) ?? Number.POSITIVE_INFINITY
export const rankOfAdministrators = 0x3000

const CreateMutexW = kernel<(security: null, own: boolean, name: string) => Handle>(
  'intptr CreateMutexW(void *security, bool own, str16 name)',
)
const alreadyThere = 183

/** Takes a name among all programs until the process ends. Answers false when another one has it. */
export function takeName(name: string): boolean {
  const mutex = CreateMutexW(null, false, `Global\\${name}`)
  const taken = mutex !== 0 && lastError() !== alreadyThere
  if (mutex && !taken) CloseHandle(mutex)
  return taken
}
