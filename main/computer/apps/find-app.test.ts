/*
 * Checks how a spoken name leads to an app and which windows a grant covers. The Windows cases
 * match names against invented open windows and a start menu of empty shortcut files, the Linux
 * ones against desktop entries written during the test. Both kinds of files lie in one temporary
 * folder, which is removed at the end. The last two tests leave the search aside and ask `Apps`
 * directly what tier a window gets.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { windowOf } from '../computer.fixture'
import { newSession } from '../session'
import { Apps } from './apps'
import { DesktopEntries } from './desktop-entries'
import { findApp, standIns } from './find-app'
import { appKeysFor } from './known-apps'
import { StartMenu } from './start-menu'

const appData = mkdtempSync(join(tmpdir(), 'start-menu-'))
afterAll(() => rmSync(appData, { recursive: true }))
// The depth and the ending matter: a shortcut three folders down is found, even with ".LNK", while
// "Deep", four folders down, must not be.
for (const shortcut of ['Budget.lnk', 'a/b/c/Photo Lab.LNK', 'a/b/c/d/Deep.lnk']) {
  const path = join(appData, 'Microsoft/Windows/Start Menu/Programs', shortcut)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, '')
}
/**
 * The files are empty, so the target is made up from the file name: "Photo Lab.LNK" gives
 * "C:\Photo Lab.exe", hence the key "photo lab.exe".
 */
const startMenu = new StartMenu({ readShortcut: async path => `C:\\${basename(path).slice(0, -4)}.exe` }, appData)
const appsOn = (windows: boolean) =>
  new Apps(windows, { ownProcesses: () => [7] }, () => [{ key: 'weixin.exe', name: '微信', tier: 'full' }])
const running = appsOn(true).groupWindowsByApp([
  windowOf('weixin', 0, { desc: '微信' }),
  windowOf('wxwork', 0, { desc: 'WeCom' }),
  windowOf('qqmusic'),
  windowOf('qqnt'),
  windowOf('sheets', 0, { title: 'Budget 2026 - Sums' }),
  windowOf('chrome', 0, { pid: 7 }),
])

// The title becomes "budget2026sums". It ends with "sums", which counts as the app's name, but
// merely contains "2026", which is enough only because nothing fits better. "6" is too short for a
// title match, and " . " is empty once its separators are gone.
test.each([
  ['企业微信', 'wxwork.exe'],
  ['QQ', 'qqnt.exe'],
  ['qq音乐', 'qqmusic.exe'],
  ['2026', 'sheets.exe'],
  ['sums', 'sheets.exe'],
  ['budget', 'budget.exe'], // a document of that name is no obstacle
  ['photo-lab', 'photo lab.exe'],
  ['设置', 'systemsettings.exe'],
  ['deep', undefined],
  ['chrome', undefined], // it draws our own windows
  ['6', undefined],
  [' . ', undefined],
])('"%s" means %s', async (name, key) => expect((await findApp(name, running, startMenu))?.key).toBe(key))

test('on Linux a program is found by its name in any language, with what starts it', async () => {
  const folder = join(appData, 'share/applications')
  mkdirSync(folder, { recursive: true })
  const entry = (name: string, ...lines: string[]) =>
    writeFileSync(join(folder, `${name}.desktop`), ['[Desktop Entry]', 'Type=Application', ...lines].join('\n'))
  // Without StartupWMClass the file name is the key. "%%" must become "%", "%U" must vanish, and
  // the Exec of the second group must not replace the first.
  entry(
    'org.sums',
    'Name=Sums',
    'Name[zh_CN]=计算器',
    'Exec="/opt/my sums/run" --at=5%% %U',
    '[Desktop Action new]',
    'Exec=no',
  )
  entry('office-cells', 'Name=Office Cells', 'Exec=office --cells %F', 'StartupWMClass=Office-Cells')
  entry('office-words', 'Name=Office Words', 'Exec=office --words %F')
  entry(
    'easel',
    'Name=Easel',
    'Name[zh_CN]=画架',
    'GenericName[de]=Malprogramm',
    'Categories=GTK;Graphics;',
    'Exec=easel',
  )
  // Hidden and terminal programs are left out, so "Loom" can only come from the entry further
  // down.
  entry('secret', 'Name=Secret', 'NoDisplay=true', 'Exec=secret')
  entry('a-shell', 'Name=Loom', 'Terminal=true', 'Exec=loom -nw')
  // Unescaping takes two rounds: doubled backslashes are halved first, then the quoted word loses
  // its own. The Lithuanian name is there for "dim", which is inside "Audimo" but must not match a
  // part of it.
  entry(
    'loom',
    'Name=Loom',
    'GenericName=Weaver',
    'Name[lt]=Audimo programa',
    String.raw`Exec=sh -c "loom \\"\\$@\\"" "%F"`,
  )
  entry('weaver-settings', 'Name=Weaver Settings', 'Exec=settings')
  const entries = new DesktopEntries([join(appData, 'share')])
  const found = (name: string) => findApp(name, [], entries)
  expect(await found('计算器')).toMatchObject({ key: 'org.sums', launch: '/opt/my sums/run', args: ['--at=5%'] })
  expect(await found('office words')).toMatchObject({ key: 'office-words', launch: 'office', args: ['--words'] })
  // Written after `entries` was made, yet it counts, since each search reads the folder again.
  // "word" begins a word in "Office Words" but is only inside "Password", so the former wins.
  entry('calculus', 'Name=Password Vault', 'Exec=vault')
  expect(await found('word')).toMatchObject({ name: 'Office Words' })
  expect(await found('cells')).toMatchObject({ key: 'office-cells', name: 'Office Cells', running: false })
  expect([await found('secret'), await found('画图软件'), await found('dim')]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
  // "Weaver" is Loom's whole generic name, which ranks above being one word of "Weaver Settings".
  expect(await found('weaver')).toMatchObject({ key: 'loom', name: 'Loom', args: ['-c', 'loom "$@"'] })
  for (const name of ['画图软件', 'malprogramm'])
    expect(await standIns([name], entries)).toMatchObject({ apps: ['Easel'] })
  // No entry is of this kind, so the other apps are offered, each by its first name: "Sums", not
  // its translation.
  expect((await standIns(['Ledger'], entries)).apps).toContain('Sums')
})

test('a grant covers the other programs of its app, and no window gets rights by what it calls itself', () => {
  const session = newSession('')
  expect(appsOn(true).targetOf(session, windowOf('WeChatAppEx'))?.grant?.tier).toBe('full')
  expect(appKeysFor('stocks.exe', 'Stock Terminal')).toEqual(['stocks.exe'])
  // Off Windows the class names the app, so a window calling itself "Shell" is keyed by its
  // process and misses the desktop's click grant.
  expect(appsOn(false).targetOf(session, windowOf('gnome', 0, { cls: 'Shell' }))?.grant).toBeUndefined()
})

test('another program with the name of an allowed one is not that app, wherever it calls itself so', () => {
  const tierOf = (exe: string, cls = '') => {
    const allowed = [
      { key: 'notepad.exe', name: 'Notepad', tier: 'full' as const, exe: 'C:\\Windows\\System32\\notepad.exe' },
      { key: 'chat.exe', name: 'Chat', tier: 'full' as const, exe: 'C:\\Users\\me\\Chat\\app-1.0.9\\Chat.exe' },
    ]
    const apps = new Apps(true, { ownProcesses: () => [] }, () => allowed)
    // The new session has no grants of its own, so a tier comes from `allowed` or from being the
    // desktop.
    return apps.targetOf(newSession(''), windowOf('', 0, { exe, cls }))?.grant?.tier
  }
  expect(tierOf('c:\\windows\\SysWOW64\\Notepad.exe')).toBe('full')
  expect(tierOf('C:\\Users\\me\\Chat\\app-1.1.0\\Chat.exe')).toBe('full') // updated
  expect(tierOf('C:\\Windows\\explorer.exe', 'Progman')).toBe('click')
  // The class "Progman" makes the real explorer.exe the desktop, but does nothing for programs in
  // another folder.
  for (const exe of ['Downloads\\notepad.exe', 'Downloads\\Chat.exe', 'Downloads\\explorer.exe']) {
    expect(tierOf(`C:\\Users\\me\\${exe}`, 'Progman')).toBeUndefined()
  }
  expect(tierOf('C:\\Windows\\Temp\\notepad.exe')).toBeUndefined()
})
