/*
 * Shows one account's balance, totals and ledger, with a form to give it money. Older entries are
 * fetched through the ledger list, which hands its changes back into the same loaded value. A gift
 * is confirmed first and then sent; the ledger is reloaded however that ends, and only a success
 * passes the new balance up to the parent.
 */
import { useState } from 'react'
import { formatMoney, millionthsOf, parseYuanText } from '../../../shared/account/account'
import { translate } from '../../../shared/texts/translate'
import { useAction } from '../../content/use-action'
import { useLoaded } from '../../content/use-loaded'
import { Button } from '../../kit/Button'
import { TextInput } from '../../kit/forms/TextInput'
import { GiftIcon } from '../../kit/icons'
import { askConfirm, ipcClient, showToast } from '../../state'
import { ErrorLine, NotLoaded } from '../parts/Notes'
import { NumberInput } from '../parts/NumberInput'
import { LedgerList } from '../wallet/LedgerList'

interface AdminUserDetailProps {
  userId: number
  /** The balance after a gift. */
  onBalance(balance: number): void
}

/** One account's money, and the way to give it some. */
export function AdminUserDetail({ userId, onBalance }: AdminUserDetailProps) {
  const loaded = useLoaded(() => ipcClient.adminUserLedger(userId), userId)
  const ledger = loaded.value
  // Only a missing ledger takes the place of the whole view. An error that comes while a ledger is
  // at hand is shown at the bottom, below the form.
  if (!ledger) return <NotLoaded {...loaded} />
  // The label is also the React key of its figure, so the three translations must differ from each
  // other.
  const figures = [
    [translate('余额'), formatMoney(ledger.balance)],
    [translate('累计充值'), formatMoney(ledger.toppedUp)],
    [translate('累计消费'), formatMoney(ledger.spent, { exact: true })],
  ]
  return (
    <div className="account-detail">
      <dl className="num">
        {figures.map(([label, figure]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{figure}</dd>
          </div>
        ))}
      </dl>
      <LedgerList
        forAdmin
        ledger={ledger}
        loadBefore={before => ipcClient.adminUserLedger(userId, before)}
        onChange={loaded.change}
      />
      <GiftForm userId={userId} onBalance={onBalance} onTried={loaded.reload} />
      <ErrorLine error={loaded.error} />
    </div>
  )
}

interface GiftFormProps extends AdminUserDetailProps {
  /** Without an answer, only the ledger tells whether the gift has arrived. */
  onTried(): void
}

function GiftForm({ userId, onBalance, onTried }: GiftFormProps) {
  const [amount, setAmount] = useState('')
  const [note, setNote] = useState('')
  const { busy, error, run } = useAction()
  // The button is disabled by !(yuan > 0) and not by yuan <= 0, because the latter is false for
  // NaN and would let an unreadable amount through.
  const yuan = parseYuanText(amount)

  async function give(): Promise<void> {
    // Worked out before the question and used again in the toast, so both name the same sum
    // although the field is emptied in between. The amount that is sent belongs to the same
    // render, so typing while the question is open does not change it.
    const sum = formatMoney(millionthsOf(yuan))
    const sure = await askConfirm({
      title: translate('赠送 {0}？', sum),
      message: translate('马上到这个账号的余额里，不能撤回。'),
      okText: translate('赠送'),
    })
    if (!sure) return
    await run(async () => {
      // The ledger is reloaded on success and on failure alike, since a request may fail after the
      // gift was booked. The rejection still passes on, so the lines below are skipped and the
      // form keeps its amount and note for another try. A note of nothing but blanks is sent as
      // undefined.
      const { balance } = await ipcClient.adminGift(userId, yuan, note.trim() || undefined).finally(onTried)
      setAmount('')
      setNote('')
      onBalance(balance)
      showToast(translate('已赠送 {0}', sum), 'success')
    })
  }
  const noteLabel = translate('备注（可不填），比如：内测奖励')
  return (
    <>
      <div className="gift-form">
        <GiftIcon />
        <NumberInput label={translate('金额')} before="¥" placeholder="10" value={amount} onChange={setAmount} />
        <TextInput aria-label={noteLabel} placeholder={noteLabel} maxLength={80} value={note} onChange={setNote} />
        <Button variant="primary" disabled={!(yuan > 0)} loading={busy} onClick={give}>
          {translate('赠送')}
        </Button>
      </div>
      <ErrorLine error={error} />
    </>
  )
}
