import { mkdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { AppGrant } from '../../../shared/settings/settings'
import { act, click, look, startDesk, windowOf } from '../computer.fixture'

const type = (text: string) => act('type', { text })
const key = (text: string, more = {}) => act('key', { text, ...more })
const containing = (...texts: string[]) => texts.map(text => expect.stringContaining(text))

test('actions reach the helper in pixels of the screen, and the model in those of its picture', async () => {
  const desk = await startDesk([windowOf('Notes', 1280, { w: 900 })], { Notes: 'full' })
  const bounds = { x: 1280, y: 0, width: 2732, height: 1536 }
  desk.platform.screen.all.push({ id: '2', bounds, workArea: bounds, scale: 1 })
  const steps = [
    look,
    act('double_click', { coordinate: ['12', 30.6], text: 'Control_L+shift' }),
    act('cursor_position'),
    act('scroll', { scroll_direction: 'left', scroll_amount: 50, text: 'Return' }),
    type('1+1 是\n'),
    key('cmd++', { repeat: 2 }),
    act('hold_key', { text: 'kp_5', duration: 0.01 }),
    act('zoom', { region: [100, 80, -20, 10] }),
  ]
  expect(await desk.run(steps.join(' '))).toEqual([
    'The screen (1366×768, display 2 of 2). In front: Notes — "A Notes file".',
    'Clicked at [12, 31] in Notes.',
    'X=12, Y=31',
    'Scrolled left 20 at [12, 31] in Notes.',
    'Typed 6 characters into Notes.',
    'Pressed Win++ ×2 in Notes.',
    'Pressed Numpad5 in Notes.',
    expect.stringContaining('Region [0, 10, 100, 80] of the screenshot, shown at 400×280.'),
  ])
  expect(desk.helper.heard).toContainEqual(expect.stringMatching(/^move 1305 63 /))
  expect(desk.input()).toEqual([
    'button left click 2 ctrl%2Bshift',
    'scroll -20 0 -',
    'type 1%2B1%20%E6%98%AF%0A',
    'key press win%2Bplus 2',
    'key down numpad5',
    'key up numpad5',
  ])
  desk.answers.type = () => ({ composedBy: 'pinyin' })
  expect(await desk.run(type('ni'))).toEqual(containing('input method (pinyin) could not be switched off'))
})

test('no action goes further than the user has allowed for the window that it would touch', async () => {
  const shell = windowOf('explorer', 1000, { cls: 'Progman' })
  const wins = [
    windowOf('Terminal', 0),
    windowOf('Browser', 200),
    windowOf('Bank', 400),
    windowOf('Setup', 600, { admin: 1 }),
    windowOf('Terminal', 800, { pid: process.pid }),
    shell,
    windowOf('SnippingTool', 1200, { w: 40 }),
  ]
  const desk = await startDesk(wins, { Terminal: 'click', Browser: 'view', Setup: 'full', SnippingTool: 'full' })
  desk.answers.uia = x => ({ el: x === '260' ? { name: 'Volume', type: 'Slider' } : {} })
  const refused: [string, string][] = [
    [type('rm'), 'the keyboard is in Terminal: Terminal is click-only'],
    [key('Return'), 'Terminal is click-only'],
    [click(250), 'Browser is view-only'],
    [click(450), "that is in Bank, which you haven't been allowed to use"],
    [act('scroll', { coordinate: [450, 5] }), 'that is in Bank'],
    [act('left_click_drag', { start_coordinate: [5, 5], coordinate: [450, 5] }), 'that is in Bank'],
    [click(650), 'Setup runs as administrator'],
    [click(850), "Tavrin's own window"],
    [click(1220), 'SnippingTool shows pictures of other apps'],
    [act('scroll', { coordinate: [260, 5] }), 'the wheel would change the Slider there'],
    [click(1250), 'there is no window there'],
  ]
  const [screen, ...told] = await desk.run(look, ...refused.map(([step]) => step))
  expect(screen).toContain('SnippingTool [1200, 0, 1240, 200]; Tavrin [800, 0, 1000, 200]; Bank [400, 0, 600, 200].')
  expect(told).toEqual(containing(...refused.map(([, text]) => text)))
  expect(desk.input()).toEqual([])

  wins.unshift(shell)
  const onDesktop = await desk.run(click(1050), act('scroll', { coordinate: [250, 5] }), type('x'), key('F5'))
  expect(onDesktop).toEqual(containing('Clicked', 'Scrolled down 3', 'on the desktop or taskbar', 'Pressed F5'))
  wins.unshift(windowOf('explorer', 0, { cls: 'MultitaskingViewFrame' }))
  expect(await desk.run(key('Return'), key('Esc'))).toEqual(containing('window switcher', 'Pressed Esc'))
})

test('a window that comes while the pointer is on its way, or while the user answers, gets no input', async () => {
  const wins = [windowOf('Slack')]
  const desk = await startDesk(wins, { Slack: 'full', Zoom: 'full' })
  desk.answers.move = () => ({ moved: wins.unshift(windowOf('Bank')) })
  expect((await desk.run(look, click(5)))[1]).toContain('that is in Bank')

  wins.shift()
  const request = await desk.send([key('Return')])
  const { answer } = await desk.question(request)
  wins.unshift(windowOf('Zoom'))
  await answer('allow')
  expect(await desk.results(request)).toEqual(containing('Zoom has taken the place of Slack'))
  expect(desk.input()).toEqual([])
})

test('an allowed app is no way into another: by a shortcut, a held key, a drop or a guessed title', async () => {
  const bank = windowOf('Bank', 400, { title: 'Account 4711' })
  const wins = [windowOf('Notes'), windowOf('Browser', 200), bank]
  const desk = await startDesk(wins, { Notes: 'full', Browser: 'view' })
  const steps: [string, string][] = [
    [key('r+m+Return+alt+Tab', { repeat: 9 }), 'modifiers and one key'],
    [act('open_application', { app: 'account 47' }), "account 47 hasn't been allowed"],
    [act('left_mouse_down'), 'Pressed'],
    [act('mouse_move', { coordinate: [450, 5] }), 'that is in Bank'],
    [act('scroll', { coordinate: [250, 5] }), 'Browser is view-only'],
    [act('left_mouse_up'), 'Released at [0, 0]'],
  ]
  const [, ...told] = await desk.run(look, ...steps.map(([step]) => step))
  expect(told).toEqual(containing(...steps.map(([, text]) => text)))

  let heldAt = 0
  let heldFor = 0
  desk.answers.key = mode => {
    if (mode === 'down') heldAt = Date.now()
    heldFor = Date.now() - heldAt
    wins[0] = bank
    return {}
  }
  expect(await desk.run(act('hold_key', { text: 'alt+F4', duration: 10 }))).toEqual(['Pressed Alt+F4 in Notes.'])
  expect(heldFor).toBeLessThan(9000)
})

test.each([
  ['BackSpace', 0.5, 450, Infinity],
  ['ctrl+KP_Enter', 10, 0, 9000],
  ['alt+space', 10, 0, 9000],
])('%s is held for %d s only where that presses nothing again and again', async (text, duration, least, most) => {
  const desk = await startDesk([windowOf('Notes')], { Notes: 'full' })
  const times: number[] = []
  desk.answers.key = () => ({ at: times.push(Date.now()) })
  await desk.run(act('hold_key', { text, duration }))
  const [down = 0, up = 0] = times
  expect(up - down).toBeGreaterThanOrEqual(least)
  expect(up - down).toBeLessThan(most)
})

test('paying is asked every time, sending once for an app, and a password box gets nothing', async () => {
  const desk = await startDesk([windowOf('Slack'), windowOf('Shop', 200)], { Slack: 'full', Shop: 'full' })
  desk.answers.uia = x =>
    x === '250'
      ? { el: { name: 'Now', type: 'Text' }, up: [{ name: 'Pay now', type: 'Button' }] }
      : x === '300'
        ? { el: { name: 'Recycle Bin', type: 'ListItem' } }
        : { ok: false, error: 'uia' }
  const drop = act('left_click_drag', { start_coordinate: [210, 5], coordinate: [300, 5] })
  const request = await desk.send([look, click(250), click(250), drop, click(5), type('Hi\n'), key('Return')])
  const asked = []
  for (const decision of ['session', 'deny', 'deny', 'session'] as const) {
    const { approval, answer } = await desk.question(request)
    asked.push(approval)
    await answer(decision)
  }
  const picture = { image: expect.stringContaining('zivel-file://att/'), mark: { x: 250 / 560, y: 50 / 315 } }
  expect(asked).toMatchObject([
    { kind: 'pay', once: true, title: '在「Shop」里付款：「Pay now」', ...picture },
    { kind: 'pay' },
    { kind: 'delete', scope: 'computer-delete:shop.exe' },
    { kind: 'send', scope: 'computer-send:slack.exe', title: expect.stringContaining('认不出') },
  ])
  expect((await desk.results(request)).slice(1)).toEqual(
    containing('"Pay now" at [250, 50]', 'did not allow clicking', 'not allow dropping', 'Clicked', 'Typed', 'Pressed'),
  )
  desk.answers.focused = () => ({ el: { pw: true } })
  for (const step of [type('secret'), key('shift+s')]) expect(await desk.run(step)).toEqual(containing('password box'))
  expect(desk.input()).toEqual(['button left click 1 -', 'button left click 1 -', 'type Hi%0A', 'key press enter 1'])
})

test('a button that pays is asked about whichever way it is pressed, also when it changes under the pointer', async () => {
  const desk = await startDesk([windowOf('Shop')], { Shop: 'full' })
  const pay = { el: { name: `Buy now: ${'a very long thing '.repeat(3)}`, type: 'Button' } }
  desk.answers.uia = () => pay
  desk.answers.focused = () => ({ el: { name: 'Buy now', type: 'Custom' } }) // as older programs tell it
  const request = await desk.send([
    look,
    act('mouse_move', { coordinate: [50, 50] }),
    act('left_mouse_down'),
    act('left_click_drag', { start_coordinate: [50, 50], coordinate: [52, 50] }),
    key('Return'),
    key('space'),
    type(' '),
  ])
  for (let asked = 0; asked < 5; asked++) {
    const { approval, answer } = await desk.question(request)
    expect(approval).toMatchObject({ kind: 'pay', title: expect.stringContaining('Buy now') })
    await answer('deny')
  }
  const refused = ['clicking', 'clicking', 'pressing', 'pressing', 'pressing'].map(way => `did not allow ${way}`)
  expect((await desk.results(request)).slice(2)).toEqual(containing(...refused))
  desk.answers.focused = () => pay
  expect(await desk.run(type('a\n'))).toEqual(containing('the keyboard is on "Buy now'))

  let looks = 0
  desk.answers.uia = () => (looks++ ? pay : { el: { name: 'Next', type: 'Button' } })
  expect(await desk.run(click(50))).toEqual(containing('changed into "Buy now'))
  let price = 1
  desk.answers.uia = () => ({ el: { name: `Pay ${price} €`, type: 'Button' } })
  const dearer = await desk.send([click(50)])
  const { answer } = await desk.question(dearer)
  price = 999
  await answer('allow')
  expect(await desk.results(dearer)).toEqual(containing('changed into "Pay 999'))
  expect(desk.input()).toEqual([])
})

test('"Yes" is asked about as what its dialog asks, whichever way it is pressed; "No" and other dialogs are not', async () => {
  const desk = await startDesk([windowOf('Files')], { Files: 'full' })
  const yes = { name: 'Yes', type: 'Button', key: 'Y', chosen: true }
  const no = { name: 'No', type: 'Button', key: 'N' }
  const text = { name: 'Delete 3 files?', type: 'Text' }
  const sign = { name: 'Question', type: 'ListItem', kind: 'icon' }
  const others = ['Skip', 'Cancel'].map(name => ({ name, type: 'Button' }))
  let controls: object[] = [{ name: 'Files', type: 'Window' }, sign, text, yes, no, ...others]
  desk.answers.shown = () => ({ controls })
  desk.answers.uia = x => ({ el: x === '50' ? yes : no })
  desk.answers.focused = () => ({ el: no })
  const steps = [look, click(50), key('y'), key('alt+y'), act('double_click', { coordinate: [50, 50] })]
  const request = await desk.send([...steps, click(60), key('n'), key('alt+n'), key('Return')])
  for (let asked = 0; asked < 4; asked++) {
    const { approval, answer } = await desk.question(request)
    expect(approval).toMatchObject({ kind: 'delete', title: '在「Files」里删除：「Files\nDelete 3 files?」' })
    await answer('deny')
  }
  await desk.results(request)
  expect(desk.input()).toEqual(['button left click 1 -', 'key press n 1', 'key press alt%2Bn 1', 'key press enter 1'])

  const box = { name: 'Name', type: 'Edit' }
  desk.answers.focused = () => ({ el: box })
  const inBox = await desk.send([key('Return'), type('a\n'), key('y')])
  for (let asked = 0; asked < 2; asked++) await (await desk.question(inBox)).answer('deny')
  expect(await desk.results(inBox)).toEqual(containing('pressing Enter', 'pressing "Yes"', 'Pressed Y'))

  // What isn't saved is lost.
  controls = [{ name: 'Save changes before closing?', type: 'Text' }, yes, no]
  desk.answers.focused = () => ({ el: yes })
  const closing = await desk.send([key('alt+n'), key('Return')])
  for (const title of ['在「Files」里删除：「Save changes', '在「Files」里回答：「Save changes']) {
    const { approval, answer } = await desk.question(closing)
    expect(approval).toMatchObject({ title: expect.stringContaining(title) })
    await answer('deny')
  }
  expect(await desk.results(closing)).toEqual(containing('pressing Alt+N', 'pressing Enter'))

  // A form is no question, whatever stands in it.
  controls = [{ name: 'Delete files after 30 days', type: 'Text' }, box, yes, no]
  expect(await desk.run(click(50), key('Return'))).toEqual(containing('Clicked', 'Pressed Enter'))
})

test('text goes past a button that has the keyboard, unless it would press that or answer a question', async () => {
  const desk = await startDesk([windowOf('Calculator')], { Calculator: 'full' })
  const button = (name: string) => ({ name, type: 'Button' })
  let focused = button('4')
  let controls = [{ name: '4', type: 'Text' }, ...[...'0123456789+-×÷='].map(button)]
  desk.answers.focused = () => ({ el: focused })
  desk.answers.shown = () => ({ controls })
  const refused = containing('which this would press')
  expect(await desk.run(type('*6='))).toEqual(['Typed 3 characters into Calculator.'])
  for (const text of ['6 ', 'a\n', 'a\tb']) expect(await desk.run(type(text))).toEqual(refused)
  for (const control of ['MenuItem', 'Hyperlink']) {
    focused = { name: 'Copy', type: control }
    expect(await desk.run(type('6'))).toEqual(refused)
  }
  focused = button('No')
  controls = [{ name: 'Clear the tape?', type: 'Text' }, button('Yes'), focused]
  expect(await desk.run(type('6'))).toEqual(refused)
  expect(desk.input()).toEqual(['type *6%3D'])
})

test('a menu is worked by clicks, which are asked about with either button, and by letters', async () => {
  const desk = await startDesk([windowOf('Mail')], { Mail: 'full' })
  const entry = { name: 'Delete', type: 'MenuItem', key: 'D' }
  desk.answers.uia = () => ({ el: entry })
  desk.answers.focused = () => ({ el: { name: 'Open', type: 'MenuItem' } })
  desk.answers.shown = () => ({ controls: [{ name: 'Open', type: 'MenuItem', key: 'O' }, entry] })
  const request = await desk.send([look, act('right_click', { coordinate: [50, 50] }), key('d')])
  for (let asked = 0; asked < 2; asked++) await (await desk.question(request)).answer('deny')
  expect(await desk.results(request)).toEqual(containing('The screen', 'not allow clicking', 'not allow pressing D'))
  const drag = act('left_click_drag', { start_coordinate: [5, 5], coordinate: [50, 50] })
  for (const step of [drag, act('left_mouse_down')]) expect(await desk.run(step)).toEqual(containing('that is a menu'))
  expect(await desk.run(key('Tab+Return'))).toEqual(containing('modifiers and one key'))
  expect(desk.input()).toEqual([])
})

test('an app that handles files is no way to run commands', async () => {
  const wins = [windowOf('Notepad', 0, { cls: '#32770' }), windowOf('explorer', 200)]
  const desk = await startDesk(wins, { Notepad: 'full', explorer: 'full' })
  const save = { name: 'Save', type: 'Button', chosen: true }
  let value = 'C:\\Users\\me\\Desktop\\x.bat'
  const box = (name: string) => ({ el: { name, type: 'Edit' } })
  desk.answers.shown = () => ({ controls: [{ name: 'File name:', type: 'ComboBox', value }, save] })
  desk.answers.focused = () => box('File name:')
  desk.answers.uia = x => ({ el: x === '100' ? { name: 'Open', type: 'MenuItem' } : save })
  const saving = await desk.send([look, click(50), key('Return'), click(100)])
  for (const decision of ['deny', 'allow'] as const) {
    const { approval, answer } = await desk.question(saving)
    expect(approval).toMatchObject({ kind: 'save', once: true, title: expect.stringContaining('x.bat') })
    await answer(decision)
  }
  const told = containing('The screen', 'did not allow', 'Pressed Enter', 'whatever the file is')
  expect(await desk.results(saving)).toEqual(told)
  for (const path of [String.raw`\\evil.example\what-was-read`, String.raw`"a.txt" "\\evil.example\x"`]) {
    value = path
    const sending = await desk.send([key('Return')])
    const { approval, answer } = await desk.question(sending)
    expect(approval).toMatchObject({ kind: 'send', title: expect.stringContaining('evil.example') })
    await answer('deny')
    await desk.results(sending)
  }
  value = 'notes.txt'
  expect(await desk.run(click(50))).toEqual(containing('Clicked'))

  wins.reverse()
  desk.answers.focused = () => box('Address')
  for (const step of [type('cmd /c del x'), key('c')]) expect(await desk.run(step)).toEqual(containing('address line'))
  expect(await desk.run(type(tmpdir()))).toEqual(containing('Typed'))
  // A file is being renamed.
  let written = 'notes.txt'
  desk.answers.focused = () => ({ el: { name: 'notes', type: 'Edit', value: written } })
  desk.answers.type = text => {
    written = decodeURIComponent(text ?? '')
    return {}
  }
  expect(await desk.run(type('x.bat'))).toEqual(containing('the name was not changed'))
  expect(desk.input().at(-1)).toBe('key press escape 1')
  expect(await desk.run(type('main.bat'))).toEqual(containing('Typed')) // it was one before
})

test('in a browser that tells nothing of its pages, the user is asked once', async () => {
  const desk = await startDesk([windowOf('Chromium')], { Chromium: 'full' })
  const request = await desk.send([look, click(5), key('Return'), type('a')])
  const { approval, answer } = await desk.question(request)
  expect(approval).toMatchObject({ kind: 'send', title: expect.stringContaining('认不出') })
  await answer('session')
  expect((await desk.results(request)).slice(1)).toEqual(containing('Clicked', 'Pressed', 'never type passwords there'))
})

test('no password is pasted, reached by a tab, or typed into a box that only has the name of one', async () => {
  const desk = await startDesk([windowOf('Shop')], { Shop: 'full' })
  const box = (name: string, pw = false) => ({ el: { name, type: 'Edit', pw } })
  desk.answers.uia = x => (x === '150' ? { el: { name: 'Show password', type: 'CheckBox' } } : box('', x === '50'))
  desk.answers.focused = () => box('Kennwort')
  const refused = ['ctrl+v', 'shift+Insert', '+', 'alt_r+q'].map(keys => key(keys))
  for (const step of [type('secret'), ...refused]) expect(await desk.run(step)).toEqual(containing('password box'))
  desk.answers.focused = () => ({ ...box('Note'), secretCopied: true })
  expect(await desk.run(key('ctrl+v'))).toEqual(containing('never type, paste'))
  desk.answers.focused = () => ({ el: { name: 'Paste', type: 'MenuItem' }, up: [box('', true).el] })
  expect(await desk.run(look, key('Return'))).toEqual(containing('The screen', 'password box'))
  const drop = act('left_click_drag', { start_coordinate: [5, 5], coordinate: [50, 5] })
  for (const step of [drop, click(150), act('right_click', { coordinate: [50, 5] })]) {
    expect(await desk.run(step)).toEqual(containing('never type, paste, copy or show passwords'))
  }
  desk.answers.focused = () => box('', desk.input().length > 1)
  expect(await desk.run(type('anna\tsecret'))).toEqual([expect.stringMatching(/password box.* first 5 characters/)])
  expect(desk.input()).toEqual(['type anna', 'type %09'])
})

test('nothing is written by clicks and drops where the user allowed no typing, nor deleted by a drop in steps', async () => {
  const wins = [windowOf('Notes'), windowOf('WindowsTerminal', 200), windowOf('osk', 400), windowOf('Code', 600)]
  const desk = await startDesk(wins, { Notes: 'full', WindowsTerminal: 'click', osk: 'full', Code: 'click' })
  const names: Record<string, string> = { 650: 'Paste', 100: 'Papierkorb' }
  desk.answers.uia = x => ({ el: { name: names[x ?? ''] ?? '', type: x === '150' ? 'MenuItem' : 'ListItem' } })
  const steps: [string, string][] = [
    [act('right_click', { coordinate: [250, 5] }), 'is click-only'],
    [act('left_click_drag', { start_coordinate: [5, 5], coordinate: [250, 5] }), 'is click-only'],
    [click(450), 'types into other apps'],
    [click(650), 'is click-only'],
    [key('Print'), 'a picture of all apps'],
    [key('win+shift+s'), 'a picture of all apps'],
    [act('mouse_move', { coordinate: [5, 5] }), 'OK'],
    [act('left_mouse_down'), 'Pressed'],
    [act('mouse_move', { coordinate: [250, 5] }), 'is click-only'],
    [act('mouse_move', { coordinate: [100, 5] }), 'is deleted'],
    [act('mouse_move', { coordinate: [150, 5] }), 'that is a menu'],
    [act('scroll', { coordinate: [100, 5] }), 'is deleted'],
    [act('left_mouse_up'), 'Released at [5, 5]'],
  ]
  const [, ...told] = await desk.run(look, ...steps.map(([step]) => step))
  expect(told).toEqual(containing(...steps.map(([, text]) => text)))
  expect(desk.input()).toEqual(['button left down 1 -', 'button left up 1 -'])
})

test('access is asked once for each app, given as the user chose, and only in that conversation', async () => {
  const wins = [
    windowOf('Notes', 0, { title: 'powershell tips' }),
    windowOf('Code'),
    windowOf('Paint', 0, { min: true }),
  ]
  const desk = await startDesk([...wins, windowOf('PowerShell', 400, { ghost: true })], { Paint: 'view', Mail: 'full' })
  const ask = (apps: unknown) => act('request_access', { apps, reason: 'To write' })
  const request = await desk.send([
    ask('powershell，notes、VS Code, paint,nothing'),
    act('list_apps'),
    look,
    click(450),
  ])
  const { approval, answer } = await desk.question(request)
  const apps = [
    { key: 'notes.exe', tier: 'full' },
    { key: 'code.exe', tier: 'click' },
  ] as const
  expect(approval).toMatchObject({ detail: 'To write', apps, missing: ['nothing'] })
  await answer('allow', { apps: [apps[0], { key: 'powershell.exe', tier: 'full' }] })
  const [access, list, , clicked] = await desk.results(request)
  expect(access?.split('\n')).toEqual([
    'Access:',
    '- Notes: full — click and type.',
    '- Code: not allowed by the user.',
    '- Paint: view only (allowed already).',
    expect.stringContaining('as far as Tavrin can tell): nothing —'),
    'Take a screenshot to see the screen.',
  ])
  expect(list?.split('\n').slice(1)).toEqual([
    '- Notes (full): open — "powershell tips" — in front',
    '- Paint (view): open (minimized)',
    '- Mail (full): not open',
  ])
  expect(clicked).toContain("PowerShell, which you haven't been allowed")

  const elsewhere = await desk.send([ask(['Notes']), type('x')], { convId: 'another' })
  await (await desk.question(elsewhere)).answer('deny')
  expect(await desk.results(elsewhere)).toEqual(containing('did not allow using Notes', "haven't been allowed"))
})

test('a program of the same app that lies elsewhere is asked for by itself', async () => {
  const elsewhere = { exe: 'C:\\Users\\me\\AppData\\Roaming\\Tencent\\WeChatAppEx.exe' }
  const desk = await startDesk([windowOf('Weixin'), windowOf('WeChatAppEx', 200, elsewhere)])
  const request = await desk.send([act('request_access', { apps: ['微信'] }), look, click(250)])
  const { approval, answer } = await desk.question(request)
  expect(approval).toMatchObject({ apps: [{ key: 'weixin.exe' }, { key: 'wechatappex.exe' }] })
  await answer('allow', { apps: [{ key: 'weixin.exe', tier: 'full' }] })
  expect(await desk.results(request)).toEqual(containing('Access', 'Painted over', "which you haven't been allowed"))
})

test('an allowed app is brought to the front or started, also through a launcher; no other is', async () => {
  const paint = windowOf('Paint', 0, { min: true })
  const wins = [windowOf('Paint', 0, { title: 'Tools', aside: true }), paint]
  const desk = await startDesk(wins, { Paint: 'view' })
  const open = (app: string) => act('open_application', { app })
  const request = await desk.send([
    open('paint'),
    open('calc'),
    act('request_access', { apps: ['calc'] }),
    open('calc'),
    key('1'),
  ])
  await (await desk.question(request)).answer('allow')
  await expect.poll(() => desk.platform.app.started).toEqual([{ path: 'calc.exe', args: [] }])
  wins.unshift(windowOf('FrameHost', 0, { title: 'Calculator' }))
  expect(await desk.results(request)).toEqual(
    containing(
      'Paint is in front',
      "calc hasn't been allowed",
      'not open yet',
      'calc is in front: "Calculator"',
      'Pressed 1',
    ),
  )
  expect(desk.helper.heard).toContain(`focus ${paint.hwnd}`)
})

test('the list of allowed apps holds in every chat, also for a program to which such an app hands over', async () => {
  const another = { exe: 'C:\\Program Files\\Drawing.exe' }
  const wins = [windowOf('Sketch Vault')]
  const desk = await startDesk(wins, { Sketch: 'full' })
  desk.answers.fore = () => ({ win: wins.at(-1) })
  const { shell } = desk.platform
  const menu = join(desk.helper.appDir, 'Microsoft/Windows/Start Menu/Programs')
  mkdirSync(menu, { recursive: true })
  writeFileSync(join(menu, 'Sketch.lnk'), '')
  shell.readShortcut = async () => 'C:\\Program Files\\Sketch.exe'
  const steps = [act('request_access', { apps: ['sketch'] }), act('open_application', { app: 'sketch' }), key('1')]
  // In the third chat, the app only shows its old window again.
  for (const convId of ['first', 'second', 'third']) {
    const request = await desk.send(steps, { convId })
    await expect.poll(() => shell.opened.splice(0)).toEqual([join(menu, 'Sketch.lnk')])
    if (convId !== 'third') wins.push(windowOf('Sketch', 0, another))
    const told = containing('allowed already) (not open yet', 'Sketch is in front: "A Sketch file"', 'Pressed 1')
    expect(await desk.results(request)).toEqual(told)
  }

  const { settings } = desk.chat.program
  const press = async (apps: AppGrant[]) => {
    settings.replace({ ...settings.current, computer: { enabled: true, apps } })
    return desk.results(await desk.send([key('1')], { convId: 'first' }))
  }
  expect(await press([{ key: 'sketch.exe', name: 'Sketch', tier: 'view' }])).toEqual(containing('view-only'))
  expect(await press([])).toEqual(containing("haven't been allowed"))
})
