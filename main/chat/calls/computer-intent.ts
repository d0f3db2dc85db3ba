import { anyWord } from '../../../shared/basics/any-of'

/** The user speaks of their computer, its programs or its screen. */
export const computerIntentPattern = anyWord(
  'screen, window, app, program, dark mode, calculator, notepad, 桌面, 屏幕, 窗口, 软件, 程序, 打开, 微信, 记事本',
)
