/*
 * Derives the main button from the guide's current page and answers, with no state of its own.
 * nextButton picks an entry by page, except that the account route puts its sign-in in place of
 * the key page, and fills in what the entry leaves out. A press then moves to another page, starts
 * a sign-in step, stores the model or ends the guide.
 */
import { updateSettings } from '../state'
import { chosenModel, chosenServiceId, isAccountRoute } from './offered-models'
import { chooseDefaultModel } from './store-service'
import type { Guide, GuidePage } from './use-guide'

/** What the main button does. */
export interface NextButton {
  label: string
  ready: boolean
  press(): void
}

export function nextButton(guide: Guide): NextButton {
  const button = guide.page === 'key' && isAccountRoute(guide) ? accountButton(guide) : buttons[guide.page](guide)
  return { label: '继续', ready: true, ...button }
}

type Button = Partial<NextButton> & Pick<NextButton, 'press'>

const buttons: Record<GuidePage, (guide: Guide) => Button> = {
  name: guide => ({ press: () => guide.goTo('service') }),
  service: guide => ({ ready: guide.answers.service !== null, press: () => guide.goTo('key') }),
  key: guide => ({ ready: isComplete(guide), press: () => guide.goTo('check') }),
  // usable counts before status, because a check can still fail in its later probe, after the
  // service has answered and been stored; the user may go on then.
  check: ({ check: { usable, status }, goTo }) =>
    !usable && status === 'failed'
      ? { label: '返回修改', press: () => goTo('key') }
      : { ready: usable, press: () => goTo('model') },
  model: guide => ({ ready: chosenModel(guide) !== undefined, press: () => takeModel(guide) }),
  done: guide => ({ label: '开始使用', press: guide.finish }),
}

/**
 * Spaces alone do not count as an answer, and Ollama needs an address but no key.
 */
function isComplete({ answers: { service, key, address, ollama } }: Guide): boolean {
  const needed = service === 'ollama' ? [ollama] : service === 'custom' ? [address, key] : [key]
  return needed.every(text => text.trim() !== '')
}

function takeModel(guide: Guide): void {
  const model = chosenModel(guide)
  if (!model) return
  const ref = { providerId: chosenServiceId(guide), model: model.id }
  // chooseDefaultModel also switches the model on in the stored service; the account route sets
  // only the reference.
  if (isAccountRoute(guide)) updateSettings(settings => ({ ...settings, defaultModel: ref }))
  else chooseDefaultModel(ref)
  guide.goTo('done')
}

/** First a code, then the sign-in, then on; without models that the user may use, straight into the program. */
function accountButton({ account, goTo, finish }: Guide): Button {
  const { view, models, signIn, card } = account
  const { email, sentTo, code, step } = signIn
  const idle = step === null && !card.busy
  if (view?.signedIn) {
    // A null list holds the button back, while an empty one falls through to the offer to finish.
    if (view.billing?.open && models === null) return { ready: false, press() {} }
    if (models?.length) return { ready: idle, press: () => goTo('model') }
    return { label: '先进入 Tavrin', ready: idle, press: finish }
  }
  if (sentTo === null) {
    const label = step === 'send' ? '正在发送…' : '发送验证码'
    return { label, ready: idle && email.trim() !== '', press: signIn.send }
  }
  const label = step === 'verify' ? '正在登录…' : '登录'
  return { label, ready: idle && code.length === 6, press: signIn.verify }
}
