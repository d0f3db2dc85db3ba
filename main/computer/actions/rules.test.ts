import { expect, test } from 'vitest'
import { parseKeyCombo } from './keys'
import { riskOfKeys, riskOfLabel } from './risks'

test.each([
  [' Ctrl + S ', 'ctrl s'],
  ['+', 'plus'],
  ['ctrl++', 'ctrl plus'],
  ['alt+Page_Down', 'alt pagedown'],
  ['ctrl+[', 'ctrl bracketleft'],
  ['ctrl++alt', undefined],
  ['', undefined],
])('the keys of "%s" are %s', (text, keys) => expect(parseKeyCombo(text)?.join(' ')).toBe(keys))

test.each([
  ['提交订单', 'pay'],
  ['Top-up', 'pay'],
  ['Remove from cart', 'delete'],
  ['Empty the Trash', 'delete'],
  ['移动到回收站(V)', 'delete'],
  ['Reply all', 'send'],
  ['Posted', undefined],
  ['支 付', 'pay'], // as some programs set it
  ['P&ay\u200b', 'pay'],
  ['Jetzt kaufen', 'pay'],
  ['Endgültig löschen', 'delete'],
  ['傳送', 'send'],
  ['Delete'.padEnd(41, '.'), undefined],
])('a control named "%s" is a risk of: %s', (name, risk) => expect(riskOfLabel(name)).toBe(risk))

test.each([
  ['weixin.exe', 'alt+s', 'send'],
  ['slack', 'KP_Enter', 'send'],
  ['slack', 'Return+shift', 'send'],
  ['notepad.exe', 'Return', undefined],
  ['explorer.exe', 'shift+Del', 'delete'],
  ['shell', 'Control_R+d', 'delete'],
  ['pcmanfm', 'shift+Delete', 'delete'],
  ['org.gnome.nautilus', 'ctrl+d', undefined], // a bookmark there
  ['notepad.exe', 'Delete', undefined],
])('in %s, %s is a risk of: %s', (app, text, risk) => expect(riskOfKeys(app, parseKeyCombo(text) ?? [])).toBe(risk))
