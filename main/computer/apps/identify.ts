import type { HelperWindow } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import { posesAsWindows } from './places'

/** The app that a window belongs to. */
export interface AppIdentity {
  /**
   * What grants go by: the program's file on Windows, the window's class elsewhere. "tavrin" is this program, "shell" the
   * desktop and taskbar, "switcher" the view of all windows, "run" the Run dialog, "macros" where office programs are
   * programmed.
   */
  key: string
  name: string
  /** May be empty. */
  exe: string
}

const shellClasses = [
  'Shell_TrayWnd',
  'Shell_SecondaryTrayWnd',
  'Progman',
  'WorkerW',
  'NotifyIconOverflowWindow',
  'TopLevelWindowForOverflowXamlIsland',
  'Shell_InputSwitchTopLevelWindow',
]
const switcherClasses = [
  'XamlExplorerHostIslandWindow',
  'MultitaskingViewFrame',
  'TaskSwitcherWnd',
  'TaskSwitcherOverlayWnd',
  'TaskListThumbnailWnd',
  'ForegroundStaging',
]
const runTitle =
  /^(运行|運行|執行|Run|実行|ファイル名を指定して実行|실행|Ausführen|Exécuter|Ejecutar|Esegui|Executar|Выполнить|Виконати|Uruchamianie|Uitvoeren|Çalıştır|Kör|Kør|Kjør|Suorita|Spustit|Spustiť|Futtatás|Executare|Εκτέλεση|Chạy|เรียกใช้|تشغيل|הפעלה)$/

export function identifyApp(win: HelperWindow, onWindows: boolean, ownProcesses: number[]): AppIdentity {
  const { pid, exe } = win
  if (ownProcesses.includes(pid)) return { key: 'tavrin', name: 'Tavrin', exe: '' }
  const file = programFile(exe)
  if (win.cls === 'wndclass_desked_gsk' || /(Libre|Open)Office Basic$/.test(win.title)) {
    return { key: 'macros', name: win.title.trim(), exe }
  }
  if (!onWindows) {
    const name = win.cls.trim() || file
    // Any program may call itself "Shell", and must not get what the desktop may for it.
    const key = /^(shell|switcher|)$/i.test(name) ? `pid:${pid}` : name.toLowerCase()
    return { key, name: name || '?', exe }
  }
  if (posesAsWindows(exe, file)) return { key: exe.toLowerCase(), name: exe, exe }
  if (file === 'explorer.exe') return { ...partOfExplorer(win), exe }
  return { key: file || `pid:${pid}`, name: win.desc.trim() || withoutExe(file), exe }
}

/** One program draws the desktop, the taskbar, the folders and more. */
function partOfExplorer({ cls, title }: HelperWindow) {
  if (shellClasses.includes(cls)) return { key: 'shell', name: translate('Windows 桌面和任务栏') }
  if (switcherClasses.includes(cls)) return { key: 'switcher', name: translate('Windows 窗口切换') }
  if (cls === '#32770' && runTitle.test(title.trim())) return { key: 'run', name: translate('「运行」对话框') }
  return { key: 'explorer.exe', name: translate('文件资源管理器') }
}

export function programFile(path: string): string {
  return path.replace(/^.*[/\\]/, '').toLowerCase()
}

export function withoutExe(name: string): string {
  return name.toLowerCase().replace(/\.exe$/, '')
}
