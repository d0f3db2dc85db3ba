/** Actions on one element of the page. Whichever of them could send or pay asks the user first. */
import { setTimeout as sleep } from 'node:timers/promises'
import { lookUp } from '../../../shared/basics/look-up'
import { asText, ellipsize, numberBetween } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { ElementLocation } from '../in-page/records'
import { type Action, ActionFailure, type BrowserCall } from './browser-call'
import { allowed, pressing, type Step } from './confirm-submit'
import { browserKeyOf } from './keys'
import { askPage } from './page-agent'
import { type Told, takesText } from './submit-rules'

const takeSnapshot = ' — take a snapshot and use its numbers'

/** 0 names no element. */
export const refIn = (args: BrowserCall['args']) => numberBetween(args.ref, 0, 0, Number.MAX_SAFE_INTEGER)

export const missing = (args: BrowserCall['args'], advice: string) =>
  new ActionFailure(
    `there is no element [${asText(args.ref)}] on the page now${advice}.`,
    translate('页面上没有这个元素'),
  )

const covered = (message: string) => new ActionFailure(message, translate('被别的东西挡住了'))

export const click: Action = async call => {
  const { tab, args, signal } = call
  const to = asText(args.to)
  const element = await findAllowed(call, to ? 'nothing' : call.told)
  if (to) await dragTo(call, to)
  else await tab.clickAt(element)
  await tab.waitForPageLoad(signal)
  const { role, name } = element
  if (to) return `Dragged [${refIn(args)}] "${name}" to "${to}".`
  return `Clicked [${refIn(args)}] ${role || 'clickable'} "${name}".`
}

/** Asks as for a press on the place, too: it may be a bin. */
async function dragTo(call: BrowserCall, to: string): Promise<void> {
  const place = await allowed(call, async () => {
    const from = await findToClick(call)
    const place = await askPage(call.tab, 'placeToDrop', to)
    if (place) return pressing(call, { ...from, ...place, role: '', leadsTo: '', from }, false, call.told)
    throw new ActionFailure(
      `there is no "${to}" on the screen beside "${from.name}": name an element's number or a title, or use ask_user.`,
      translate('页面上没有这个元素'),
    )
  })
  await call.tab.drag(place.from, place)
}

async function findToClick({ tab, args, show }: BrowserCall): Promise<ElementLocation> {
  const element = await askPage(tab, 'locate', refIn(args))
  if (!element) throw missing(args, ` (it changed)${takeSnapshot}`)
  const { name, role } = element
  show({ target: name, role })
  if (!element.covered) return element
  throw covered(`[${refIn(args)}] "${name}" is covered by "${element.covered}" — close or deal with that first.`)
}

const findAllowed = (call: BrowserCall, told: Told | undefined) =>
  allowed(call, async () => pressing(call, await findToClick(call), false, told))

/** Fields with a picker take no typed text, but a whole value of such a form. */
const pickerForms: Record<string, string> = {
  date: '2026-03-04',
  time: '13:45',
  'datetime-local': '2026-03-04T13:45',
  month: '2026-03',
  week: '2026-W10',
  color: '#c4633f',
  range: '7',
}

export const type: Action = async call => {
  const { tab, args, signal } = call
  const text = asText(args.text)
  const clears = args.text === '' && args.append !== true
  const field = await findField(call)
  const form = field.tag === 'input' && lookUp(pickerForms, field.type)
  if (form && (text || clears)) await fill(call, text.trim(), form)
  else {
    const written = await focusField(call, field)
    if (!written || tab.userWrites) return null
    // A line break in a box of one line would submit its form unasked.
    if (text) await write(call, written.tag === 'input' ? text.replace(/[\r\n]+/g, ' ') : text)
    // With nothing selected, the key would take away the last choice of a field that holds several.
    else if (clears && (await askPage(tab, 'hasSelection'))) await tab.pressKey('Backspace')
  }
  await sleep(150, null, { signal })
  const what = text ? `Typed ${JSON.stringify(ellipsize(text, 200))} into` : clears ? 'Cleared' : 'Typed nothing into'
  const typed = `${what} [${refIn(args)}] "${field.name}"`
  if (args.submit !== true && !field.isCell) return `${typed}.` // a cell takes its text only then
  await allowed(call, () => pressingKey(call, 'Enter'), 'typed, but ')
  await tab.pressKey('Enter')
  await tab.waitForPageLoad(signal)
  return `${typed} and pressed Enter.`
}

async function write({ tab, args }: BrowserCall, text: string): Promise<void> {
  const room = (await askPage(tab, 'roomFor', args.append === true)) ?? text.length
  if (text.length > room) {
    const why = `the text has ${text.length} letters, and there is room for ${Math.max(0, room)}`
    throw new ActionFailure(`nothing was typed into [${refIn(args)}]: ${why}.`, translate('文字太长，放不下'))
  }
  if (!(await askPage(tab, 'paste', text))) await tab.insertText(text)
}

async function findField({ tab, args, show }: BrowserCall): Promise<ElementLocation> {
  const ref = refIn(args)
  const field = await askPage(tab, 'locate', ref)
  if (!field) throw missing(args, takeSnapshot)
  show({ target: field.name })
  refusePassword(field, `[${ref}]`)
  show({ text: ellipsize(asText(args.text), 60) })
  if (field.covered) throw covered(`[${ref}] is covered by "${field.covered}" — deal with that first.`)
  return field
}

async function fill({ tab, args }: BrowserCall, value: string, form: string): Promise<void> {
  const ref = refIn(args)
  if (await askPage(tab, 'fill', ref, value)) return
  throw new ActionFailure(`[${ref}] did not take "${value}": give it a value like ${form}.`, translate('选不了'))
}

/**
 * Clicks into it as a person would: many fields wake up only then. Gives what has the keyboard. Null where the user has
 * begun to write, whose keyboard it would take away.
 */
async function focusField(call: BrowserCall, field: ElementLocation): Promise<ElementLocation | null> {
  const { tab, args, signal } = call
  const ref = refIn(args)
  const place = takesText(field) ? field : await findAllowed(call, call.told)
  if (tab.userWrites) return null
  await tab.clickAt(place)
  if (field.isCell) await tab.clickAt(await findField(call), 2) // the first click may have moved the rows
  await sleep(120, null, { signal })
  if (tab.userWrites) return null
  if (!(await askPage(tab, 'prepareType', ref, args.append === true))) throw missing(args, takeSnapshot)
  const focused = await askPage(tab, 'focused') // the page may have handed the keyboard on
  refusePassword(focused, `[${ref}]`)
  const written = focused ?? field
  if (!written.readOnly && (!field.isCell || takesText(written))) return written
  const instead = 'for a dropdown use select, for a slider press its arrow keys, for a file ask_user'
  throw new ActionFailure(`[${ref}] "${field.name}" takes no typed text (${instead}).`, translate('这里不能输入'))
}

function refusePassword(field: ElementLocation | null, where: string): void {
  if (!field?.password) return
  throw new ActionFailure(
    `${where} is a password box: never type passwords. Use ask_user so the user signs in themselves.`,
    translate('密码要你自己输入'),
  )
}

/** Some pages do at once what is chosen, so it is asked about like a button. */
export const select: Action = async call => {
  const { tab, args, signal, show } = call
  const ref = refIn(args)
  const value = asText(args.value)
  await allowed(call, async () => {
    const option = await askPage(tab, 'optionFor', ref, value)
    const list = option && (await askPage(tab, 'locate', ref))
    if (!list) return { place: null, title: '', asks: null } // `choose` says why
    return pressing(call, { ...list, name: option, role: 'option' }, false, call.told)
  })
  const chosen = await askPage(tab, 'choose', ref, value)
  if (!chosen.ok) throw new ActionFailure(`couldn't choose "${value}" in [${ref}]: ${chosen.why}.`, translate('选不了'))
  show({ text: chosen.text })
  await tab.waitForPageLoad(signal, 4000)
  const all = chosen.chosen && ` Chosen now: ${chosen.chosen.join(' | ') || 'none'}.`
  const isOut = chosen.chosen && !chosen.chosen.includes(chosen.text)
  return `${isOut ? 'Took away' : 'Chose'} "${chosen.text}" in [${ref}].${all ?? ''}`
}

export const press: Action = async call => {
  const { tab, args, signal, show } = call
  const given = asText(args.key)
  const key = browserKeyOf(given)
  if (!key) {
    throw new ActionFailure(
      `"${given}" is not a key I can press (Enter, Escape, Tab, ArrowDown, PageDown, …).`,
      translate('不认识这个按键'),
    )
  }
  show({ text: given })
  await allowed(call, () => pressingKey(call, key))
  await tab.pressKey(key)
  await tab.waitForPageLoad(signal, 5000)
  return `Pressed ${given}.`
}

const moves = /^(Escape|Tab|Up|Down|Left|Right|PageUp|PageDown|Home|End)$/

export const onlyMoves = (args: BrowserCall['args']) => moves.test(browserKeyOf(asText(args.key)) ?? '')

/**
 * In a text field, keys write, and Enter submits. Enter and the space bar press a button or a link that has the keyboard.
 * All others are commands of the page: one deletes a mail, another one sends it.
 */
async function pressingKey(call: BrowserCall, key: string): Promise<Step<ElementLocation | null>> {
  const element = moves.test(key) ? null : await askPage(call.tab, 'focused').catch(() => null)
  // One character after the other would spell a password.
  if (key.length === 1 || key === 'Space') refusePassword(element, 'what has the keyboard')
  const isFree = call.mode === 'full'
  const writes = element && takesText(element) && (isFree || !element.readOnly) && key !== 'Enter'
  const isPressed = element && (element.role || element.tag === 'iframe' || isFree)
  if (!writes && isPressed && (key === 'Enter' || key === 'Space')) {
    return pressing(call, element, key === 'Enter', call.told)
  }
  const scrolls = key === 'Space' && !element
  const isCommand = !moves.test(key) && !writes && !scrolls && (!isFree || key === 'Delete' || key === 'Backspace')
  const kind = isCommand && call.told !== 'pay' ? 'delete' : (call.told ?? 'nothing')
  const title = isCommand ? translate('在网页上按 {0} 键，可能会删除或发送内容', key) : translate('按 {0}', key)
  const asks = kind === 'nothing' ? null : { kind, what: element?.name ?? '', question: '' }
  return { place: element, title, asks }
}
