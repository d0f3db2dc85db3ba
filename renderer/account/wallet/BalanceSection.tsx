/*
 * Draws the wallet settings of an account: the balance, the ways to add to it and the ledger
 * below. The billing data comes in as a prop and is not changed here. Redeeming goes out through
 * ipcClient, and the sum on show moves only when new billing arrives. The same balance also drives
 * the ledger, which is fetched again after a change.
 */
import { type AccountBilling, formatMoney } from '../../../shared/account/account'
import { translate } from '../../../shared/texts/translate'
import { useLoaded } from '../../content/use-loaded'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { TextInput } from '../../kit/forms/TextInput'
import { OpenOutsideIcon, PayIcon } from '../../kit/icons'
import { CountUp } from '../../kit/motion/CountUp'
import { ipcClient } from '../../state'
import { ErrorLine, NotLoaded } from '../parts/Notes'
import { useSettled } from '../parts/use-settled'
import { LedgerList } from './LedgerList'
import { PayAmountPicker } from './PayAmountPicker'
import { useRedeeming } from './use-redeeming'
import './BalanceSection.css'

/** What is left, the ways to add to it, and where the rest went. */
export function BalanceSection({ billing }: { billing: AccountBilling }) {
  // Paying by phone is offered only when billing.pay lists 'alipay'; the field for a recharge code
  // is there either way. An undefined payMax leaves the picker with its own upper limit of 2000.
  return (
    <>
      <SettingsSection
        title={translate('余额')}
        desc={translate(
          'Tavrin 内置模型按实际用量扣费：每次回答后，从这里扣掉这次用的 tokens 的费用。每个模型的价格在「设置 → 模型服务 → Tavrin」。',
        )}
      >
        <Wallet {...billing} />
        {billing.pay.includes('alipay') && (
          <SettingRow stack label={translate('充值')} hint={translate('用手机支付宝扫码付款，付完自动到账')}>
            <PayAmountPicker largest={billing.payMax} />
          </SettingRow>
        )}
        <RedeemRow />
      </SettingsSection>
      <History balance={billing.balance} />
    </>
  )
}

function Wallet({ balance, buyUrl }: AccountBilling) {
  // Zero already counts as used up, and so does a balance below it.
  const low = balance <= 0
  // The figure is rounded on each step of the count, so formatMoney gets whole numbers while it
  // moves. Without a buyUrl there is no button for buying a card.
  return (
    <div className={classNames('s-row wallet', low && 'low')}>
      <div className="s-row-text">
        <span className="s-hint">{translate('当前余额')}</span>
        <b className="num">
          <CountUp value={balance} format={shown => formatMoney(Math.round(shown))} duration={700} />
        </b>
        {low && <span className="s-hint">{translate('余额用完了，充值后才能接着用 Tavrin 内置模型')}</span>}
      </div>
      {buyUrl && (
        <Button variant="primary" onClick={() => void ipcClient.openExternal(buyUrl)}>
          <PayIcon />
          {translate('购买充值卡')}
          <OpenOutsideIcon />
        </Button>
      )}
    </div>
  )
}

function RedeemRow() {
  // Typing clears the last error, a success empties the field, and a failure leaves the code there
  // for another try. The Enter key needs no check of its own, because redeem returns at once on a
  // blank code, the same case in which the button is disabled.
  const { code, busy, error, type, redeem } = useRedeeming()
  return (
    <>
      <SettingRow label={translate('充值码')} hint={translate('买到的充值卡上的码，输入后余额马上到账')}>
        <TextInput
          className="mono recharge-code"
          value={code}
          placeholder="KPW-XXXX-XXXX-XXXX-XXXX"
          autoComplete="off"
          spellCheck={false}
          onChange={type}
          onEnter={redeem}
        />
        <Button variant="primary" disabled={!code.trim()} loading={busy} onClick={redeem}>
          {translate('兑换')}
        </Button>
      </SettingRow>
      <ErrorLine error={error} />
    </>
  )
}

/** Every change of the balance has a new entry behind it. Agents change it several times a second. */
function History({ balance }: { balance: number }) {
  // Called without an id this loads the newest entries; LedgerList calls the same method with the
  // id of its oldest entry. Waiting for the balance to settle keeps a burst of charges from
  // loading the list once for each of them.
  const ledger = useLoaded(() => ipcClient.accountLedger(), useSettled(balance, 400))
  return (
    <SettingsSection title={translate('明细')}>
      {ledger.value ? (
        <LedgerList ledger={ledger.value} loadBefore={ipcClient.accountLedger} onChange={ledger.change} />
      ) : (
        <NotLoaded {...ledger} />
      )}
    </SettingsSection>
  )
}
