import { user } from './library'

const RegisterClipboardFormatW = user<(name: string) => number>('uint32 RegisterClipboardFormatW(str16 name)')
const IsClipboardFormatAvailable = user<(format: number) => boolean>('bool IsClipboardFormatAvailable(uint32 format)')

/** Password managers put these beside what they copy, so that nothing keeps it. */
const marks = ['ExcludeClipboardContentFromMonitorProcessing', 'Clipboard Viewer Ignore']

export const isSecretCopied = (): boolean =>
  marks.some(mark => IsClipboardFormatAvailable(RegisterClipboardFormatW(mark)))
