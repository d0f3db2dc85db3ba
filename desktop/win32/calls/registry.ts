import { library, type Out, textIn } from './library'

const advapi = library('advapi32.dll')
const RegGetValueW = advapi<
  (
    root: number,
    path: string,
    name: string,
    kinds: number,
    kind: Out<number>,
    data: Buffer,
    size: Out<number>,
  ) => number
>(
  'int32 RegGetValueW(intptr root, str16 path, str16 name, uint32 kinds, _Out_ uint32 *kind, _Out_ uint8 *data, _Inout_ uint32 *size)',
)
const RegSetKeyValueW = advapi<
  (root: number, path: string, name: string, kind: number, data: Buffer, size: number) => number
>('int32 RegSetKeyValueW(intptr root, str16 path, str16 name, uint32 kind, uint8 *data, uint32 size)')

const currentUser = -0x7fffffff
const any = 0xffff
const [text, number] = [1, 4]

/** A text or number of the user's settings; null when it is not there. */
export function readSetting(path: string, name: string): string | number | null {
  const data = Buffer.alloc(16_384)
  const [kind, size]: Out<number>[] = [[0], [data.length]]
  if (!kind || !size || RegGetValueW(currentUser, path, name, any, kind, data, size) !== 0) return null
  if (kind[0] === number) return data.readUInt32LE()
  return textIn(data.subarray(0, size[0]))
}

/** Answers whether Windows took it. */
export function writeSetting(path: string, name: string, value: string): boolean {
  const data = Buffer.from(`${value}\0`, 'utf16le')
  return RegSetKeyValueW(currentUser, path, name, text, data, data.length) === 0
}
