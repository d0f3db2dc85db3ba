import { decodeOlder, looksBinary } from '../../shared/formats/older-encoding'
import { translate } from '../../shared/texts/translate'

/** Fails for what is no text. With `isCut` the bytes may end inside a letter. */
export function decodeText(bytes: Uint8Array, isCut = false): string {
  if (looksBinary(bytes)) throw new Error(translate('这看起来是二进制文件，暂不支持'))
  return decodeOlder(bytes, isCut)
}

/** A notebook as text: what was written between the code, and the code in fences. Undefined when it is none. */
export function notebookText(bytes: Uint8Array): string | undefined {
  try {
    const { cells }: { cells: { cell_type?: string; source?: string | string[] }[] } = JSON.parse(decodeText(bytes))
    return cells
      .map(({ cell_type, source = '' }) => {
        const written = Array.isArray(source) ? source.join('') : source
        return cell_type === 'code' ? `\`\`\`python\n${written}\n\`\`\`` : written
      })
      .join('\n\n')
  } catch {
    return undefined
  }
}
