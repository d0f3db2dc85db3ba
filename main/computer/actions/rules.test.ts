/*
 * Tables of examples pin down how key combinations are parsed and which control names and keys
 * count as paying, deleting or sending. The last table feeds parsed keys into the risk check, so
 * it depends on both. Several rows stand in pairs that differ slightly, to hold the border between
 * a risky label and a harmless one.
 */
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
  ['\u0004', undefined], // Windows would press Ctrl+D
  ['', undefined],
])('the keys of "%s" are %s', (text, keys) => expect(parseKeyCombo(text)?.join(' ')).toBe(keys))

// No type is given here, so the limit of 40 characters for anything but buttons and links applies:
// "Delete" padded to 41 is taken as content.
test.each([
  ['提交订单', 'pay'],
  ['Top-up', 'pay'],
  ['Remove from cart', 'delete'],
  ['Empty the Trash', 'delete'],
  ['移动到回收站(V)', 'delete'],
  ['扔进废纸篓', 'delete'],
  ['Move 3 items to the bin', 'delete'],
  ['Add to Binder', undefined],
  ['删掉', 'delete'],
  ['开通会员', 'pay'],
  ['已开通', undefined],
  ['Reply all', 'send'],
  ['Posted', undefined],
  ['支 付', 'pay'], // as some programs set it
  ['P&ay\u200b', 'pay'],
  ['Jetzt kaufen', 'pay'],
  ['Endgültig löschen', 'delete'],
  ['傳送', 'send'],
  ['Delete'.padEnd(41, '.'), undefined],
])('a control named "%s" is a risk of: %s', (name, risk) => expect(riskOfLabel(name)).toBe(risk))

// The type decides as much as the words. List items never count as paying, and otherwise the match
// must fill at least half the label: 2 of the 4 characters in 删除聊天 are enough. Text ending in a
// full stop is read as prose, which is why "Buy now!" is a risk and the sentence about 5 May
// isn't.
test.each([
  ['Button', 'Place your order', 'pay'],
  ['Button', 'Send money', 'pay'],
  ['Button', 'Desktop update', undefined],
  ['Button', 'Forward', undefined],
  ['MenuItem', 'Format', undefined],
  ['MenuItem', 'Send to', undefined],
  ['MenuItem', 'Send to Back', undefined],
  ['ListItem', '删除聊天', 'delete'], // some programs draw their menus as lists
  ['ListItem', 'Payment overview.xlsx', undefined],
  ['ListItem', 'Payments', undefined],
  ['Edit', 'Transfer amount', undefined],
  ['Button', 'I agree to the terms and conditions and pay', 'pay'],
  ['Hyperlink', 'Buy it now for only € 99.00, with free delivery', 'pay'],
  ['Hyperlink', 'Proceed to checkout', 'pay'],
  ['Button', 'File transfer', undefined],
  ['Button', 'Undo send', undefined],
  ['Hyperlink', 'How to pay your taxes', undefined],
  ['Hyperlink', 'Payment methods', undefined],
  ['CheckBox', 'Send me news', undefined],
  ['Text', 'Buy now!', 'pay'], // some buttons are only drawn
  ['Text', 'Please pay until 5 May.', undefined],
])('a %s named "%s" is a risk of: %s', (type, name, risk) => expect(riskOfLabel(name, type)).toBe(risk))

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
  ['outlook.exe', 'Delete', 'delete'],
])('in %s, %s is a risk of: %s', (app, text, risk) => {
  const keys = parseKeyCombo(text) ?? []
  // Passing false says that the keyboard is known not to be in a text box. The outlook.exe row
  // needs exactly that, since mail apps don't count as deleting when it is undefined.
  expect(riskOfKeys(app, keys, false)).toBe(risk)
  if (risk === 'delete') expect(riskOfKeys(app, keys, true)).toBeUndefined() // it works on the text
})
