/** The user speaks of their computer, its programs or its screen. */
export const computerIntentPattern = new RegExp(
  [
    '(电脑|手提|笔记本)[上里]|桌面上|屏幕|壁纸|音量|深色模式|蓝牙|(操作|控制|用|动)(一下)?(我的)?电脑',
    '(打开|启动|切换到|关掉|关闭)(一下)?(我的)?.{0,10}(软件|应用|程序|窗口|app)',
    '(打开|启动|关掉|关闭)(一下)?\\s?[a-z][a-z ]{3,}(?![a-z .]*\\.)',
    '帮我[在用去].{0,12}(软件|应用|程序|窗口|客户端)里',
    '记事本|计算器|画图|资源管理器|文件夹窗口|微信|钉钉|飞书|网易云|剪映|控制面板|任务栏|开始菜单|系统设置|photoshop',
    String.raw`\b(qq|wps|excel|(?<=(?:in|open|microsoft) )word|powerpoint|outlook|notepad|calculator|explorer|computer|desktop|screen|laptop|dark mode|wallpaper|bluetooth|volume|spotify|slack)\b`,
    String.raw`\b(open|launch|start) (up )?(libreoffice|gimp|inkscape|blender|audacity|vlc|steam|discord|telegram|zoom|firefox|chrome)\b`,
    String.raw`\b(open|use|click in) (the )?(app|application|program|window)\b`,
    String.raw`\b(press|click|type|fill in|enter)\b.{0,60}\b(the|my|that) ([\w-]+ ){0,3}(window|dialog)\b`,
  ].join('|'),
  'i',
)
