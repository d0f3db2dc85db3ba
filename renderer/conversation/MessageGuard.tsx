import { Component, type ReactNode } from 'react'
import { translate } from '../../shared/texts/translate'
import { InfoIcon } from '../kit/icons'

interface MessageGuardProps {
  children: ReactNode
}

/** A message that can't be drawn, such as a damaged one, says so instead of taking the whole window with it. */
export class MessageGuard extends Component<MessageGuardProps, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  /** The message has changed: it gets another try. */
  override componentDidUpdate({ children }: MessageGuardProps) {
    if (this.state.failed && children !== this.props.children) this.setState({ failed: false })
  }

  override render() {
    if (!this.state.failed) return this.props.children
    return (
      <p className="notice">
        <InfoIcon />
        {translate('这条消息显示不出来')}
      </p>
    )
  }
}
