import type { ReactNode } from 'react'
import { translate } from '../../../shared/texts/translate'
import { IconButton } from '../../kit/IconButton'
import { CloseIcon } from '../../kit/icons'
import { closePanel } from '../../state'
import './PanelHead.css'

interface PanelHeadProps {
  title: ReactNode
  /** How the content is looked at. */
  tools?: ReactNode
  /** What can be done with it. */
  children?: ReactNode
}

/**
 * The head of whatever is open beside the chat; the window moves with it. Under the window's own buttons it takes two
 * rows.
 */
export function PanelHead({ title, tools, children }: PanelHeadProps) {
  return (
    <header className="panel-head drag">
      <div className="panel-title">{title}</div>
      <div className="panel-tools">
        {tools}
        <div className="panel-actions">
          {children}
          <IconButton tip={translate('关闭  Esc')} size="sm" onClick={closePanel}>
            <CloseIcon />
          </IconButton>
        </div>
      </div>
    </header>
  )
}
