/*
 * Turns the model's clicks, drags, pointer moves and wheel turns into input that the helper sends.
 * A click finds the window and the control under the spot, refuses or asks the user where needed,
 * brings the pointer there and looks again before pressing, since both may have changed meanwhile.
 * A drag does this for its start and judges its end before the button goes down. session.holding
 * links separate calls: a press without release stores the app's key there, and until the release,
 * moves, scrolls and clicks are judged as possible drops.
 */
import type { Point, UiaAnswer } from '../../../desktop'
import { lookUp } from '../../../shared/basics/look-up'
import { asText, ellipsize } from '../../../shared/basics/values'
import type { AppTier } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import type { Target } from '../apps/apps'
import { checkTier, isBrowserApp, isTerminalApp } from '../apps/tiers'
import { type Action, amount, badArguments, type ComputerCall, declined, settle } from './call'
import { keysForHelper, parseModifiers } from './keys'
import { isPasswordBox, noPasswords, refusePasswordBox } from './passwords'
import { checkCoordinate, givenOrPointer, motionDuration, moveTo, pointerSpot, type Spot } from './points'
import { type Press, pressOn } from './presses'
import { refuseCommand, undoProgramName } from './programs'
import { askComputerApproval } from './question'
import { classifyClickTarget, deletesDrops, isMessagingApp, isPressedByKeys, pastes, turnsByWheel } from './risks'
import { type Checked, isAmongFiles, neededForDrop, windowAt } from './targets'

interface Click {
  /** On the overlay. */
  label: string
  /** For the model. */
  done: string
  button: 'left' | 'right' | 'middle'
  /**
   * 'down' and 'up' are the halves of a press that spans several calls, with session.holding set
   * in between.
   */
  mode: 'click' | 'down' | 'up'
  count: number
}

/**
 * The differences are spread last and override a single left click, so { count: 2 } alone makes a
 * double click.
 */
const press = (label: string, differences: Partial<Click> = {}): Action => {
  return call => pressButton(call, { label, done: 'Clicked', button: 'left', mode: 'click', count: 1, ...differences })
}

export const mouseActions = {
  left_click: press('点击'),
  right_click: press('右键点击', { button: 'right' }),
  middle_click: press('中键点击', { button: 'middle' }),
  double_click: press('双击', { count: 2 }),
  triple_click: press('三击', { count: 3 }),
  left_mouse_down: press('按下鼠标', { mode: 'down', done: 'Pressed' }),
  left_mouse_up: press('松开鼠标', { mode: 'up', done: 'Released' }),
  left_click_drag: drag,
  mouse_move: move,
  scroll,
} satisfies Record<string, Action>

/**
 * What can be refused outright is checked before the user is asked, so that nobody is asked in
 * vain. The second look comes after the answer and the pointer's glide, as close to the press as
 * possible.
 */
async function pressButton(call: ComputerCall, { label, done, button, mode, count }: Click): Promise<string> {
  const { computer, session, args, meta } = call
  const spot = await (mode === 'click' ? givenOrPointer(call) : pointerSpot(call))
  const target = await windowAt(call, spot, neededFor(call, button), translate('这里不能点'))
  const modifiers = parseModifiers(asText(args.text))
  if (!modifiers) {
    throw new Refusal(translate('不认识这个按键'), `"${args.text}" isn't a modifier key (shift, ctrl, alt, super).`)
  }
  const control = await computer.uia.elementAt(spot.phys)
  // A release is only classified. Its name stays empty, so it skips the paste check and is
  // described by the app instead of the control.
  const pressed = mode === 'up' ? { ...classifyClickTarget(control), about: '' } : await pressOn(call, target, control)
  const name = mode === 'up' ? '' : pressed.name
  const isEntry = pressed.type === 'MenuItem'
  if (isEntry && mode !== 'click') throw new Refusal(translate('这里不能点'), menusAreClicked)
  if (name) meta.target = name
  // Kept until after the click, when undoProgramName needs to know what was pasted into.
  const box = pastes(name) ? await checkPaste(call, target) : null
  if (isEntry) await refusePasswordBox(call) // the menu may paste
  if (button === 'right' && control?.el && isPasswordBox(control.el)) throw noPasswords() // its menu pastes
  const words = name
    ? translate('{0}「{1}」', translate(label), ellipsize(name, 24))
    : translate('在「{0}」里{1}', target.app.name, translate(label))
  computer.control.say(session, words)
  // A right click on a button only opens its menu and needs no question, but on a menu entry it
  // chooses, just like a left click.
  const presses = mode !== 'up' && (button !== 'right' || isEntry) // menus take either button
  if (presses) await askAboutClick(call, target, spot, control, pressed)

  await reach(call, target, spot)
  if (presses) await checkUnchanged(call, target, spot, pressed)
  if (mode !== 'up') computer.control.overlay.ripple(spot.phys, count)
  // Behind a button that has been pressed, there may be another one for the second click.
  const times = isPressedByKeys(pressed) === true ? 1 : count
  await computer.helper.ask('button', button, mode, times, keysForHelper(modifiers))
  if (box) await undoProgramName(call, target, box)
  // Set only once the helper has answered: the app's key after a press, false after a release. A
  // whole click leaves it alone.
  if (mode !== 'click') session.holding = mode === 'down' && target.app.key
  await showOutcome(call, spot, count > 1 ? 420 : 320)
  const what = name && ` ${control?.el?.kind || control?.el?.type || 'control'} "${ellipsize(name, 60)}"`
  return `${done}${what} at ${written(spot)} in ${target.app.name}.`
}

/** A button may become another one while the user answers or the pointer glides, and even because it comes. */
async function checkUnchanged(call: ComputerCall, target: Checked, { phys }: Spot, asked: Press) {
  const { risk, about } = await pressOn(call, target, await call.computer.uia.elementAt(phys))
  // A control that is now harmless passes. One that became risky is refused, even if nothing was
  // asked before, and so is a risky one with another description: a yes to one button doesn't hold
  // for the next.
  if (risk && (risk !== asked.risk || about !== asked.about)) {
    const text = `what lies there has just changed into "${about}". Take a screenshot first.`
    throw new Refusal(translate('这里不能点'), text)
  }
  // Looking up the control took time, so the window is checked once more, last of all.
  await target.again()
}

/** Where a button of the mouse pastes what was copied or selected, a click is as good as typing it. */
function neededFor({ computer: { onWindows }, session }: ComputerCall, button: Click['button']) {
  // The tier depends on the window found, so this answers a function for windowAt. While the
  // button is held, the rule for drops replaces it. Otherwise a left click needs 'click' even in a
  // terminal, while a middle click outside Windows needs 'full' in every app.
  return (target: Target): AppTier => {
    if (session.holding) return neededForDrop(session.holding)(target)
    const isTerminal = target.win.cls === 'ConsoleWindowClass' || isTerminalApp(target.app.key)
    return button !== 'left' && (isTerminal || (!onWindows && button === 'middle')) ? 'full' : 'click'
  }
}

/** Answers what it would be pasted into, as far as that is known. */
async function checkPaste(call: ComputerCall, target: Checked): Promise<UiaAnswer | null> {
  const focused = await refusePasswordBox(call)
  if (focused?.secretCopied) throw noPasswords()
  // A focused menu entry isn't what receives the paste, so the element around it is taken: an
  // entry whose first outer element is an Edit gives that Edit.
  const [into, ...up] = [focused?.el, ...(focused?.up ?? [])].slice(focused?.el?.type === 'MenuItem' ? 1 : 0)
  if (into) await refuseCommand(target, into, '')
  // Outside the shell, an unknown focus counts as writing, so the stricter case applies when
  // nothing is known.
  const writes = target.app.key !== 'shell' && (!into || /^(Edit|Document|ComboBox)$/.test(into.type ?? ''))
  // Among files, pasting outside a text field needs no further tier; everywhere else it needs
  // 'full', like typing.
  const reason = isAmongFiles(target) && !writes ? null : checkTier(target, 'full')
  if (reason) throw new Refusal(translate('这里不能点'), reason)
  return into ? { el: into, up: up.flatMap(outer => outer ?? []) } : null
}

async function askAboutClick(
  call: ComputerCall,
  { app }: Checked,
  point: Spot,
  control: UiaAnswer | null,
  { risk, name, about }: Press,
) {
  if (risk) {
    if (await askComputerApproval(call, { kind: risk, app, name: about, point })) return
    throw declined(`the user did not allow clicking "${name}" in ${app.name}.`)
  }
  // Without a known risk, the click passes if the control is known or the app is a usual one. An
  // unrecognized spot in a browser is asked about as 'send', and so is one in a messaging app when
  // uia is unavailable.
  const isUsual = !isBrowserApp(app.key) && !(isMessagingApp(app.key) && call.computer.uia.unavailable)
  if (control?.el || isUsual) return // many an app tells nothing
  const title = translate('在「{0}」里点这里：现在认不出是什么按钮，可能会发送出去', app.name)
  if (await askComputerApproval(call, { kind: 'send', app, name, point, title })) return
  throw declined(
    `the user did not allow this click in ${app.name} (Tavrin couldn't tell what the control there is, and it may send).`,
  )
}

async function drag(call: ComputerCall): Promise<string> {
  const { computer, session, signal, meta } = call
  const [from, to] = [checkCoordinate(call, 'start_coordinate'), checkCoordinate(call)]
  const source = await windowAt(call, from, 'click', translate('这里不能拖'))
  const { app } = source
  const grip = await computer.uia.elementAt(from.phys)
  const pressed = await pressOn(call, source, grip)
  if (pressed.type === 'MenuItem') throw new Refusal(translate('这里不能拖'), menusAreClicked)
  // By its title bar, the window itself comes along, and nothing is dropped.
  const goal = pressed.type === 'TitleBar' ? source : await windowToDropIn(call, source, to)
  meta.app = app.name
  if (pastes(pressed.name)) await checkPaste(call, source)
  await askAboutClick(call, source, from, grip, pressed) // a drag of a few pixels is a click
  computer.control.say(session, translate('在「{0}」里拖动', app.name))
  const modifiers = heldKeys(call)

  await moveTo(call, from)
  // The window at the end is looked at first and the start last, because the press comes next and
  // lands on the start.
  await goal.again()
  await checkUnchanged(call, source, from, pressed)
  computer.control.overlay.ripple(from.phys, 1)
  let opened = false
  // Whatever fails or stops the drag after this point, the finally block tries to let the button
  // go, so that it doesn't stay down for the user.
  try {
    await computer.helper.ask('button', 'left', 'down', 1, modifiers)
    await settle(call, 90)
    // A drag glides 200 ms longer than a plain move and takes at least 380 ms: 300 becomes 500,
    // 100 becomes 380.
    await moveTo(call, to, Math.max(380, motionDuration(to, from.phys) + 200))
    await settle(call, 90)
    // Letting go over a menu entry would choose it. The pointer therefore returns to the start
    // before the release, and the refusal follows after it.
    opened = await isMenuEntry(call, to)
    if (opened) await moveTo(call, from)
  } finally {
    await computer.helper.attempt('button', 'left', 'up', 1, modifiers)
  }
  // settle swallows the stop, so without this a stopped drag could be reported as done.
  signal.throwIfAborted()
  if (opened) throw new Refusal(translate('这里不能拖'), menusAreClicked)
  await showOutcome(call, to, 320)
  return `Dragged from ${written(from)} to ${written(to)} in ${app.name}.`
}

/**
 * The tier and the question both concern the app that the drag starts in, not the one under its
 * end.
 */
async function windowToDropIn(call: ComputerCall, { app }: Checked, to: Spot): Promise<Checked> {
  const goal = await windowAt(call, to, neededForDrop(app.key), translate('这里不能拖'))
  const control = await call.computer.uia.elementAt(to.phys)
  if (control?.el && isPasswordBox(control.el)) throw noPasswords()
  const { name } = classifyClickTarget(control)
  if (deletesDrops(control) && !(await askComputerApproval(call, { kind: 'delete', app, name, point: to }))) {
    call.meta.target = name
    throw declined(`the user did not allow dropping it on "${name}" (it deletes).`)
  }
  return goal
}

/** A menu opens at the press, and chooses where the button is let go, so nobody could be asked in between. */
async function isMenuEntry({ computer }: ComputerCall, { phys }: Spot): Promise<boolean> {
  return classifyClickTarget(await computer.uia.elementAt(phys)).type === 'MenuItem'
}

async function move(call: ComputerCall): Promise<string> {
  const spot = checkCoordinate(call)
  const { holding } = call.session
  // With the button held, the new place must accept a drop before the pointer goes there. With
  // nothing held, no window is checked, as moving presses nothing.
  if (holding) {
    await windowAt(call, spot, neededForDrop(holding), translate('这里不能拖'))
    await checkDrop(call, spot)
  }
  call.computer.control.say(call.session, translate('移动鼠标'))
  await moveTo(call, spot)
  await settle(call, 120)
  return 'OK'
}

/** What is being dragged is dropped wherever the pointer is when the work ends or pauses, and nobody can be asked then. */
async function checkDrop({ computer }: ComputerCall, { phys }: Spot): Promise<void> {
  const below = await computer.uia.elementAt(phys)
  if (below?.el && isPasswordBox(below.el)) throw noPasswords()
  const reason = deletesDrops(below)
    ? 'what is dropped there is deleted. Let go first, then use left_click_drag, which asks the user.'
    : classifyClickTarget(below).type === 'MenuItem' && menusAreClicked
  if (reason) throw new Refusal(translate('这里不能拖'), reason)
}

const directions: Record<string, Point> = {
  up: { x: 0, y: -1 },
  down: { x: 0, y: 1 },
  left: { x: -1, y: 0 },
  right: { x: 1, y: 0 },
}

async function scroll(call: ComputerCall): Promise<string> {
  const { computer, session, args, meta } = call
  const direction = String(args.scroll_direction || 'down')
  const way = lookUp(directions, direction)
  if (!way) throw badArguments('scroll_direction is up, down, left or right.')
  // Nought or nothing turns 3 notches, and 50 is cut to 20. Multiplied by the direction, 5 to the
  // left is sent as x = -5, y = 0.
  const notches = Math.round(amount(args.scroll_amount, 3, 1, 20))
  const spot = await givenOrPointer(call)
  const { holding } = session
  // Scrolling needs only 'view', the least of the tiers asked for here, unless something is being
  // dragged.
  const target = await windowAt(call, spot, holding ? neededForDrop(holding) : 'view', translate('这里不能滚动'))
  // Unlike in a click, a text that is no modifier is ignored here, not refused.
  const held = parseModifiers(asText(args.text)) ?? []
  if (isTerminalApp(target.app.key) && held.length > 1) {
    throw new Refusal(translate('这里不能滚动'), 'with those keys the wheel makes a terminal see-through.')
  }
  // Over a control that the wheel would change, scrolling is as good as operating it, so 'click'
  // is needed there.
  const turned = turnsByWheel(await computer.uia.elementAt(spot.phys))
  const reason = turned && checkTier(target, 'click')
  if (reason) {
    const text = `the wheel would change the ${turned.kind || turned.type} there. ${reason}`
    throw new Refusal(translate('这里不能滚动'), text)
  }
  meta.text = direction
  computer.control.say(session, translate('在「{0}」里滚动', target.app.name))
  await reach(call, target, spot)
  await computer.helper.ask('scroll', way.x * notches, way.y * notches, heldKeys(call))
  await showOutcome(call, spot, 350)
  return `Scrolled ${direction} ${notches} at ${written(spot)} in ${target.app.name}.`
}

/** Brings the pointer to a place in a window, and makes sure that this is still what lies there. */
async function reach(call: ComputerCall, target: Checked, spot: Spot): Promise<void> {
  const { helper, onWindows } = call.computer
  const { hwnd, popup } = target.win
  // A window manager may spend the first click on the focus. In a drag or a menu, a change of focus would end it.
  const mayFocus = !onWindows && !popup && !call.session.holding
  if (call.session.holding && call.action !== 'left_mouse_up') await checkDrop(call, spot)
  // The focus comes before the glide, and the window is looked at after both, because either may
  // change what lies there.
  if (mayFocus && (await helper.front())?.hwnd !== hwnd) await helper.attempt('focus', hwnd)
  await moveTo(call, spot)
  await target.again()
}

async function showOutcome(call: ComputerCall, spot: Spot, afterMs: number): Promise<void> {
  await settle(call, afterMs)
  // settle returns early when the turn is stopped, and then no picture is taken. Otherwise the
  // picture's data goes into the card's.
  if (!call.signal.aborted) Object.assign(call.meta, await call.computer.sight.actionShot(call.session, spot))
}

const menusAreClicked = 'that is a menu: open it with left_click, then choose its entry with left_click.'
/**
 * Without valid modifiers the helper gets "-", which is what keysForHelper makes of an empty list.
 */
const heldKeys = ({ args }: ComputerCall) => keysForHelper(parseModifiers(asText(args.text)) ?? [])
const written = ({ x, y }: Point) => `[${x}, ${y}]`
