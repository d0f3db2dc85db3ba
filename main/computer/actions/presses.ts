import type { UiaAnswer, UiaElement, UiaShown } from '../../../desktop'
import { askedBy, costOf, type Dialog } from '../../../shared/tools/risky-questions'
import { asRead, saving } from '../../../shared/tools/risky-words'
import type { Target } from '../apps/apps'
import type { ComputerCall } from './call'
import { isPasswordBox, isShow, noPasswords, tellsPassword } from './passwords'
import { savedProgram, serverFile, startsAnything, startsFiles } from './programs'
import { agrees, type ClickTarget, classifyClickTarget, isPressedByKeys, saysNo } from './risks'
import { riskWords, takesBack } from './words'

const fileDialog = '#32770'

/** What a step presses: a control, and what the user has to know of it when they are asked. */
export interface Press extends ClickTarget {
  /** The control's name, or the question that it answers. */
  about: string
}

/**
 * A press pays, deletes or sends by the control's own name, or because of what a dialog asks. What nobody can allow is
 * refused.
 */
export async function pressOn(call: ComputerCall, target: Target, control: UiaAnswer | null): Promise<Press> {
  const { helper, uia } = call.computer
  const { win, app } = target
  const inDialog = (cls = win.cls) => cls === fileDialog
  const pressed = classifyClickTarget(control, inDialog() ? 'explorer.exe' : app.key)
  const { name, type } = pressed
  if (tellsPassword(name)) throw noPasswords()
  if (type === 'MenuItem' && startsFiles(name) && inDialog((await helper.front())?.cls)) throw startsAnything(name)
  const plain = { ...pressed, about: name }
  const isYes = agrees(pressed)
  if (pressed.risk || !(isYes || (saysNo(pressed) && call.mode !== 'full'))) return plain
  const shown = await uia.shownIn(win)
  if (isShow(name) && shown.controls?.some(isPasswordBox)) throw noPasswords()
  if (isYes && inDialog()) {
    const program = savedProgram(name, shown.controls ?? [])
    if (program) return { ...plain, risk: 'save', about: program }
    const file = serverFile(shown.controls ?? [])
    if (file) return { ...plain, risk: 'send', about: file }
  }
  const answered = riskInDialog(pressed, shown, control?.up)
  return call.mode === 'full' && answered?.risk === 'answer' ? plain : { ...plain, ...answered }
}

/** Keys as far as they may press a control. */
export interface Strokes {
  enter: boolean
  space: boolean
  letters: string
  /** Held with Alt, letters press wherever the keyboard is. */
  alt: boolean
}

/** Answers the first risky thing that they would press. */
export async function pressByKeys(
  call: ComputerCall,
  target: Target,
  focused: UiaAnswer | null,
  { enter, space, letters, alt }: Strokes,
): Promise<Press | undefined> {
  if (!focused?.el) return undefined
  const { type = '' } = focused.el
  const takesKey = isPressedByKeys(focused.el)
  const reached: (UiaAnswer | undefined)[] = [(enter || space) && takesKey ? focused : undefined]
  const inMenu = type.startsWith('Menu')
  const byLetter = letters !== '' && (alt || !takesLetters.test(type))
  if (byLetter || (enter && takesKey !== true)) {
    const shown = await call.computer.uia.shownIn(target.win)
    if (enter && takesKey !== true) reached.push(defaultIn(shown, type))
    // In a window to work in, letters alone are written, even where nobody tells of a text box.
    if (byLetter && (alt || inMenu || !shown.more)) reached.push(...pressedByLetter(shown, letters, inMenu))
  }
  for (const control of reached) {
    const press = control && (await pressOn(call, target, control))
    if (press?.risk) return press
  }
  return undefined
}

/** Where a letter is written, or looks for a name that begins with it. */
const takesLetters = /^(Edit|Document|ComboBox|List|ListItem|Tree|TreeItem|Table|DataGrid|DataItem|Spinner)$/

/** Dialogs press one button at Enter wherever the keyboard is. Not all tell which, but there may be only one that agrees. */
function defaultIn({ controls = [], more }: UiaShown, focusedType: string): UiaAnswer | undefined {
  const told = controls.find(({ chosen }) => chosen)
  if (told) return { el: told }
  const agreeing = controls.filter(({ name = '', type = '' }) => type === 'Button' && agrees({ name, type }))
  return more || focusedType === 'Document' || agreeing.length !== 1 ? undefined : { el: agreeing[0] }
}

function pressedByLetter({ controls = [] }: UiaShown, letters: string, inMenu: boolean): UiaAnswer[] {
  const isMeant = ({ key, name = '' }: UiaElement) => {
    const letter = key || (inMenu ? name.trim().charAt(0) : '')
    return letter !== '' && letters.toLowerCase().includes(letter.toLowerCase())
  }
  return controls.filter(isMeant).map(el => ({ el }))
}

const isWords = /^(Text|Window|Pane|Group|Custom|Image|)$/
const isPressed = /^(Button|SplitButton|Hyperlink|MenuItem|TabItem|ListItem|TreeItem|DataItem)$/
const wantsInput = /^(Edit|Document|ComboBox|Slider|Spinner|Tab|ProgressBar|MenuBar)$/

function dialogIn({ controls = [], more }: UiaShown, around: UiaElement[] = []): Dialog {
  // A window to work in may have a dialog within, which is often named by its question.
  const shown = more ? around.slice(0, -1) : controls.filter(({ kind }) => kind !== 'icon') // a drawn question mark
  const named = (types: RegExp) => shown.flatMap(({ name = '', type = '' }) => (types.test(type) && name ? name : []))
  const onlyAsks = !more && !shown.some(({ type = '' }) => wantsInput.test(type))
  return { words: named(isWords).join('\n'), buttons: named(isPressed).map(asRead), onlyAsks }
}

/** Whether the control with the keyboard stands in a dialog that waits for an answer. */
export async function isInQuestion(call: ComputerCall, { win }: Target, { el, up }: UiaAnswer): Promise<boolean> {
  const dialog = dialogIn(await call.computer.uia.shownIn(win), up)
  return [asRead(el?.name ?? ''), ...dialog.buttons].some(answer => askedBy(answer, dialog) !== '')
}

/** What a press answers there. What isn't saved is lost. */
function riskInDialog(pressed: ClickTarget, shown: UiaShown, around?: UiaElement[]) {
  const dialog = dialogIn(shown, around)
  const { words } = dialog
  const isSaved = saving.test(`${words} ${pressed.name}`)
  if (saysNo(pressed)) return isSaved ? { risk: 'delete' as const, about: words || pressed.name } : null
  const about = askedBy(asRead(pressed.name), dialog)
  const risk = costOf(about) ?? riskWords.find(([, words]) => words.test(about))?.[0] ?? 'answer'
  const isMild = risk !== 'pay' && (isSaved || takesBack.test(about))
  return about ? { risk: isMild ? 'answer' : risk, about } : null
}
