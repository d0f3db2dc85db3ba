import type { ReactNode } from 'react'
import { translate } from '../../../shared/texts/translate'
import { openFile } from '../../content/media/open-file'
import { saveFile } from '../../content/media/save-file'
import { joinFacts } from '../../content/texts/join-facts'
import { IconButton } from '../../kit/IconButton'
import { DownloadIcon, OpenOutsideIcon } from '../../kit/icons'

interface ResultBarProps {
  /** What it is; what is not known is left out. */
  facts: (string | undefined)[]
  /** The file to save or open. */
  src: string
  name?: string
  saveTip?: string
  openTip?: string
  /** More that can be done with it. */
  children?: ReactNode
}

/** The line under something that was made: what it is, and the ways to take it out of the chat. */
export function ResultBar({ facts, src, name, saveTip, openTip, children }: ResultBarProps) {
  return (
    <div className="result-bar">
      <span className="ell num" data-tip={name}>
        {joinFacts(...facts)}
      </span>
      {children}
      <IconButton size="sm" tip={saveTip ?? translate('另存为')} onClick={() => saveFile(src, name)}>
        <DownloadIcon />
      </IconButton>
      <IconButton size="sm" tip={openTip ?? translate('用系统程序打开')} onClick={() => openFile(src, name)}>
        <OpenOutsideIcon />
      </IconButton>
    </div>
  )
}
