import { translate } from '../../shared/texts/translate'

/** What the model is told of a failure: the system's code, unless the message begins with it, and the message. */
export function failureText(error: unknown): string {
  const { code, syscall, path, message = String(error) } = error as NodeJS.ErrnoException
  // Windows names another reason when the open file lies in a folder that is to be moved.
  const isHeld = code === 'EBUSY' || (code === 'EPERM' && syscall === 'rename')
  if (isHeld && path && process.platform === 'win32') {
    return translate('{0} 正在别的程序里打开着，现在动不了。请用户先在那里关掉它，再试', path)
  }
  return !code || message.startsWith(code) ? message : `${code}: ${message}`
}
