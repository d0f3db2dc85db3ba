import { chooseDefaultModel } from './store-service'
import type { Guide, GuidePage } from './use-guide'

/** What the main button does. */
export interface NextButton {
  label: string
  ready: boolean
  press(): void
}

export function nextButton(guide: Guide): NextButton {
  return { label: '继续', ready: true, ...buttons[guide.page](guide) }
}

const buttons: Record<GuidePage, (guide: Guide) => Partial<NextButton> & Pick<NextButton, 'press'>> = {
  name: guide => ({ press: () => guide.goTo('service') }),
  service: guide => ({ ready: guide.answers.service !== null, press: () => guide.goTo('key') }),
  key: guide => ({ ready: isComplete(guide), press: () => guide.goTo('check') }),
  check: ({ check: { usable, status }, goTo }) =>
    !usable && status === 'failed'
      ? { label: '返回修改', press: () => goTo('key') }
      : { ready: usable, press: () => goTo('model') },
  model: guide => {
    const model = chosenModel(guide)
    return {
      ready: model !== undefined,
      press() {
        if (model === undefined) return
        chooseDefaultModel(guide.serviceId, model)
        guide.goTo('done')
      },
    }
  },
  done: guide => ({ label: '开始使用', press: guide.finish }),
}

function isComplete({ answers: { service, key, address, ollama } }: Guide): boolean {
  const needed = service === 'ollama' ? [ollama] : service === 'custom' ? [address, key] : [key]
  return needed.every(text => text.trim() !== '')
}

/** The user's choice, as long as it is offered; else the first model. */
export function chosenModel({ answers: { model }, check: { models } }: Guide): string | undefined {
  return models.find(id => id === model) ?? models[0]
}
