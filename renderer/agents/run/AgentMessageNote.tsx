import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { ChatIcon } from '../../kit/icons'

/** A message that reached an agent. `from` is the sender as the agent was told it. */
export function AgentMessageNote({ text, from = '' }: { text: string; from?: string }) {
  return (
    <div className={classNames('agent-mail', from === 'the user' && 'own')}>
      <small>
        <ChatIcon />
        {messageSenderLabel(from)}
      </small>
      <p>{text}</p>
    </div>
  )
}

/** Senders with a name of their own come first: an agent may be called anything. */
const senders: [sender: RegExp, label: string][] = [
  [/^teammate "(.*)"$/s, '队友「{0}」发来的消息'],
  [/^sub-agent "(.*)" \(/s, '子智能体「{0}」发来的消息'],
  [/^$|main assistant/, '主智能体发来的消息'],
  [/^the user$/, '你发来的消息'],
  [/^the team lead$/, '领队发来的消息'],
]

function messageSenderLabel(from: string): string {
  for (const [sender, label] of senders) {
    const match = sender.exec(from)
    if (match) return translate(label, match[1] ?? '')
  }
  return translate('{0} 发来的消息', from)
}
