import type { Point } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import type { AppIdentity } from '../apps/identify'
import type { ComputerCall } from './call'
import type { Risk } from './words'

interface Question {
  kind: Risk
  app: AppIdentity
  /** Of the control, or the keys. */
  name: string
  /** In the screenshot: the question shows the place. */
  point?: Point
  title?: string
}

const titles: Record<Risk, string> = {
  pay: '在「{0}」里付款：「{1}」',
  delete: '在「{0}」里删除：「{1}」',
  send: '在「{0}」里发送：「{1}」',
  save: '在「{0}」里保存程序：「{1}」',
  answer: '在「{0}」里回答：「{1}」',
}

/** Whether the step may go ahead. Only deleting and sending can be allowed for a whole conversation. */
export async function askComputerApproval(call: ComputerCall, { kind, app, name, point, title }: Question) {
  const { computer, session, card } = call
  const picture = point && (await computer.sight.actionShot(session, point, { width: 560, height: 315 }, 82))
  const answer = card.approve({
    risk: 'computer',
    kind,
    ...(kind === 'pay' || kind === 'save'
      ? { scope: `computer-${kind}:${Date.now()}`, once: true, pay: kind === 'pay' }
      : { scope: `computer-${kind}:${app.key}` }),
    site: app.name,
    title: title ?? translate(titles[kind], app.name, name),
    detail: app.name,
    ...(picture && { image: picture.shot, mark: picture.mark }),
  })
  return computer.control.untilAnswered(answer)
}
