import { bytesAt, type Handle, library, type Out } from './library'

const version = library('version.dll')
const GetFileVersionInfoSizeW = version<(path: string, zero: null) => number>(
  'uint32 GetFileVersionInfoSizeW(str16 path, void *zero)',
)
const GetFileVersionInfoW = version<(path: string, zero: number, size: number, data: Buffer) => boolean>(
  'bool GetFileVersionInfoW(str16 path, uint32 zero, uint32 size, _Out_ uint8 *data)',
)
const VerQueryValueW = version<(data: Buffer, name: string, value: Out<Handle>, length: Out<number>) => boolean>(
  'bool VerQueryValueW(uint8 *data, str16 name, _Out_ intptr *value, _Out_ uint32 *length)',
)

/** What a program calls itself, in the first language that it has. Empty when its file does not tell. */
export function descriptionOf(path: string): string {
  const data = Buffer.alloc(GetFileVersionInfoSizeW(path, null))
  if (data.length === 0 || !GetFileVersionInfoW(path, 0, data.length, data)) return ''
  const languages = valueIn(data, '\\VarFileInfo\\Translation', 1)
  if (languages.length < 4) return ''
  const part = [0, 2].map(at => languages.readUInt16LE(at).toString(16).padStart(4, '0')).join('')
  const text = valueIn(data, `\\StringFileInfo\\${part}\\FileDescription`, 2)
  return text.toString('utf16le').replace(/\0.*$/s, '').trim()
}

/** `unit`: bytes for each of what the length counts. */
function valueIn(data: Buffer, name: string, unit: number): Buffer {
  const [value, length]: [Out<Handle>, Out<number>] = [[0], [0]]
  return VerQueryValueW(data, name, value, length) ? bytesAt(value[0], length[0] * unit) : Buffer.alloc(0)
}
