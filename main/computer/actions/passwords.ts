import type { UiaAnswer, UiaElement } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import type { ComputerCall } from './call'
import { passwordWords, showWords } from './words'

/** The model neither writes passwords nor gets to see them. */

const longestLabel = 40

/** Some programs draw a password box of their own, or show the password in a plain one. */
export function isPasswordBox({ pw, type = '', name = '' }: UiaElement): boolean {
  return pw === true || (type === 'Edit' && name.length <= longestLabel && passwordWords.test(name))
}

/** Whether a button shows or copies a password: by its name, or because nothing else is there to be shown. */
export const tellsPassword = (name: string) => passwordWords.test(name) && showWords.test(name)
export const isShow = (name: string) => showWords.exec(name)?.[0].length === name.trim().length

export function noPasswords(where = ''): Refusal {
  const text = `${where}never type, paste, copy or show passwords. Ask the user to do that themselves.`
  return new Refusal(translate('密码要你自己输入'), text)
}

/** Answers what has the keyboard, as far as that is known. */
export async function refusePasswordBox({ computer, meta }: ComputerCall, known?: UiaAnswer | null) {
  const focused = known ?? (await computer.uia.focusedElement())
  const { el, up = [] } = focused ?? {}
  // A menu is open over what it would paste into.
  const box = el?.type === 'MenuItem' ? up[0] : el
  if (!box || !isPasswordBox(box)) return focused
  meta.text = ''
  throw noPasswords('the keyboard is in a password box: ')
}
