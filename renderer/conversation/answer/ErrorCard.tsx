/*
 * Shows why an answer failed and offers buttons that fit the kind of failure. errorView turns the
 * variant into kind, message and detail; the kind then picks the title, the icon and a list of
 * action names, and each name leads to a button in one table. Resuming and answering with a
 * successor model are added separately, because they depend on the state and not on the kind
 * alone. The detail stays folded until the user opens it.
 */
import { type ReactNode, useState } from 'react'
import { lookUp } from '../../../shared/basics/look-up'
import type { MessageVariant } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { OutsideLink } from '../../content/OutsideLink'
import { TaskIdChip } from '../../content/TaskIdChip'
import { useModelChoice } from '../../content/use-model-choice'
import { useSuccessor } from '../../content/use-successor'
import { Button } from '../../kit/Button'
import { DownIcon, ErrorIcon, HideImageIcon, NewChatIcon, RetryIcon, SwitchIcon } from '../../kit/icons'
import { Collapse } from '../../kit/motion/Collapse'
import { ScrollingText } from '../../kit/ScrollingText'
import { goOnWith, modelMenuBus, newChat, openSettings, regenerateReply, resumeTask, useStore } from '../../state'
import { type ErrorKind, errorView } from './classify-error'
import './ErrorCard.css'

/** An answer that failed: what happened, and the ways out that fit. */
export function ErrorCard({ v, msgId }: { v: MessageVariant; msgId: string }) {
  const { kind, message, detail } = errorView(v)
  // The group in the pattern makes split keep the address as the second element. It must end the
  // message and have a slash after its host; otherwise site is undefined and the whole message
  // stays in text.
  const [text = '', site] = message.split(/(https:\/\/[\w.-]+[a-z]\/\S*)$/)
  const [open, setOpen] = useState(false)
  const convId = useStore(state => state.currentId)
  // Needs both a task stored under this variant and an open conversation, since resumeTask is
  // given the id of each.
  const canGoOn = useStore(({ resumable }) => lookUp(resumable, v.id) !== undefined) && convId !== null
  return (
    <div className={`error-card err-${kind}`} role="alert">
      {kind === 'vision' || kind === 'pictures' ? <HideImageIcon /> : <ErrorIcon />}
      <b>{translate(lookUp(errorTitles, kind) ?? errorTitles.other)}</b>
      <p>
        {text}
        {site && <OutsideLink url={site} text={new URL(site).host} />}
      </p>
      {canGoOn && <p>{translate('前面做好的都在，点「接着做」就从那里继续，不用重来。')}</p>}
      {v.errorTaskId && <TaskIdChip id={v.errorTaskId} />}
      <div className="error-acts">
        {canGoOn && (
          <Button size="sm" variant="primary" onClick={() => resumeTask({ convId, msgId, variantId: v.id })}>
            {translate('接着做')}
          </Button>
        )}
        {kind === 'model' && <SuccessorButton msgId={msgId} primary={!canGoOn} />}
        {(lookUp(actions, kind) ?? ['retry']).map(name => {
          // The buttons appear in the order of the list, so moving a name in the table moves its
          // button.
          const { label, icon, ghost, run } = buttons[name]
          return (
            <Button key={name} size="sm" variant={ghost ? 'ghost' : 'secondary'} onClick={() => run(msgId)}>
              {icon}
              {translate(label)}
            </Button>
          )
        })}
        {detail && (
          <Button size="sm" variant="ghost" aria-expanded={open} onClick={() => setOpen(!open)}>
            {translate('详情')}
            <DownIcon className="chev" weight="bold" />
          </Button>
        )}
      </div>
      {detail && (
        <Collapse open={open}>
          <ScrollingText>{detail}</ScrollingText>
        </Collapse>
      )}
    </div>
  )
}

/** The model has gone: its service has others. */
function SuccessorButton({ msgId, primary }: { msgId: string; primary: boolean }) {
  // Primary is passed only when there is no button to resume, so the card has at most one
  // highlighted way out. Without a choice or a successor, this button is missing and the others
  // remain.
  const choice = useModelChoice()
  const successor = useSuccessor(choice)
  if (!choice || !successor) return null
  const goOn = () => {
    // The order matters: first the choice moves to the successor, then the answer is asked for
    // again.
    goOnWith(choice.provider, successor)
    regenerateReply(msgId)
  }
  return (
    <Button size="sm" variant={primary ? 'primary' : 'secondary'} onClick={goOn}>
      {translate('用 {0} 回答', successor.id)}
    </Button>
  )
}

type ErrorAction = 'retry' | 'retryWithoutImages' | 'switchModel' | 'newChat' | 'checkSettings' | 'signIn' | 'topUp'

interface ErrorButton {
  label: string
  icon?: ReactNode
  ghost?: boolean
  run(msgId: string): void
}

/**
 * The Record type demands an entry for every action, so a new name in ErrorAction does not compile
 * without its button. Labels are kept untranslated here and pass through translate when the card
 * is drawn.
 */
const buttons: Record<ErrorAction, ErrorButton> = {
  retry: { label: '重试', icon: <RetryIcon />, run: id => regenerateReply(id) },
  retryWithoutImages: {
    label: '不带图片重试',
    icon: <HideImageIcon />,
    // Asks for the same answer again, with an option to leave the pictures out; the plain retry
    // passes no options.
    run: id => regenerateReply(id, { noImages: true }),
  },
  switchModel: { label: '换个模型', icon: <SwitchIcon />, ghost: true, run: () => modelMenuBus.emit() },
  newChat: { label: '新对话', icon: <NewChatIcon />, run: () => newChat() },
  checkSettings: { label: '检查设置', ghost: true, run: () => openSettings('providers') },
  signIn: { label: '去登录', ghost: true, run: () => openSettings('account') },
  topUp: { label: '去充值', ghost: true, run: () => openSettings('account') },
}

/** Kinds that are not named here can only be tried again. */
const actions: Partial<Record<ErrorKind, ErrorAction[]>> = {
  vision: ['switchModel', 'retryWithoutImages'],
  pictures: ['switchModel', 'retryWithoutImages', 'retry'],
  context: ['newChat', 'retry'],
  auth: ['checkSettings', 'retry'],
  model: ['switchModel', 'checkSettings', 'retry'],
  config: ['checkSettings', 'retry'],
  signin: ['signIn', 'retry'],
  closed: ['switchModel', 'retry'],
  recharge: ['topUp', 'switchModel', 'retry'],
  balance: ['switchModel', 'retry'],
  memory: ['switchModel', 'retry'],
}

/**
 * Every known kind must have a title here or it does not compile. A kind that turns up only at run
 * time gets the title of other, and plain retry as its action.
 */
const errorTitles: Record<ErrorKind, string> = {
  vision: '这个模型看不了图片',
  pictures: '服务没有收下带图片的请求',
  context: '对话太长了',
  filter: '被内容审核拦下了',
  auth: 'API Key 有问题',
  balance: '余额不足',
  quota: '请求太频繁',
  model: '找不到这个模型',
  closed: '这个模型现在用不了',
  server: '模型服务暂时不可用',
  network: '网络连接失败',
  empty: '模型没有返回内容',
  config: '还差一步设置',
  signin: '先登录 Tavrin 账号',
  recharge: 'Tavrin 余额不足',
  memory: '电脑内存不够',
  other: '没能完成回答',
}
