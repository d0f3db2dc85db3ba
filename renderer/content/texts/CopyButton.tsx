import { translate } from '../../../shared/texts/translate'
import { IconButton } from '../../kit/IconButton'
import { CheckIcon, CopyIcon } from '../../kit/icons'
import { IconSwap } from '../../kit/motion/IconSwap'
import { mediaAsPlaceholders } from '../../state'
import { richCopyOf } from '../markdown/rich-copy'
import { useCopyFlag } from './copy-text'

interface CopyButtonProps {
  /** Asked for by the click: some texts take work to put together. */
  text(): string
  /** The text is Markdown, and other programs get it formatted. */
  rich?: boolean
  tip?: string
  /** So long the button says that it has copied. */
  ms?: number
}

export function CopyButton({ text, rich = false, tip = translate('复制'), ms }: CopyButtonProps) {
  const [copied, copy] = useCopyFlag(ms)
  const onClick = () => {
    if (!rich) return copy(text())
    const markdown = mediaAsPlaceholders(text()) // elsewhere, the addresses of our files are of no use
    copy(markdown, richCopyOf(markdown))
  }
  return (
    <>
      <IconButton size="sm" tip={copied ? translate('已复制') : tip} onClick={onClick}>
        <IconSwap on={copied} a={<CopyIcon />} b={<CheckIcon />} />
      </IconButton>
      {copied && (
        <span className="only-spoken" role="alert">
          {translate('已复制')}
        </span>
      )}
    </>
  )
}
