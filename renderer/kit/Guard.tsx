import { Component, type ReactNode } from 'react'
import { translate } from '../../shared/texts/translate'
import { InfoIcon } from './icons'
import './Guard.css'

interface GuardProps {
  /** What stands there instead; by default that this part can't be shown. */
  note?: string
  children: ReactNode
}

/** What can't be drawn, such as a damaged record, says so in its place instead of taking the whole window with it. */
export class Guard extends Component<GuardProps, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  /** What it shows has changed: it gets another try. */
  override componentDidUpdate({ children }: GuardProps) {
    if (this.state.failed && children !== this.props.children) this.setState({ failed: false })
  }

  override render() {
    if (!this.state.failed) return this.props.children
    return <GuardNote note={this.props.note} onRetry={() => this.setState({ failed: false })} />
  }
}

export function GuardNote({ note, onRetry }: { note?: string; onRetry(): void }) {
  return (
    <p className="guard-note" role="status">
      <InfoIcon />
      {note ?? translate('这部分显示不出来')}
      <button type="button" className="link-button" onClick={onRetry}>
        {translate('重试')}
      </button>
    </p>
  )
}
