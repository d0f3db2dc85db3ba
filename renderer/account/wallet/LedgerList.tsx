/*
 * Draws ledger entries as table rows and, while the ledger says there are more, a button that
 * fetches the ones before the oldest. The list holds no entries itself: it reads them from its
 * owner's ledger and hands back an updater, so there is one copy to keep right.
 */
import { formatMoney, type Ledger, type LedgerEntry } from '../../../shared/account/account'
import { translate } from '../../../shared/texts/translate'
import { ActionButton } from '../../content/ActionButton'
import { formatDateTime } from '../../content/texts/time-labels'
import { classNames } from '../../kit/class-names'
import { EmptyRow } from '../parts/Notes'
import { Table } from '../parts/Table'
import { ledgerEntryDetail, ledgerEntryTitle } from './ledger-texts'
import './LedgerList.css'

/**
 * Generic, so that an owner whose ledger has further fields keeps them: the updater spreads the
 * old value and replaces only entries and more.
 */
interface LedgerListProps<Page extends Ledger> {
  ledger: Page
  /** The ledger is someone else's. */
  forAdmin?: boolean
  /**
   * Has to answer with entries older than id, newest first, because they are appended in the order
   * they come.
   */
  loadBefore(id: number): Promise<Ledger>
  onChange(changed: (ledger: Page) => Page): void
}

/** An account's history, which grows backwards when asked to. */
export function LedgerList<Page extends Ledger>({ ledger, forAdmin, loadBefore, onChange }: LedgerListProps<Page>) {
  // The last entry is taken for the oldest. An empty ledger has none and ends here, so showMore
  // can rely on an id.
  const oldest = ledger.entries.at(-1)
  if (!oldest) return <EmptyRow>{translate(forAdmin ? '还没有充值或赠送' : '还没有记录')}</EmptyRow>

  // With the ids 9, 8, 7 on show this asks for what lies before 7; an answer of 6, 5 makes the
  // list run from 9 to 5. Whether the button stays is decided by that answer too.
  const showMore = async () => {
    const { entries, more } = await loadBefore(oldest.id)
    // A list that was loaded anew meanwhile ends elsewhere: these entries would leave a gap in it.
    onChange(now => (now === ledger ? { ...now, entries: [...now.entries, ...entries], more } : now))
  }
  return (
    <>
      <Table className="ledger">
        {ledger.entries.map(entry => (
          <LedgerRow key={entry.id} entry={entry} />
        ))}
      </Table>
      {ledger.more && (
        <ActionButton className="more-rows" variant="ghost" action={showMore}>
          {translate('再看 30 条')}
        </ActionButton>
      )}
    </>
  )
}

function LedgerRow({ entry }: { entry: LedgerEntry }) {
  // May be empty, and then no second line is drawn.
  const detail = ledgerEntryDetail(entry)
  return (
    <tr className={classNames(entry.amount > 0 && 'incoming')}>
      <td className="quiet">{formatDateTime(entry.at)}</td>
      <td className="grows">
        <span>{ledgerEntryTitle(entry)}</span>
        {detail && <small>{detail}</small>}
        {entry.estimated && (
          <span className="tag" data-tip={translate('这次在模型报出用量前就停了，按已收到的字数估算')}>
            {translate('估算')}
          </span>
        )}
      </td>
      <td className="figure">{formatMoney(entry.amount, { exact: true, sign: true })}</td>
    </tr>
  )
}
