import type { ReactNode } from 'react'
import { translate } from '../../../shared/texts/translate'
import type { Loaded } from '../../content/use-loaded'
import { Button } from '../../kit/Button'
import { Collapse } from '../../kit/motion/Collapse'
import { useLingerValue } from '../../kit/motion/use-linger'
import './Notes.css'

/** Slides open below a form while there is an error. */
export function ErrorLine({ error }: { error: string }) {
  const shown = useLingerValue(error || null)
  return (
    <Collapse open={error !== ''} className="error-line">
      {shown && <p role="alert">{shown}</p>}
    </Collapse>
  )
}

export function LoadingRow() {
  return (
    <div className="note-row" role="status" aria-label={translate('加载中…')}>
      <span className="spin" />
    </div>
  )
}

/** In the place of a list that has nothing in it. */
export function EmptyRow({ children }: { children: ReactNode }) {
  return <p className="note-row">{children}</p>
}

/** In the place of a screen whose first answer is not there: still on its way, or failed. */
export function NotLoaded({ error, reload }: Pick<Loaded<unknown>, 'error' | 'reload'>) {
  if (!error) return <LoadingRow />
  return (
    <div className="note-row failed">
      <span role="alert">{error}</span>
      <Button variant="ghost" size="sm" onClick={reload}>
        {translate('重试')}
      </Button>
    </div>
  )
}
