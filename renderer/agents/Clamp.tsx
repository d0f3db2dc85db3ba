import { type ReactNode, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { useMeasure } from '../kit/use-measure'
import './Clamp.css'

interface ClampProps {
  /** In px: what is left of content that is cut. */
  height: number
  /** Only what is higher than this is cut: to hide a line or two is not worth a click. */
  above: number
  /** Given where something else opens it. Otherwise it has a button of its own. */
  open?: boolean
  children: ReactNode
}

/** Shows the beginning of what is long, with a lower edge that fades. */
export function Clamp({ height, above, open, children }: ClampProps) {
  const [content, whole] = useMeasure('offsetHeight')
  const [opened, setOpened] = useState(false)
  const long = whole > above
  const cut = long && !(open ?? opened)
  return (
    <>
      <div className={classNames('clamp', cut && 'cut')} style={long ? { maxHeight: cut ? height : whole } : undefined}>
        <div ref={content}>{children}</div>
      </div>
      {long && open === undefined && (
        <button
          type="button"
          className="link-button clamp-toggle"
          aria-expanded={opened}
          onClick={() => setOpened(!opened)}
        >
          {translate(opened ? '收起' : '展开全文')}
        </button>
      )}
    </>
  )
}
