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

/** The process that has the connection between two ports of this computer, and is at the first one; null without any. */
export function holderOf(port: number, otherPort: number): number | null {
  const size: Out<number> = [64 * 1024]
  let table = Buffer.alloc(size[0])
  // The table may have grown since it was asked for its size.
  while (GetExtendedTcpTable(table, size, false, internet, withProcesses, 0) === tooSmall) {
    size[0] += 4096
    table = Buffer.alloc(size[0])
  }
  const end = 4 + line * table.readUInt32LE()
  for (let at = 4; at < end; at += line) {
    if (table.readUInt16BE(at + 8) === port && table.readUInt16BE(at + 16) === otherPort)
      return table.readUInt32LE(at + 20)
  }
  return null
}
