import { useState } from 'react'
import { formatMoney, millionthsOf, parseYuanText } from '../../../shared/account/account'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { Chip, Chips } from '../parts/Chips'
import { NumberInput } from '../parts/NumberInput'
import { QrPaymentModal } from './QrPaymentModal'

const payAmountChoices = [10, 30, 50, 100, 200]

/** How much to top up, in yuan, and the way to pay it. */
export function PayAmountPicker({ largest = 2000 }: { largest?: number }) {
  const [chosen, choose] = useState<number | 'other'>(30)
  const [other, setOther] = useState('')
  const [paying, setPaying] = useState<number | null>(null)
  const [payments, setPayments] = useState(0)
  const yuan = chosen === 'other' ? parseYuanText(other) : chosen
  const valid = yuan >= 1 && yuan <= largest
  const pay = () => {
    if (!valid) return
    setPaying(yuan)
    setPayments(payments + 1)
  }
  return (
    <div className="pay-amounts">
      <Chips label={translate('充值金额')}>
        {payAmountChoices.map(amount => (
          <Chip key={amount} on={amount === chosen} onClick={() => choose(amount)}>
            ¥{amount}
          </Chip>
        ))}
        <NumberInput
          className={classNames(chosen === 'other' && 'on')}
          label={translate('其他金额')}
          before="¥"
          only="decimals"
          maxLength={7}
          placeholder={translate('其他')}
          value={other}
          // The Tab key passes here on its way from a chip to the button: that is no choice.
          onClick={() => choose('other')}
          onChange={text => {
            choose('other')
            setOther(text)
          }}
          onEnter={pay}
        />
      </Chips>
      <Button variant="primary" className="num" disabled={!valid} onClick={pay}>
        {valid ? translate('支付宝扫码充值 {0}', formatMoney(millionthsOf(yuan))) : translate('支付宝扫码充值')}
      </Button>
      {!valid && (chosen !== 'other' || other !== '') && <p>{translate('¥1 到 ¥{0}', largest)}</p>}
      {/* The dialog of the payment before may still be fading, with that one's code. */}
      <QrPaymentModal key={payments} yuan={paying} onClose={() => setPaying(null)} />
    </div>
  )
}
