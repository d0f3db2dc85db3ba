import { fileKind } from '../../../shared/formats/file-kinds'

/** The extension of an address or file name in lower case; empty when it has none. */
export function urlExt(address: string): string {
  if (/^data:/i.test(address)) return ''
  return address.match(/^[^?#]*\.([^./?#]+)(?:[?#]|$)/)?.[1]?.toLowerCase() ?? ''
}

/** Whether the page itself can play a medium; other formats open in the system's player. */
export function isPlayableInPage(address: string): boolean {
  const extension = urlExt(address)
  const kind = fileKind(extension)
  return extension === '' || kind === 'video' || kind === 'audio'
}

/** The file's name at the end of an address; empty when the address is the file itself. */
export function fileNameOfUrl(address: string): string {
  if (/^data:/i.test(address)) return ''
  const name =
    address
      .replace(/[?#].*$/s, '')
      .split('/')
      .pop() ?? ''
  try {
    return decodeURIComponent(name)
  } catch {
    return name // a stray per cent sign is no reason to have no name
  }
}
