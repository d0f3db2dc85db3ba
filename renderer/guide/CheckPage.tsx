/*
 * Shows how the test of a service is going, one row for each thing tested, under a sentence that
 * sums up the whole. It holds no state: `guide.check` carries the rows and the overall status, and
 * the page follows as they change. A row shows its own text when it went well and otherwise a
 * fixed word for its state, if there is one.
 */
import type { ReactNode } from 'react'
import { siteOf } from '../../shared/basics/addresses'
import { translate } from '../../shared/texts/translate'
import { OutsideLink } from '../content/OutsideLink'
import { CheckIcon, CloseIcon } from '../kit/icons'
import type { CheckRow, CheckState } from './service-check'
import type { Guide } from './use-guide'
import './CheckPage.css'

export function CheckPage({ guide: { check } }: { guide: Guide }) {
  return (
    <>
      <h1>{translate('检测这个服务')}</h1>
      <p className="guide-lead" role="status">
        {translate(leadOf(check))}
      </p>
      <ul className="guide-checks">
        {check.rows.map(row => (
          <li key={row.key} className={row.state}>
            <span className="guide-check-mark">
              <Mark row={row} />
            </span>
            <b>{row.label}</b>
            <small>{withLink(row.note)}</small>
            <span className="guide-check-outcome">
              {row.state === 'ok' ? row.text : translate(outcomes[row.state] ?? '')}
            </span>
          </li>
        ))}
      </ul>
    </>
  )
}

/** Some failures end with the address of the page where the user can mend them. */
function withLink(note: string): ReactNode {
  // The capturing group makes `split` keep the address: a note that ends in one gives the words,
  // the address and an empty rest. Without one the result has a single item, `url` is undefined
  // and the note is shown whole.
  const [words, url] = note.split(/(https:\/\/\S+)$/)
  return url ? (
    <>
      {words}
      <OutsideLink url={url} text={siteOf(url)} />
    </>
  ) : (
    note
  )
}

/**
 * The failures come first and need `usable` to be false. A check that failed in part but left a
 * usable service falls through to the last line, as does one that is finished.
 */
function leadOf({ status, usable, rows }: CheckState): string {
  // Tells a service that was reached but has no answering model from one that couldn't be reached,
  // since the user mends these in different places.
  const connected = rows.some(({ key, state }) => key === 'conn' && state === 'ok')
  if (status === 'failed' && !usable && connected) return '连上了这个服务，但没有一个模型能回答。'
  if (status === 'failed' && !usable) return '没能连上这个服务，回去检查一下地址和 Key。'
  if (status === 'running' && usable) return '它能正常回答了，可以继续；剩下几项会在后台测完。'
  if (status === 'running') return '正在确认这个服务支持哪些能力…'
  return '连接正常。Tavrin 会按检测结果使用这些能力。'
}

/**
 * `run` and `bad` have no word here, so their outcome stays blank and the mark alone tells them
 * apart.
 */
const outcomes: Partial<Record<CheckRow['state'], string>> = { no: '不支持', skip: '不适用', unknown: '没能确定' }

function Mark({ row: { state } }: { row: CheckRow }) {
  if (state === 'run') return <span className="spin" />
  if (state === 'ok') return <CheckIcon weight="bold" />
  if (state === 'bad') return <CloseIcon weight="bold" />
  return <i />
}
