import { library, type Out } from './library'

const GetExtendedTcpTable = library('iphlpapi.dll')<
  (table: Buffer, size: Out<number>, sorted: boolean, family: number, kind: number, reserved: number) => number
>(
  'uint32 GetExtendedTcpTable(_Out_ uint8 *table, _Inout_ uint32 *size, bool sorted, uint32 family, int kind, uint32 reserved)',
)

const internet = 2
const withProcesses = 5
const tooSmall = 122
const line = 24

export interface End {
  /** As "127.0.0.1". */
  address: string
  port: number
}

/** The process that has the first end of a connection within this computer; null without any. */
export function holderOf(end: End, other: End): number | null {
  const size: Out<number> = [64 * 1024]
  let table = Buffer.alloc(size[0])
  // The table may have grown since it was asked for its size.
  while (GetExtendedTcpTable(table, size, false, internet, withProcesses, 0) === tooSmall) {
    size[0] += 4096
    table = Buffer.alloc(size[0])
  }
  const [first, second] = [bytesOf(end), bytesOf(other)]
  const has = (at: number, bytes: Buffer) => table.subarray(at, at + bytes.length).equals(bytes)
  const last = 4 + line * table.readUInt32LE()
  for (let at = 4; at < last; at += line) {
    if (has(at + 4, first) && has(at + 12, second)) return table.readUInt32LE(at + 20)
  }
  return null
}

/** As the table has it. Of the four bytes that a port takes there, the last two mean nothing. */
function bytesOf({ address, port }: End): Buffer {
  return Buffer.from([...address.split('.').map(Number), port >> 8, port & 0xff])
}
