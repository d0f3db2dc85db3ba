import { translate } from '../../shared/texts/translate'
import { IconButton } from '../kit/IconButton'
import { IconSwap } from '../kit/IconSwap'
import { CheckIcon, CopyIcon } from '../kit/icons'
import { useCopyFlag } from './copy-text'

interface CopyButtonProps {
  /** Asked for by the click: some texts take work to put together. */
  text(): string
  tip?: string
  /** So long the button says that it has copied. */
  ms?: number
}

export function CopyButton({ text, tip = translate('复制'), ms }: CopyButtonProps) {
  const [copied, copy] = useCopyFlag(ms)
  return (
    <IconButton size="sm" tip={copied ? translate('已复制') : tip} onClick={() => copy(text())}>
      <IconSwap on={copied} a={<CopyIcon />} b={<CheckIcon />} />
    </IconButton>
  )
}
