export interface KnownApp {
  /** What people call it. */
  name: RegExp
  /** The programs that count as this one app. */
  programs: [string, ...string[]]
  /** How Windows starts one of its own. */
  start?: string
  /** As the menus of Linux sort programs. */
  kind?: string
}

/** The first match wins, so longer names stand before those that they contain. */
export const knownApps: KnownApp[] = [
  { name: /记事本|notepad/i, programs: ['notepad.exe'], start: 'notepad.exe', kind: 'TextEditor' },
  {
    name: /计算器|calculator|\bcalc\b/i,
    programs: ['calculatorapp.exe', 'calculator.exe', 'calc.exe', 'win32calc.exe'],
    start: 'calc.exe',
    kind: 'Calculator',
  },
  {
    name: /画图|\bpaint\b|mspaint/i,
    programs: ['mspaint.exe', 'paintapp.exe'],
    start: 'mspaint.exe',
    kind: 'Graphics',
  },
  {
    name: /资源管理器|文件管理|explorer|此电脑|我的电脑/i,
    programs: ['explorer.exe'],
    start: 'explorer.exe',
    kind: 'FileManager',
  },
  { name: /企业微信|wxwork|wecom/i, programs: ['wxwork.exe'], kind: 'InstantMessaging' },
  { name: /微信|wechat|weixin/i, programs: ['weixin.exe', 'wechat.exe', 'wechatappex.exe'], kind: 'InstantMessaging' },
  { name: /qq音乐|qqmusic/i, programs: ['qqmusic.exe'], kind: 'Audio' },
  { name: /^qq$/i, programs: ['qq.exe', 'qqnt.exe'], kind: 'InstantMessaging' },
  { name: /钉钉|dingtalk/i, programs: ['dingtalk.exe'], kind: 'InstantMessaging' },
  { name: /飞书|feishu|\blark\b/i, programs: ['feishu.exe', 'lark.exe'], kind: 'InstantMessaging' },
  { name: /excel|表格/i, programs: ['excel.exe', 'et.exe'], kind: 'Spreadsheet' },
  { name: /\bword\b/i, programs: ['winword.exe'], kind: 'WordProcessor' },
  { name: /powerpoint|\bppt\b/i, programs: ['powerpnt.exe', 'wpp.exe'], kind: 'Presentation' },
  { name: /wps/i, programs: ['wps.exe', 'et.exe', 'wpp.exe', 'wpsoffice.exe'], kind: 'Office' },
  { name: /outlook/i, programs: ['outlook.exe', 'olk.exe'], kind: 'Email' },
  { name: /网易云|cloudmusic/i, programs: ['cloudmusic.exe'], kind: 'Audio' },
  { name: /剪映|capcut|jianying/i, programs: ['jianyingpro.exe', 'capcut.exe'], kind: 'Video' },
  { name: /photoshop/i, programs: ['photoshop.exe'], kind: 'Graphics' },
  {
    name: /系统设置|^设置$|windows settings/i,
    programs: ['systemsettings.exe'],
    start: 'ms-settings:',
    kind: 'Settings',
  },
  { name: /任务管理器|task ?manager/i, programs: ['taskmgr.exe'], start: 'taskmgr.exe', kind: 'Monitor' },
  { name: /控制面板|control panel/i, programs: ['control.exe'], start: 'control.exe' },
  {
    name: /命令提示符|\bcmd\b/i,
    programs: ['cmd.exe', 'windowsterminal.exe', 'openconsole.exe'],
    start: 'cmd.exe',
    kind: 'TerminalEmulator',
  },
  {
    name: /终端|terminal|powershell/i,
    programs: ['windowsterminal.exe', 'powershell.exe', 'pwsh.exe'],
    kind: 'TerminalEmulator',
  },
  { name: /vs ?code|visual studio code/i, programs: ['code.exe'], kind: 'Development' },
  { name: /谷歌浏览器|chrome/i, programs: ['chrome.exe'], kind: 'WebBrowser' },
  { name: /\bedge\b/i, programs: ['msedge.exe'], kind: 'WebBrowser' },
  { name: /火狐|firefox/i, programs: ['firefox.exe'], kind: 'WebBrowser' },
  { name: /照片|photos/i, programs: ['photos.exe', 'microsoft.photos.exe'], kind: 'Graphics' },
  { name: /截图工具|snipping/i, programs: ['snippingtool.exe', 'screensketch.exe'], start: 'snippingtool.exe' },
  {
    name: /libreoffice/i, // on Linux, each kind of document has a window class of its own
    programs: [
      'libreoffice-startcenter',
      'libreoffice-writer',
      'libreoffice-calc',
      'libreoffice-impress',
      'libreoffice-draw',
      'soffice',
    ],
  },
]

/** Every app key that counts as this app. By its name only when that is all of it: "Stock Terminal" is no terminal. */
export function appKeysFor(key: string, name: string): string[] {
  const isNamed = (app: KnownApp) => app.name.exec(name)?.[0] === name.trim()
  const known = knownApps.find(app => app.programs.includes(key)) ?? knownApps.find(isNamed)
  return [...new Set([key, ...(known?.programs ?? [])])]
}
